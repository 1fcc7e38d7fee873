import type { Json } from '../json.ts';

/** A sports bet of the player, as the casino reports it. */
export interface OwnSportBet {
  readonly id: string;
  readonly iid: string | null;
  readonly amount: number;
  /** In lower case. */
  readonly currency: string;
  /** The casino's own word, in lower case. Empty: there is none. */
  readonly status: string;
  readonly active: boolean | null;
  readonly payout: number | null;
  readonly payoutMultiplier: number | null;
  readonly potentialMultiplier: number | null;
  readonly createdAt: string;
  readonly updatedAt: string;
  readonly event: string;
  readonly outcomes: readonly OwnOutcome[];
}

/** One selection of a bet. */
export interface OwnOutcome {
  readonly id: string;
  /** The odds that the player got. If the bet was looked up, the current odds. */
  readonly odds: number | null;
  readonly name: string;
  readonly sport: string;
  readonly fixtureName: string;
  readonly fixtureStatus: string;
}

/**
 * `submitting`: the request may be in flight. `uncertain`: nobody knows whether the copy was placed.
 * `accepted`: the casino has placed it. `settled`: the bet is over.
 */
export type CopyState = 'submitting' | 'uncertain' | 'accepted' | 'settled';

/**
 * The casino's words for a bet whose event is over. After a cancelled, cashed out or rejected bet, the event
 * may still take bets.
 */
export const DECIDED: readonly string[] = ['settled', 'settledmanual', 'won', 'lost'];

/** A copy of another player's bet. It is on the disk before its request is sent. */
export interface CopyRecord {
  readonly key: string;
  /** The casino's id of the copy. Null: not known yet. */
  readonly id: string | null;
  /** The public number of the bet that was copied, or its id. */
  readonly source: string;
  /** The event of the bet, to help the player find the copy at the casino. */
  readonly event: string;
  /** Another bet with one of these keys is not copied while its event can take bets. */
  readonly keys: readonly string[];
  readonly amount: number;
  readonly currency: string;
  readonly state: CopyState;
  readonly createdAt: string;
  /** Each opening of the sports window has its own id, and its own totals. */
  readonly sessionId: string;
  /** The casino's own record of the copy. */
  readonly row?: OwnSportBet;
}

/** The player's settings, and the currency of the amount in them. */
export interface SavedSettings {
  readonly settings: Json;
  readonly currency: string;
  readonly displayFiat: boolean;
  readonly fiatCurrency: string;
}

/** All stored data about a player's copies. */
export interface SportsCopyStore {
  readonly version: 1;
  readonly saved: SavedSettings | null;
  /** Oldest first. */
  readonly records: readonly CopyRecord[];
  /** The keys of all copies whose events may still take bets. */
  readonly reservations: readonly string[];
}
