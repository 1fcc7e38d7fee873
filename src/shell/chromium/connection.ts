import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';
import { every } from '../../common/clock.ts';
import { Emitter } from '../../common/signal.ts';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
type Listener = (event: never) => void;

/** After this time, the answer to a repeatable command counts as lost. */
const PATIENCE_MS = 1000;

/** Sends commands to the browser or to one of its pages, and receives the answers and events. */
export class Session {
  readonly id: string | undefined;
  readonly ended = new Emitter<string>();
  #end: string | null = null;
  readonly #write: (message: object) => number;
  readonly #pending = new Map<number, { resolve: (result: never) => void; reject: (error: Error) => void }>();
  readonly #listeners = new Map<string, Listener[]>();

  constructor(id: string | undefined, write: (message: object) => number) {
    this.id = id;
    this.#write = write;
  }

  send<M extends keyof Commands>(
    method: M,
    ...params: Commands[M]['paramsType']
  ): Promise<Commands[M]['returnType']> {
    if (this.#end !== null) return Promise.reject(new Error(this.#end));
    const id = this.#write({ method, params: params[0], sessionId: this.id });
    return new Promise((resolve, reject) => this.#pending.set(id, { resolve, reject }));
  }

  /**
   * Repeats a command until it is answered. This is for commands that the browser gives to another process:
   * if that one crashes, no answer comes. The command must do no harm if it is carried out twice.
   */
  sendAgain<M extends keyof Commands>(
    method: M,
    ...params: Commands[M]['paramsType']
  ): Promise<Commands[M]['returnType']> {
    let stop = () => {};
    const answer = new Promise<Commands[M]['returnType']>((resolve, reject) => {
      const send = () => void this.send(method, ...params).then(resolve, reject);
      stop = every(PATIENCE_MS, send);
      send();
    });
    return answer.finally(stop);
  }

  on<E extends keyof Events>(event: E, listener: (event: Events[E][0]) => void): void {
    const listeners = this.#listeners.get(event) ?? [];
    this.#listeners.set(event, [...listeners, listener]);
  }

  receive({ id, method, params, result, error }: Incoming): void {
    if (method !== undefined) {
      for (const listener of this.#listeners.get(method) ?? []) listener(params as never);
      return;
    }
    const command = this.#pending.get(id ?? 0);
    this.#pending.delete(id ?? 0);
    if (error) command?.reject(new Error(error.message));
    else command?.resolve(result as never);
  }

  /** Makes all open and all later commands fail with `reason`. */
  end(reason: string): void {
    if (this.#end !== null) return;
    this.#end = reason;
    for (const { reject } of this.#pending.values()) reject(new Error(reason));
    this.#pending.clear();
    this.ended.emit(reason);
  }
}

interface Incoming {
  readonly id?: number;
  readonly sessionId?: string;
  readonly method?: string;
  readonly params?: unknown;
  readonly result?: unknown;
  readonly error?: { readonly message: string };
}

export interface Connection {
  readonly browser: Session;
  /** Returns the session of a page that the browser has attached. */
  session(id: string): Session;
}

/** Speaks the DevTools protocol over two pipes. Each message is JSON text that ends with a zero byte. */
export function connect(output: Writable, input: Readable): Connection {
  let lastId = 0;
  const write = (message: object): number => {
    lastId += 1;
    output.write(`${JSON.stringify({ id: lastId, ...message })}\0`);
    return lastId;
  };
  const browser = new Session(undefined, write);
  const sessions = new Map<string, Session>();
  const session = (id: string): Session => {
    const known = sessions.get(id) ?? new Session(id, write);
    sessions.set(id, known);
    return known;
  };

  browser.on('Target.detachedFromTarget', ({ sessionId }) => {
    sessions.get(sessionId)?.end('The page has closed.');
    sessions.delete(sessionId);
  });
  readTexts(input, (text) => {
    const message = JSON.parse(text) as Incoming;
    if (message.sessionId === undefined) browser.receive(message);
    else sessions.get(message.sessionId)?.receive(message);
  });
  const end = () => {
    browser.end('The browser was closed or has crashed.');
    for (const page of sessions.values()) page.end('The browser was closed or has crashed.');
  };
  input.on('close', end).on('error', end);
  output.on('error', end);
  return { browser, session };
}

function readTexts(input: Readable, receive: (text: string) => void): void {
  let begun: Buffer[] = [];
  input.on('data', (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      const text = Buffer.concat([...begun, chunk.subarray(start, end)]).toString('utf8');
      begun = [];
      start = end + 1;
      receive(text);
    }
    if (start < chunk.length) begun.push(chunk.subarray(start));
  });
}
