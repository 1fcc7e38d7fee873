import { isRecord, readJson } from '../json.ts';

/** The key of the ledger in the browser's storage, and the name of the lock for writing it. */
export const LEDGER_KEY = 'vornChallengePostLedger';

/** A bet whose public number is posted in the casino's chat. */
export interface PostedBet {
  /** The player's account, from `accountOf`. */
  readonly accountKey: string;
  readonly sessionId: string;
  /** The number of the game in the challenge, from 1. */
  readonly ordinal: number;
  readonly gameId: string;
  readonly internalBetId: string;
}

export interface ChallengeLedgerEntry {
  readonly key: string;
  /** When the post was reserved, before it was sent. */
  readonly at: number;
  /** The number that was to be posted. Older entries don't have it. */
  readonly publicBetId?: string;
  /** Whether the chat has taken the post. Missing: nobody knows. */
  readonly isTaken?: boolean;
}

/** The posts that were sent, or were about to be sent. They are never sent again. */
export interface ChallengePostLedger {
  readonly version: 1;
  readonly entries: readonly ChallengeLedgerEntry[];
}

function ledgerKey({ accountKey, sessionId, ordinal, gameId, internalBetId }: PostedBet): string {
  return JSON.stringify([accountKey, sessionId, ordinal, gameId, internalBetId]);
}

/** Reads the stored ledger. Null: the text is no ledger, so nothing may be posted. */
export function readPostLedger(text: string | null): ChallengePostLedger | null {
  if (text === null) return { version: 1, entries: [] };
  const ledger = readJson(text);
  const isEntry = (entry: unknown) =>
    isRecord(entry) &&
    typeof entry.key === 'string' &&
    entry.key !== '' &&
    entry.key.length <= 1536 &&
    Number.isFinite(entry.at);
  const isLedger =
    isRecord(ledger) &&
    ledger.version === 1 &&
    Array.isArray(ledger.entries) &&
    ledger.entries.every(isEntry);
  return isLedger ? (ledger as unknown as ChallengePostLedger) : null;
}

const KEPT_MS = 90 * 24 * 60 * 60 * 1000;
const MOST_ENTRIES = 4096;

export type Reservation =
  { readonly ledger: ChallengePostLedger } | { readonly refused: 'already-posted' | 'post-ledger-full' };

/** Enters a post before it is sent, so that it can never be sent twice. */
export function reservePost(
  ledger: ChallengePostLedger,
  bet: PostedBet,
  publicBetId: string,
  now: number,
): Reservation {
  const key = ledgerKey(bet);
  const isKnown = ledger.entries.some((entry) => entry.key === key);
  if (isKnown || findClaim(ledger, bet)) return { refused: 'already-posted' };
  const recent = ledger.entries.filter(({ at }) => at >= now - KEPT_MS);
  if (recent.length >= MOST_ENTRIES) return { refused: 'post-ledger-full' };
  return { ledger: { version: 1, entries: [...recent, { key, at: now, publicBetId }] } };
}

/** Enters whether the chat has taken the post. */
export function settlePost(
  { version, entries }: ChallengePostLedger,
  bet: PostedBet,
  isTaken: boolean,
): ChallengePostLedger {
  const key = ledgerKey(bet);
  return { version, entries: entries.map((entry) => (entry.key === key ? { ...entry, isTaken } : entry)) };
}

/** Returns the player's post for this game of the challenge. Posts that the chat has refused don't count. */
export function findClaim(
  ledger: ChallengePostLedger,
  { accountKey, sessionId, ordinal }: Pick<PostedBet, 'accountKey' | 'sessionId' | 'ordinal'>,
): ChallengeLedgerEntry | undefined {
  const start = JSON.stringify([accountKey, sessionId, ordinal]).slice(0, -1);
  return ledger.entries.find(({ key, isTaken }) => isTaken !== false && key.startsWith(`${start},`));
}
