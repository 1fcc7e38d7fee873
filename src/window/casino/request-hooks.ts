import type { SeedHold } from '../../common/seeds.ts';

export interface StakeRequestInit {
  readonly method?: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string;
  readonly signal?: AbortSignal;
  /** The request is a step of a hand that the casino has just listed as open. */
  readonly isConfirmed?: boolean | undefined;
}

/** Present only if the request was certainly not sent. Otherwise the bet may exist at the casino. */
export interface RequestFailureInfo {
  readonly sent: false;
  readonly requestNotSent?: true;
  /** Only the timing was wrong. The window soon makes a new bet. */
  readonly isForLater?: boolean;
}

export interface ReplyObservation {
  readonly ok: boolean;
  readonly status: number;
}

/** Identifies a request for the hook that follows it. Null: the hook doesn't follow the request. */
export type RequestToken = unknown;

export interface CodeRequestTicket {
  /** The request to send. The script may have changed it. */
  readonly options: StakeRequestInit;
  readonly token: RequestToken;
}

/** Keeps the player's seed from changing during an open bet. */
export interface SeedHook {
  /** Returns what the request must carry along, or null if it is no bet. Throws if its run has ended. */
  beforeRequest(url: string, init: StakeRequestInit): SeedHold | null;
  canDispatch(hold: SeedHold | null): unknown;
}

/**
 * Three parts of a game window can follow and forbid its casino requests. They are looked up on the page at
 * every request, and each of them may be missing. Only an explicit `false` forbids a request.
 */
export interface RequestHooks {
  readonly VornGameCode?: {
    beforeRequest(url: string, init: StakeRequestInit): Promise<CodeRequestTicket>;
    isSubmissionAllowed?(token: RequestToken): unknown;
    onFailure(token: RequestToken, error: unknown, info?: RequestFailureInfo): void;
    onResponse(token: RequestToken, body: string, observation: ReplyObservation): Promise<void>;
  };
  readonly VornChallengesGame?: {
    beforeRequest?(url: string, init: StakeRequestInit): RequestToken;
    isSubmissionAllowed?(token: RequestToken): unknown;
    onFailure?(token: RequestToken, error: unknown, info?: RequestFailureInfo): void;
    observe?(token: RequestToken, body: string, observation: ReplyObservation): void;
  };
  readonly VornSeedActivity?: SeedHook;
}
