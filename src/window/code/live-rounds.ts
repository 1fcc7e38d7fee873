import { type Fields, isRecord } from '../../common/json.ts';
import { RecentMap } from '../../common/recent.ts';
import { findResponse, findResponses, isBetId, type SettledBet } from '../../common/replies.ts';
import { createLiveBets } from '../../common/statistics/live-bets.ts';
import type { ReplyObservation } from '../casino/request-hooks.ts';

/** Follows a script's bets in crash and slide. The answer only confirms them. The live feed settles them. */
export interface LiveRounds {
  readonly game: 'crash' | 'slide';
  /** `sent`: the variables of the request. */
  place(request: { readonly submissions: readonly string[] }, sent: Fields, currency: string): void;
  /** Called when a request has placed nothing. */
  forget(request: object): void;
  /** Returns the number of bets that the casino has taken. */
  answered(request: object, reply: Fields, observation: ReplyObservation): Promise<number>;
  settle(bet: Fields): Promise<boolean>;
}

const MAX_TOLD = 512;

type Recorder = (settled: SettledBet, bet: Fields, submissionId: string) => Promise<void>;

export function createLiveRounds(game: LiveRounds['game'], record: Recorder): LiveRounds {
  /** The latest record of each bet from the casino. */
  const told = new RecentMap<unknown, Fields>(MAX_TOLD);
  let recording: Promise<void>[] = [];
  const bets = createLiveBets(game, (settled, placement) => {
    recording.push(record(settled, told.get(settled.id) ?? {}, String(placement)));
    return true;
  });

  async function read(found: readonly Fields[], match: () => unknown): Promise<boolean> {
    for (const bet of found) told.set(bet.id, bet);
    recording = [];
    match();
    const settled = recording;
    await Promise.all(settled);
    return settled.length > 0;
  }

  return {
    game,
    place(request, sent, currency) {
      const placed: unknown = game === 'slide' ? sent.bets : [sent];
      const placements = (Array.isArray(placed) ? placed : []).filter(isRecord).map((bet, i) => ({
        // Identifies the bet when it is settled.
        epoch: Number(request.submissions[i]),
        currency,
        amount: Number(bet.amount),
        cashoutAt: Number(bet.cashoutAt),
      }));
      bets.place(request, placements);
    },
    forget: (request) => bets.place(request, []),
    async answered(request, reply, observation) {
      const matches = findResponses(reply, { game, ...observation });
      // An empty answer is read as a bet without an id.
      const found = matches.map(({ bet }) => bet).filter(({ id }) => isBetId(id));
      await read(found, () => bets.observe(request, reply, observation));
      return found.length;
    },
    async settle(bet) {
      const found = findResponse(bet, { game })?.bet;
      return found ? read([found], () => bets.settle(bet)) : false;
    },
  };
}
