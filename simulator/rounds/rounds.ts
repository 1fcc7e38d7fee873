/*
 * Runs one table for crash and one for slide, and connects them with the feeds and with GraphQL. A
 * mutation checks the request, the table books the bet, and `place` turns the booked bet into the
 * answer. In the other direction, the table reports changes of rounds and ended bets to its crier,
 * which publishes them. Queries read the same rounds, so answers and feeds describe them alike.
 */
import type { Account } from '../accounts.ts';
import type { Casino, PlacedBet } from '../casino.ts';
import { type Fields, invalid } from '../game.ts';
import type { Resolvers } from '../graphql/execute.ts';
import type { LiveSocket } from '../live.ts';
import type { Misbehaviour } from '../misbehaviour.ts';
import { Refusal } from '../refusal.ts';
import { describeBet } from '../schema.ts';
import { publishEnd } from '../telling.ts';
import { playCrash } from './crash.ts';
import { describeRound, type LiveGame } from './describe.ts';
import { playSlide } from './slide.ts';
import { type Crier, type Round, RoundTable } from './table.ts';

const LARGEST_BATCH = 100;

export interface Rounds {
  readonly crash: RoundTable;
  readonly slide: RoundTable;
  readonly queries: Resolvers;
  /** `place` is called for each accepted bet. */
  mutations(account: Account, mood: Misbehaviour, place: (bet: PlacedBet) => Fields): Resolvers;
  stop(): void;
}

/** Starts the rounds of crash and slide. They go on until `stop` is called. */
export function openRounds(casino: Casino, live: LiveSocket, pace: number): Rounds {
  // Past rounds are described here too, so whether a bet is active comes from its own result and
  // not from the round.
  const describe = (game: LiveGame, round: Round) =>
    describeRound(game, round, (entry, account) =>
      describeBet({ account, entry, active: entry.state.result === 'pending', change: 0n }),
    );
  const crier = (game: LiveGame): Crier => ({
    round: (round) => live.publish(game, { __typename: 'Subscription', event: describe(game, round) }),
    ended: (bet, mood) => publishEnd(live, bet, mood),
  });
  const crash = new RoundTable('crash', casino, pace, crier('crash'));
  const slide = new RoundTable('slide', casino, pace, crier('slide'));
  // The loop runs up to its first wait before this call returns. The first round is thus published
  // and its result taken at once, and decide() has an effect from the second round on.
  crash.run((crashpoint) =>
    playCrash(crash, crashpoint, () => {
      // While the multiplier rises, this small event goes out instead of the whole round with its
      // bets.
      const { id, elapsed, multiplier } = crash.round;
      live.publish('crashMultiplier', { __typename: 'CrashMultiplier', id, elapsed, multiplier });
    }),
  );
  slide.run((result) => playSlide(slide, result));

  return {
    crash,
    slide,
    queries: {
      crashGame: { resolve: () => describe('crash', crash.round) },
      crashGameList: { resolve: () => crash.history.map((round) => describe('crash', round)) },
      slideGame: { resolve: () => describe('slide', slide.round) },
      slideGameList: { resolve: () => slide.history.map((round) => describe('slide', round)) },
    },
    mutations: (account, mood, place) => ({
      multiplayerCrashBet: {
        args: ['amount', 'currency', 'cashoutAt'],
        resolve(fields) {
          // A bet stays in liveBets until it is settled, so one that was moved to the next round
          // also blocks a new bet.
          if ([...account.liveBets.values()].some(({ game }) => game === 'crash')) {
            throw new Refusal('parallelCasinoBet', 'You can only have one active bet at a time.');
          }
          // The fields of the mutation serve as a batch of one: the table reads amount and
          // cashoutAt from them.
          return crash
            .place(account, { currency: fields.currency, bets: [fields] }, null, mood)
            .map(place)[0];
        },
      },
      slideBets: {
        args: ['currency', 'identifier', 'bets'],
        resolve({ currency, identifier, bets }) {
          // This comes before the identifier is remembered, so a late batch does not use up its
          // identifier. A batch that is refused further down has already handed it over.
          if (slide.round.status !== 'starting') {
            throw new Refusal('bettingSuspended', 'Betting is closed until the next round.');
          }
          if (typeof identifier !== 'string' || !account.remember(identifier)) {
            throw invalid('identifier', 'a new text');
          }
          if (!Array.isArray(bets) || bets.length === 0 || bets.length > LARGEST_BATCH) {
            throw invalid('bets', `a list of 1 to ${LARGEST_BATCH} bets`);
          }
          return slide.place(account, { currency, bets }, identifier, mood).map(place);
        },
      },
    }),
    // Clears the timers of both tables. The current rounds stay as they are, and their open bets
    // are not settled.
    stop() {
      crash.stop();
      slide.stop();
    },
  };
}
