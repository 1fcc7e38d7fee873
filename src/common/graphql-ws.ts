import { type Clock, since } from './clock.ts';
import { messageOf } from './errors.ts';
import { type Fields, isRecord, type Json } from './json.ts';

export const GRAPHQL_WS_PROTOCOL = 'graphql-transport-ws';

const OPEN = 1;
/** The close code for a connection that the client gives up. */
const REPLACED = 4000;

export interface SocketClose {
  readonly code: number;
  readonly reason: string;
  readonly wasClean: boolean;
}

/** The parts of the browser's `WebSocket` that the client uses. */
export interface SocketLike {
  readonly readyState: number;
  onopen: ((event: { readonly type: string }) => void) | null;
  onmessage: ((event: { readonly data: string }) => void) | null;
  onerror: ((event: { readonly message: string }) => void) | null;
  onclose: ((event: SocketClose) => void) | null;
  send(text: string): void;
  close(code?: number, reason?: string): void;
}

export type GraphqlSubscription = {
  readonly operationName?: string;
  readonly query: string;
  readonly variables?: { readonly [name: string]: Json };
};

export interface GraphqlSocketOptions {
  readonly openSocket: () => SocketLike;
  /** The payload that logs the player in. */
  readonly greeting: () => Json | Promise<Json>;
  /** The subscriptions that every new connection starts. The owner chooses their names. */
  readonly subscriptions: () => Iterable<readonly [name: string, subscription: GraphqlSubscription]>;
  /** The id of a subscription in messages to the server. Default: a random one. */
  readonly subscriptionId?: (name: string) => string;
  readonly times: SocketTimes;
  /** The pause before an attempt. Attempts count from 1 after each success. Null: no more attempts. */
  readonly reconnectDelay: (attempt: number) => number | null;
  /** The reason that the server gets when the client gives up a connection. */
  readonly closeReason: (loss: Loss) => string;
  readonly hear: (event: GraphqlSocketEvent) => void;
  readonly clock: Clock;
}

export interface SocketTimes {
  /** The time limit until the socket is open. Without `acknowledgeMs`, it lasts until the acknowledgement. */
  readonly openMs?: number;
  /** The time limit from the open socket to the acknowledgement. */
  readonly acknowledgeMs?: number;
  readonly pingMs: number;
  /** A connection counts as dead if it is silent for longer. */
  readonly staleMs: number;
}

export type Loss = 'closed' | 'not opened' | 'not acknowledged' | 'silent' | 'given up';

export type GraphqlSocketEvent =
  | { readonly type: 'ready' }
  /** Every message, before it is parsed. */
  | { readonly type: 'received'; readonly text: string }
  | { readonly type: 'unreadable'; readonly error: Error }
  /** `name` is missing if the subscription was replaced by a newer one. */
  | { readonly type: 'next' | 'error'; readonly name?: string; readonly payload: unknown }
  | { readonly type: 'complete'; readonly name?: string }
  | { readonly type: 'trouble'; readonly message: string }
  /** The next attempt starts after `retryInMs`. Null: there is none. */
  | {
      readonly type: 'lost';
      readonly loss: Loss;
      readonly reason: string;
      readonly retryInMs: number | null;
    };

/**
 * Keeps subscriptions alive over a socket. If the socket closes, falls silent or doesn't answer in time, the
 * client connects again after a pause and renews the subscriptions.
 */
export class GraphqlSocket {
  readonly #options: GraphqlSocketOptions;
  #socket: SocketLike | null = null;
  #isReady = false;
  #attempts = 0;
  #lastMessageAt = 0;
  /** The ids of the current subscriptions, by name. */
  readonly #ids = new Map<string, string>();
  #cancelDeadline = () => {};
  #cancelPing = () => {};
  #cancelRetry: (() => void) | null = null;

  constructor(options: GraphqlSocketOptions) {
    this.#options = options;
  }

