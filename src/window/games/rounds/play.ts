import { getGame } from '../../../common/games.ts';
import type { Fields, Json } from '../../../common/json.ts';
import { outcomeOf } from '../../../common/outcome.ts';
import { openLiveSocket } from '../../casino/bridged-socket.ts';
import type { HouseBet } from '../../casino/house-bets.ts';
import { stakeGraphqlRequest } from '../../casino/request.ts';
import { element } from '../../dom.ts';
import { isPublicLabel } from '../../panels/rh-rules.ts';
import type { Cell, Outcome, Stake } from '../kit/bet.ts';
import type { Desk } from '../kit/desk.ts';
import { type HandPlay, Unconfirmed } from '../kit/loops/hand-game.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { type Betting, createBetting } from './betting.ts';
import { followRounds, type RoundFeed } from './feed.ts';
import { finalDoubtOf, type Slot, type Wager } from './flight.ts';
import type { LiveGame } from './live-game.ts';
import type { LiveBet } from './records.ts';

/** A settled bet. Or all settled bets of one round together, with the single bets as `parts`. */
export interface RoundResult extends Outcome {
  readonly roundId: string;
  readonly cashoutAt: number;
  /** The position in the batch, from 1. */
  readonly place: number;
}

export interface RoundsOptions<Choices> {
  readonly game: LiveGame;
  readonly desk: Desk;
  /** Returns the bets for a round. `stake` is the total of the round. */
  readonly wagers: (choices: Choices, stake: Stake) => readonly Wager[];
  /** Returns the variables of the GraphQL request. */
  readonly variables: (wagers: readonly Wager[], stake: Stake) => { readonly [name: string]: Json };
  /** Called for each settled bet, for user scripts. */
  readonly settled: (bet: Fields) => Promise<unknown>;
}

/** The common part of crash and slide. */
export interface Rounds<Choices> {
  readonly feed: RoundFeed;
  readonly betting: Betting;
  readonly play: Pick<
    HandPlay<Choices, readonly Slot[], RoundResult>,
    'mayStart' | 'isOpen' | 'request' | 'exchange' | 'finishing' | 'follow' | 'decide' | 'settle' | 'pill'
  >;
  /** A warning about uncertain bets of the last round. It ends the run, and the next Start clears it. */
  readonly warning: string;
  /** Returns the cells that both games share. The result of the round appears as soon as it is known. */
  cells(result: RoundResult): readonly Cell[];
}

const SLACK = 1e-10;

export function playRounds<Choices>(options: RoundsOptions<Choices>): Rounds<Choices> {
  const { game, desk, wagers, variables, settled } = options;
  const { params, clock } = desk;
  const at = (path: string) => new URL(path, params.apiUrl).href;
  const feed = followRounds(
    game,
    {
      clock,
      params,
      // Queries about the rounds go to the address that also takes the bets.
      query: (body) => stakeGraphqlRequest(at(getGame(game.id)!.bet.path), params.accessToken, body),
    },
    () => openLiveSocket(at(`/casino/games/${game.id}`)),
  );
  const betting = createBetting(game, feed, desk);
  betting.endedElsewhere.listen((bet) => {
    dispatchEvent(new CustomEvent('vorn-round-bet-ended', { detail: { bet } }));
  });
  desk.unloading.listen(() => {
    feed.close();
    betting.close();
  });
  let warning = '';

  const request = (choices: Choices, stake: Stake) => ({
    ...game.bet,
    variables: variables(wagers(choices, stake), stake),
  });

  /** Reports the result to the statistics and to scripts, because no answer of the casino contains it. */
  async function tell(bet: LiveBet, place: number, wager: Wager): Promise<void> {
    const told = {
      ...bet,
      slotId: String(place),
      slotIndex: place,
      roundMultiplier: feed.resultOf(bet.gameId),
    };
    dispatchEvent(new CustomEvent(`vorn-${game.id}-settled`, { detail: { bet: told, snapshot: wager } }));
    await settled(told).catch((error) => console.error(`${game.id} script failed:`, error));
  }

  /** Returns the settled bets of a batch as one bet. Fails if there are none. */
  async function conclude(slots: readonly Slot[]): Promise<Fields> {
    const over = slots.flatMap(({ bet }) => (isSettled(bet) ? bet : []));
    for (const [i, { bet, ...wager }] of slots.entries()) if (isSettled(bet)) await tell(bet, i + 1, wager);
    warning = finalDoubtOf(game, slots);
    if (warning) dispatchEvent(new CustomEvent('vorn-round-bets-lost'));
    if (over.length === 0) throw new Unconfirmed(warning, slots.length);
    const amount = over.reduce((sum, bet) => sum + bet.amount, 0);
    const payout = over.reduce((sum, bet) => sum + bet.payout, 0);
    const payoutMultiplier = over.length === 1 ? over[0]!.payoutMultiplier : payout / (amount || 1);
    return { id: over[0]!.id, active: false, amount, payout, payoutMultiplier };
  }

  return {
    feed,
    betting,
    get warning() {
      return warning;
    },
    play: {
      mayStart() {
        warning = '';
        return true;
      },
      // After a warning the run must end now, without waiting for the next round.
      isOpen: () => warning !== '' || betting.isOpen(),
      request,
      async exchange({ choices, stake }, _step, _send, warn) {
        const batch = {
          currency: stake.currency,
          wagers: wagers(choices, stake),
          body: request(choices, stake),
        };
        return conclude(await betting.place(batch, warn));
      },
      finishing: () =>
        betting.standing === 'in doubt' ? 'Checking the submitted bets. No new bets will be placed.' : '',
      follow: () => betting.slots,
      decide() {
        throw new Error('A round goes on by itself.');
      },
      settle(basics, { state }) {
        const parts = state.flatMap(({ bet }, i) => (isSettled(bet) ? readResult(bet, i + 1) : []));
        const unknown = state.length - parts.length;
        return { ...parts[0]!, ...basics, side: sideOf(basics), parts, unknown, warning };
      },
      // The list shows the last rounds instead.
      pill: () => null,
    },
    cells({ amount, payout, currency, multiplier, cashoutAt, roundId }) {
      return [
        desk.unit.formatMoneyCell(amount, currency),
        resultCell(feed, roundId),
        formatTimes(cashoutAt),
        formatTimes(multiplier),
        desk.unit.formatMoneyCell(payout, currency),
      ];
    },
  };
}

const isSettled = (bet: LiveBet | null): bet is LiveBet => bet?.active === false;

const sideOf = ({ amount, payout }: Pick<Outcome, 'amount' | 'payout'>) =>
  outcomeOf(amount, payout, SLACK * Math.max(1, amount));

function readResult(bet: LiveBet, place: number): RoundResult {
  const { id, gameId, amount, payout, payoutMultiplier, cashoutAt, currency } = bet;
  const money = { id, amount, payout, multiplier: payoutMultiplier, currency };
  return { ...money, side: sideOf(bet), roundId: gameId, cashoutAt, place };
}

function resultCell(feed: RoundFeed, roundId: string): HTMLElement {
  const cell = element('span', {}, '—');
  const leave = feed.changed.listen(show);
  function show(): void {
    const result = feed.resultOf(roundId);
    if (result === null) return;
    cell.textContent = formatTimes(result);
    leave();
  }
  show();
  return cell;
}

/** Returns the public number as the casino writes it, for example "house:123456". Null: not known. */
export function sentLabel({ internalId, betIdNumber }: HouseBet): string | null {
  if (isPublicLabel(internalId)) return internalId;
  return /^\d+$/.test(betIdNumber) ? `house:${betIdNumber}` : null;
}
