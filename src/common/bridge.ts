import { fieldsOf, type Json } from './json.ts';
import { SEED_HELD, type SeedHold } from './seeds.ts';

interface BridgeRequest {
  /** Used only from 1 to 30000; otherwise the request has no time limit. */
  readonly timeoutMs?: number;
  readonly seed?: SeedHold | undefined;
  /**
   * When its window let it go, by the clock. A bet that has not left a second later never does: the player may want
   * another one by now, or none.
   */
  readonly letGoAt?: number;
}

/** A casino request on its way from a window to the hidden casino page. */
export interface BridgeFetchRequest extends BridgeRequest {
  readonly apiUrl: string;
  readonly options?: {
    readonly method?: string;
    readonly headers?: Readonly<Record<string, string>>;
    readonly body?: string;
  };
}

export interface GraphqlBody {
  readonly operationName?: string;
  readonly query: string;
  readonly variables?: { readonly [name: string]: Json | undefined };
}

export interface BridgeGraphqlRequest extends BridgeRequest {
  readonly apiUrl: string;
  readonly accessToken?: string;
  readonly requestBody: GraphqlBody;
}

export interface BridgeReply {
  readonly ok: boolean;
  readonly status: number;
  readonly statusText: string;
  readonly url: string;
  /** Names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string;
  /** True: nothing left the application. */
  readonly requestNotSent?: true;
  readonly requestGame?: 'Crash' | 'Slide';
  /** How long a bet was on its way from its window to the casino's page. */
  readonly heldMs?: number;
}

/** The `code` of a failure after which nothing has left the application. Any other failure is uncertain. */
export const REQUEST_NOT_SENT = 'REQUEST_NOT_SENT';

/** The `code` of a bet that could not leave, as the casino can't be reached. Its window may make another one. */
export const CASINO_AWAY = 'CASINO_AWAY';

/** The `code` of a bet that came too late to the casino's page, or found no room there. The same holds after it. */
export const COMPUTER_BUSY = 'COMPUTER_BUSY';

/** Whether a request has failed before anything left the application. */
export function neverLeft(error: unknown): boolean {
  return fieldsOf(error).code === REQUEST_NOT_SENT || wasHeldBack(error);
}

/** The same, and only its moment was wrong: its window may make another one. */
export function wasHeldBack(error: unknown): boolean {
  return [SEED_HELD, CASINO_AWAY, COMPUTER_BUSY].includes(String(fieldsOf(error).code));
}

/** What happened on a casino socket, told to the window that opened it. */
export type BridgeSocketEvent = { readonly clientId: string } & (
  | { readonly type: 'open' }
  | { readonly type: 'message'; readonly data: string }
  | { readonly type: 'error'; readonly message?: string }
  | { readonly type: 'close'; readonly code?: number; readonly reason?: string; readonly wasClean?: boolean }
);