  get state(): 'idle' | 'opening' | 'greeting' | 'ready' | 'waiting' {
    if (this.#isReady) return 'ready';
    if (this.#socket) return this.#socket.readyState === OPEN ? 'greeting' : 'opening';
    return this.#cancelRetry ? 'waiting' : 'idle';
  }

  /** The number of attempts to reconnect since the last acknowledgement, with the planned one. */
  get attempts(): number {
    return this.#attempts;
  }

  /** When the last message came, or the socket opened. */
  get heardAt(): number {
    return this.#lastMessageAt;
  }

  /** Opens a new connection now. It replaces the current one and any planned attempt. */
  connect(): void {
    this.close();
    const { openSocket, times, clock, hear } = this.#options;
    let socket: SocketLike;
    try {
      socket = openSocket();
    } catch (error) {
      this.#lose('not opened', messageOf(error));
      return;
    }
    this.#socket = socket;
    this.#expect(times.openMs, 'not opened');

    // A replaced socket may still have events. They are ignored.
    const isCurrent = () => this.#socket === socket;
    socket.onopen = () => {
      if (!isCurrent()) return;
      this.#lastMessageAt = clock.now();
      this.#expect(times.acknowledgeMs, 'not acknowledged');
      this.#greet(isCurrent);
    };
    socket.onmessage = ({ data }) => isCurrent() && this.#receive(data);
    socket.onerror = ({ message }) => isCurrent() && hear({ type: 'trouble', message });
    socket.onclose = ({ reason }) => isCurrent() && this.#lose('closed', reason);
  }

  /** Gives up the current connection. The next one follows after the usual pause. */
  reconnect(): void {
    this.#lose('given up');
  }

  /** Closes the connection and cancels any planned attempt. */
  close(code = 1000, reason = ''): void {
    this.#cancelRetry?.();
    this.#cancelRetry = null;
    this.#drop()?.close(code, reason);
  }

  /** Starts a subscription again. False: there is no connection yet. The next one starts it anyway. */
  renew(name: string): boolean {
    if (!this.#isReady) return false;
    for (const [key, subscription] of this.#options.subscriptions()) {
      if (key === name) this.#subscribe(name, subscription);
    }
    return true;
  }

  #subscribe(name: string, { variables = {}, ...subscription }: GraphqlSubscription): void {
    const running = this.#ids.get(name);
    if (running) this.#send({ id: running, type: 'complete' });
    const id = this.#options.subscriptionId?.(name) ?? crypto.randomUUID();
    this.#ids.set(name, id);
    this.#send({ id, type: 'subscribe', payload: { ...subscription, variables } });
  }

  async #greet(isCurrent: () => boolean): Promise<void> {
    try {
      const payload = await this.#options.greeting();
      if (isCurrent()) this.#send({ type: 'connection_init', payload });
    } catch (error) {
      if (isCurrent()) this.#options.hear({ type: 'trouble', message: messageOf(error) });
    }
  }

  #receive(text: string): void {
    const { hear, clock } = this.#options;
    hear({ type: 'received', text });
    let message: unknown;
    try {
      message = JSON.parse(text);
    } catch (error) {
      hear({ type: 'unreadable', error: error as Error });
      return;
    }
    this.#lastMessageAt = clock.now();
    if (isRecord(message)) this.#follow(message);
  }

  #follow({ type, id, payload }: Fields): void {
    const { hear } = this.#options;
    const name = [...this.#ids.keys()].find((key) => this.#ids.get(key) === id);
    if (type === 'connection_ack') this.#welcome();
    else if (type === 'ping') this.#send({ type: 'pong', payload: payload as Json | undefined });
    else if (type === 'next') hear({ type, name, payload });
    else if (type === 'error' || type === 'complete') {
      if (name) this.#ids.delete(name);
      hear(type === 'error' ? { type, name, payload } : { type, name });
    }
  }

  #welcome(): void {
    if (this.#isReady) return;
    this.#cancelDeadline();
    this.#isReady = true;
    this.#attempts = 0;
    for (const [name, subscription] of this.#options.subscriptions()) this.#subscribe(name, subscription);
    this.#keepAlive();
    this.#options.hear({ type: 'ready' });
  }

  #keepAlive(): void {
    const { clock, times } = this.#options;
    this.#cancelPing = clock.after(times.pingMs, () => {
      if (since(this.#lastMessageAt, clock) > times.staleMs) {
        this.#lose('silent');
      } else {
        this.#send({ type: 'ping' });
        this.#keepAlive();
      }
    });
  }

  /** A step without its own time limit keeps the deadline of the previous step. */
  #expect(ms: number | undefined, loss: Loss): void {
    if (ms === undefined) return;
    this.#cancelDeadline();
    this.#cancelDeadline = this.#options.clock.after(ms, () => this.#lose(loss));
  }

  #lose(loss: Loss, reason = this.#options.closeReason(loss)): void {
    const socket = this.#drop();
    if (loss !== 'closed') socket?.close(REPLACED, reason);
    // The next attempt is planned first, so that the owner can cancel it when it hears of the loss.
    const retryInMs = this.#retryLater();
    this.#options.hear({ type: 'lost', loss, reason, retryInMs });
  }

  #retryLater(): number | null {
    this.#cancelRetry?.();
    const delayMs = this.#options.reconnectDelay(this.#attempts + 1);
    this.#attempts = delayMs === null ? 0 : this.#attempts + 1;
    this.#cancelRetry = delayMs === null ? null : this.#options.clock.after(delayMs, () => this.connect());
    return delayMs;
  }

  /** Forgets the current socket and its timers. The caller must close the returned socket. */
  #drop(): SocketLike | null {
    const socket = this.#socket;
    this.#socket = null;
    this.#isReady = false;
    this.#ids.clear();
    this.#cancelDeadline();
    this.#cancelPing();
    return socket;
  }

  #send(message: { readonly [key: string]: Json | undefined }): void {
    if (this.#socket?.readyState === OPEN) this.#socket.send(JSON.stringify(message));
  }
}
