import {
  LEDGER_KEY,
  type PostedBet,
  readPostLedger,
  reservePost,
} from '../../../common/challenges/post-ledger.ts';
import type { Fate } from '../../../common/fate.ts';

export interface PosterOptions {
  /** Sends a message to the room of the challenges, once. */
  readonly say: (message: string) => Promise<Fate>;
  /** Asked before and after every wait: the player may change his mind, and the challenge may end. */
  readonly objection: () => PostObjection | null;
  readonly storage: Pick<Storage, 'getItem' | 'setItem'>;
  /** One window at a time. */
  readonly locks: Pick<LockManager, 'request'>;
  readonly now: () => number;
}

/** Why the number of a bet that fulfils the rules is not sent in. */
export type PostObjection = 'posting-disabled' | 'challenge-unconfirmed';

export type PostResult =
  | 'posted'
  | PostObjection
  | 'storage-unavailable'
  | 'invalid-post-ledger'
  | 'already-posted'
  | 'post-ledger-full'
  | 'post-rejected'
  | 'post-unconfirmed';

/** Sends in the public number of a bet. The ledger that all windows share lets no game be claimed twice. */
export async function postBet(
  bet: PostedBet,
  publicBetId: string,
  options: PosterOptions,
): Promise<PostResult> {
  const { say, objection, locks } = options;
  const reserved = await locks
    .request(LEDGER_KEY, () => reserve(bet, options))
    .catch(() => 'storage-unavailable' as const);
  if (reserved !== 'reserved') return reserved;
  const refused = objection();
  if (refused) return refused;
  switch (await say(publicBetId)) {
    case 'answered':
      return 'posted';
    case 'uncertain':
      return 'post-unconfirmed';
    default:
      return 'post-rejected';
  }
}

function reserve(
  bet: PostedBet,
  { objection, storage, now }: PosterOptions,
): 'reserved' | Exclude<PostResult, 'posted'> {
  const refused = objection();
  if (refused) return refused;
  const ledger = readPostLedger(storage.getItem(LEDGER_KEY));
  if (!ledger) return 'invalid-post-ledger';
  const reservation = reservePost(ledger, bet, now());
  if ('refused' in reservation) return reservation.refused;
  const text = JSON.stringify(reservation.ledger);
  storage.setItem(LEDGER_KEY, text);
  return storage.getItem(LEDGER_KEY) === text ? 'reserved' : 'storage-unavailable';
}
