import { isRecord, readJson } from '../../../common/json.ts';
import type { BetCount, BetCountStore } from '../../panels/bet-limit.ts';
import { recall, remember } from '../../remember.ts';

/** Returns the player's bet count for a challenge. All runs and windows of the challenge share it. */
export function betCountOf(accountKey: string, sessionId: string): BetCountStore {
  const storageKey = `vornChallengeBetCount:${accountKey}`;
  /** The count, if the browser could not store it. */
  let unsaved: BetCount | null = null;
  return {
    read() {
      const kept = readJson(recall(storageKey) ?? '');
      const isOurs = isRecord(kept) && kept.sessionId === sessionId;
      return unsaved ?? (isOurs ? { limit: Number(kept.limit), remaining: Number(kept.remaining) } : null);
    },
    write(count) {
      const text = JSON.stringify({ sessionId, ...count });
      remember(storageKey, text);
      unsaved = recall(storageKey) === text ? null : count;
    },
  };
}

export function isUsedUp(count: BetCountStore): boolean {
  const { limit = 0, remaining = 0 } = count.read() ?? {};
  return limit > 0 && remaining === 0;
}

/** Counts bets that are still open when the window closes. */
export function spend(count: BetCountStore, bets: number): void {
  const known = count.read();
  if (known && bets > 0) count.write({ ...known, remaining: Math.max(0, known.remaining - bets) });
}
