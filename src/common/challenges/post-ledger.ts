import { isRecord, readJson } from '../json.ts';

/** Where the browser keeps the ledger, and the name of the lock that its writers hold. */
export const LEDGER_KEY = 'vornChallengePostLedger';

/** A bet whose number goes to the casino's chat. */
export interface PostedBet {
  /** `accountOf` its player. */
  readonly accountKey: string;
  readonly sessionId: string;
  /** Which game of the challenge, from 1. */
  readonly ordinal: number;
  readonly gameId: string;
  readonly internalBetId: string;
}

export interface ChallengeLedgerEntry {
  readonly key: string;
  /** When the post was reserved, before anything was sent. */
  readonly at: number;
  /** What was to be sent; older entries don't tell it. */
  readonly publicBetId?: string;
  /** Whether the chat has it; missing: nobody knows. */
  readonly isTaken?: boolean;
}

/** Every post that was ever about to be sent. What stands here is never sent again. */
export interface ChallengePostLedger {
  readonly version: 1;
  readonly entries: readonly ChallengeLedgerEntry[];
}

function ledgerKey({ accountKey, sessionId, ordinal, gameId, internalBetId }: PostedBet): string {
  return JSON.stringify([accountKey, sessionId, ordinal, gameId, internalBetId]);
}

/** Null: something stands there that is no ledger. Then nothing may be posted. */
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

/** Writes a post down before it is sent: whatever happens then, this bet is never sent again. */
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

/** Writes down what the chat has said to a post. */
export function settlePost(
  { version, entries }: ChallengePostLedger,
  bet: PostedBet,
  isTaken: boolean,
): ChallengePostLedger {
  const key = ledgerKey(bet);
  return { version, entries: entries.map((entry) => (entry.key === key ? { ...entry, isTaken } : entry)) };
}

/** The bet that stands for the player in this game of the challenge, or may. One that the chat has refused doesn't. */
export function findClaim(
  ledger: ChallengePostLedger,
  { accountKey, sessionId, ordinal }: Pick<PostedBet, 'accountKey' | 'sessionId' | 'ordinal'>,
): ChallengeLedgerEntry | undefined {
  const start = JSON.stringify([accountKey, sessionId, ordinal]).slice(0, -1);
  return ledger.entries.find(({ key, isTaken }) => isTaken !== false && key.startsWith(`${start},`));
}
