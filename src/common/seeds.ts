/** What a window sees of the provably-fair seed state of its casino account. */
export interface SeedSnapshot {
  /** A window has bound the account. */
  readonly ready: boolean;
  /** Bet requests without an answer, or with one that nobody could read. */
  readonly pending: number;
  /** Bets that the casino holds open. */
  readonly active: number;
  readonly resetPending: boolean;
  readonly error: string | null;
}

export const EMPTY_SNAPSHOT: SeedSnapshot = Object.freeze({
  ready: false,
  pending: 0,
  active: 0,
  resetPending: false,
  error: null,
});

/** The casino account of a page. The main process repeats `bindingId` in every update of this binding. */
export interface SeedBinding {
  readonly apiUrl: string;
  readonly accessToken: string;
  readonly bindingId: string;
}

/** A bet request that is about to leave. */
export interface SeedReservation {
  readonly requestId: string;
  readonly game: string;
}

/** What a bet request carries along, so that the seed is held for it on its way. */
export interface SeedHold extends SeedReservation {
  /** It goes on with an open bet, under the lease that the bet has. */
  readonly goesOn?: boolean;
  /** The casino has just told that the bet is still open. */
  readonly isConfirmed?: boolean;
}

/** The `code` of a bet that could not leave, as the seed is about to change. Its window may make another one. */
export const SEED_HELD = 'SEED_HELD';

/** Permission for one bet request. While it is held, the account's seed stays as it is. */
export interface SeedLeaseTicket {
  readonly leaseId: string;
}

/** What a casino reply says of a bet. */
export interface SeedBetInfo {
  readonly id?: string;
  readonly active?: boolean;
  readonly settled?: boolean;
}

export type SeedCommand =
  | { readonly op: 'bind'; readonly params: SeedBinding }
  | { readonly op: 'get' }
  | { readonly op: 'reserve'; readonly request: SeedReservation }
  | { readonly op: 'release'; readonly leaseId: string }
  | { readonly op: 'reset' }
  | { readonly op: 'dispose' };

export type SeedReply = SeedSnapshot | SeedLeaseTicket | null;

export interface SeedStateUpdate {
  readonly snapshot: SeedSnapshot;
  readonly bindingId: string | null;
}
