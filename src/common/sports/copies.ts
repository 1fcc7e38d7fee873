import type { Json } from '../json.ts';

/** A sports bet of the player's own, as the casino tells it. */
export interface OwnSportBet {
  readonly id: string;
  readonly iid: string | null;
  readonly amount: number;
  /** In lower case. */
  readonly currency: string;
  /** The casino's own word in lower case; "" when it says none. */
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
  /** What the player got; of a bet that was looked up, what one would get now. */
  readonly odds: number | null;
  readonly name: string;
  readonly sport: string;
  readonly fixtureName: string;
  readonly fixtureStatus: string;
}

/**
 * `submitting`: its request may be on its way. `uncertain`: nobody knows whether it was placed. `accepted`: the
 * casino has it. `settled`: it is over.
 */
export type CopyState = 'submitting' | 'uncertain' | 'accepted' | 'settled';

/**
 * The casino's words for a bet whose event has decided it. One that was cancelled, cashed out or rejected is over too,
 * but its event may go on and take bets.
 */
export const DECIDED: readonly string[] = ['settled', 'settledmanual', 'won', 'lost'];

/** One copy of another player's bet. It is on the disk before its request leaves. */
export interface CopyRecord {
  readonly key: string;
  /** The casino's id of the player's own bet, once it is known. */
  readonly id: string | null;
  /** The public number of the bet that was copied, or its id. */
  readonly source: string;
  /** What the bet is on, for the player who has to look for it. */
  readonly event: string;
  /** Whatever has one of these is not copied as long as its event can take bets. */
  readonly keys: readonly string[];
  readonly amount: number;
  readonly currency: string;
  readonly state: CopyState;
  readonly createdAt: string;
  /** The opening of the window that made it: sums are counted for one at a time. */
  readonly sessionId: string;
  /** The casino's own record of the copy. */
  readonly row?: OwnSportBet;
}

/** What a player has set, and the unit in which his amount counts. */
export interface SavedSettings {
  readonly settings: Json;
  readonly currency: string;
  readonly displayFiat: boolean;
  readonly fiatCurrency: string;
}

/** Everything that is kept of a player's copies. */
export interface SportsCopyStore {
  readonly version: 1;
  readonly saved: SavedSettings | null;
  /** Oldest first. */
  readonly records: readonly CopyRecord[];
  /** The keys of every copy whose event may still take bets. */
  readonly reservations: readonly string[];
}
