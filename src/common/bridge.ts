import { fieldsOf, type Json } from './json.ts';
import { SEED_HELD, type SeedHold } from './seeds.ts';

interface BridgeRequest {
  /** From 1 to 30000. With any other value, the request is given up after a minute. */
  readonly timeoutMs?: number;
  readonly seed?: SeedHold | undefined;
  /** When the window sent the request. If a bet is held up too long after that, it is not sent. */
  readonly letGoAt?: number;
}

/** A casino request from a window, for the hidden casino page. */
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
  /** Present only if the request was certainly not sent. */
  readonly requestNotSent?: true;
  readonly requestGame?: 'Crash' | 'Slide';
  /** How long a bet took from its window to the casino's page. */
  readonly heldMs?: number;
}

/** The `code` of an error if the request was certainly not sent. */
export const REQUEST_NOT_SENT = 'REQUEST_NOT_SENT';

/** The `code` of a bet that was not sent: the casino can't be reached. Its window may make a new one. */
export const CASINO_AWAY = 'CASINO_AWAY';

/**
 * The `code` of a bet that was not sent: the computer or page was too busy. Its window may make a new one.
 */
export const COMPUTER_BUSY = 'COMPUTER_BUSY';

/** Whether the request was certainly not sent. */
export function neverLeft(error: unknown): boolean {
  return fieldsOf(error).code === REQUEST_NOT_SENT || wasHeldBack(error);
}

/** Whether the bet was not sent only because the timing was wrong. Its window may make a new one. */
export function wasHeldBack(error: unknown): boolean {
  return [SEED_HELD, CASINO_AWAY, COMPUTER_BUSY].includes(String(fieldsOf(error).code));
}

/** An event of a casino socket, for the window that opened it. */
export type BridgeSocketEvent = { readonly clientId: string } & (
  | { readonly type: 'open' }
  | { readonly type: 'message'; readonly data: string }
  | { readonly type: 'error'; readonly message?: string }
  | { readonly type: 'close'; readonly code?: number; readonly reason?: string; readonly wasClean?: boolean }
);
