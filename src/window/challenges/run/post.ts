import {
  type ChallengePostLedger,
  LEDGER_KEY,
  type PostedBet,
  readPostLedger,
  reservePost,
  settlePost,
} from '../../../common/challenges/post-ledger.ts';
import type { ChatAnswer } from '../../casino/chat.ts';

export interface PosterOptions {
  /** Posts a message in the chat room of the challenges, and never tries again. */
  readonly say: (message: string) => Promise<ChatAnswer>;
  /** Called before and after every wait: the player may turn posting off, and the challenge may end. */
  readonly objection: () => PostObjection | null;
  readonly storage: Pick<Storage, 'getItem' | 'setItem'>;
  /** Lets only one window at a time change the ledger. */
  readonly locks: Pick<LockManager, 'request'>;
  readonly now: () => number;
}

/** Why the number of a bet that fulfils the rules is not posted. */
export type PostObjection = 'posting-disabled' | 'challenge-unconfirmed';

type LedgerTrouble = 'storage-unavailable' | 'invalid-post-ledger' | 'already-posted' | 'post-ledger-full';

export type PostResult =
  'posted' | PostObjection | LedgerTrouble | 'unqualified-bet' | 'post-rejected' | 'post-unconfirmed';

export interface Posted {
  readonly result: PostResult;
  /** The reason, if the chat has not taken the message. */
  readonly why?: string;
  /** See `Failure`. */
  readonly needsPlayer?: boolean;
}

/** Posts the public number of a bet. All windows share a ledger, so that each game gets only one post. */
export async function postBet(bet: PostedBet, publicBetId: string, options: PosterOptions): Promise<Posted> {
  const { say, objection, now } = options;
  const trouble = await changeLedger(options, (ledger) => {
    const refused = objection();
    return refused ? { refused } : reservePost(ledger, bet, publicBetId, now());
  });
  if (trouble) return { result: trouble };
  const refused = objection();
  const answer: ChatAnswer = refused ? { fate: 'not sent', why: '' } : await say(publicBetId);
  const { fate, ...reason } = answer;
  // The number may be in the chat, so no other bet may be posted for this game.
  if (fate === 'uncertain') return { result: 'post-unconfirmed' };
  const isTaken = fate === 'answered';
  await changeLedger(options, (ledger) => ({ ledger: settlePost(ledger, bet, isTaken) }));
  return isTaken ? { result: 'posted' } : { result: refused ?? 'post-rejected', ...reason };
}

type Change<Refusal> = { readonly ledger: ChallengePostLedger } | { readonly refused: Refusal };

/** Returns why the ledger could not be changed. Null: it was changed. */
function changeLedger<Refusal extends PostResult>(
  { storage, locks }: PosterOptions,
  change: (ledger: ChallengePostLedger) => Change<Refusal>,
): Promise<Refusal | LedgerTrouble | null> {
  const write = () => {
    const ledger = readPostLedger(storage.getItem(LEDGER_KEY));
    if (!ledger) return 'invalid-post-ledger';
    const changed = change(ledger);
    if ('refused' in changed) return changed.refused;
    const text = JSON.stringify(changed.ledger);
    storage.setItem(LEDGER_KEY, text);
    return storage.getItem(LEDGER_KEY) === text ? null : 'storage-unavailable';
  };
  return locks.request(LEDGER_KEY, write).catch(() => 'storage-unavailable' as const);
}
