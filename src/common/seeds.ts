/** The state of the account's provably fair seed, as the windows see it. */
export interface SeedSnapshot {
  /** True after a window has bound the account. */
  readonly ready: boolean;
  /** The number of bet requests without a readable answer. */
  readonly pending: number;
  /** The number of open bets at the casino. */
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

/** The casino account of a page. All updates for this binding carry its `bindingId`. */
export interface SeedBinding {
  readonly apiUrl: string;
  readonly accessToken: string;
  readonly bindingId: string;
}

/** A bet request that is about to be sent. */
export interface SeedReservation {
  readonly requestId: string;
  readonly game: string;
}

/** Sent along with a bet request, so that the seed doesn't change before the bet is placed. */
export interface SeedHold extends SeedReservation {
  /** The request is a step of an open hand, and uses the lease of the hand. */
  readonly goesOn?: boolean;
  /** The casino has just listed the hand as open. */
  readonly isConfirmed?: boolean;
}

/** The `code` of a bet that was not sent: the seed is about to change. Its window may make a new one. */
export const SEED_HELD = 'SEED_HELD';

/** Allows one bet request. The account's seed can't change while the lease is held. */
export interface SeedLeaseTicket {
  readonly leaseId: string;
}

/** The state of a bet in a casino answer. */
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
