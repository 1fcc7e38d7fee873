import type { SeedHold } from '../../common/seeds.ts';

/** What the request functions read of a request. */
export interface StakeRequestInit {
  readonly method?: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string;
  readonly signal?: AbortSignal;
  /** It goes on with a bet of which the casino has just told that it is open. */
  readonly isConfirmed?: boolean | undefined;
}

/** Given when a request certainly never left the application; without it, a bet may exist at the casino. */
export interface RequestFailureInfo {
  readonly sent: false;
  readonly requestNotSent?: true;
  /** Only its moment was wrong: its window makes another one soon. */
  readonly isForLater?: boolean;
}

export interface ReplyObservation {
  readonly ok: boolean;
  readonly status: number;
}

/** What a hook gives out for a request that it follows, and gets back with its outcome; null: it doesn't. */
export type RequestToken = unknown;

export interface CodeRequestTicket {
  /** The request to send from here on, perhaps rewritten. */
  readonly options: StakeRequestInit;
  readonly token: RequestToken;
}

/** Keeps the player's seed from changing below an open bet. */
export interface SeedHook {
  /** What the request carries along; null: it is no bet. Throws when no bet of its run may leave any more. */
  beforeRequest(url: string, init: StakeRequestInit): SeedHold | null;
  canDispatch(hold: SeedHold | null): unknown;
}

/**
 * Three parts of a game window may follow, and forbid, its casino requests. Each is looked up on the page at
 * every request; where one is missing, or one of its members, it follows nothing and forbids nothing. Only an
 * explicit false forbids.
 */
export interface RequestHooks {
  /** User scripts. */
  readonly VornGameCode?: {
    beforeRequest(url: string, init: StakeRequestInit): Promise<CodeRequestTicket>;
    isSubmissionAllowed?(token: RequestToken): unknown;
    onFailure(token: RequestToken, error: unknown, info?: RequestFailureInfo): void;
    onResponse(token: RequestToken, body: string, observation: ReplyObservation): Promise<void>;
  };
  /** A run for a casino challenge. */
  readonly VornChallengesGame?: {
    beforeRequest?(url: string, init: StakeRequestInit): RequestToken;
    isSubmissionAllowed?(token: RequestToken): unknown;
    onFailure?(token: RequestToken, error: unknown, info?: RequestFailureInfo): void;
    observe?(token: RequestToken, body: string, observation: ReplyObservation): void;
  };
  readonly VornSeedActivity?: SeedHook;
}
