import type { BridgeReply, BridgeSocketEvent } from '../../common/bridge.ts';
import type { Json } from '../../common/json.ts';
import type { HiddenPage } from '../../shell/shell.ts';

// The exported functions below run inside the casino page. They can only use its globals and their arguments,
// nothing else from this module.

/** The casino page calls this global function to report the events of its sockets. */
export const NOTICE_FUNCTION = '__vornStakeBridge';

declare global {
  /** What the page knows about its connection to the casino. */
  var __vornTransport:
    | {
        /** For example "h2". Empty: not known. */
        protocol: string;
        needsLength: boolean;
        /** The number of requests without an answer. */
        open: number;
        heardAt: number;
        /** Why the casino may be out of reach: lost answers and sockets, and requests that wait too long. */
        doubts: Set<unknown>;
        /** How often the doubts have ended since the casino last answered a bet or another change. */
        setbacks: number;
      }
    | undefined;
  var __vornStakeSockets: Record<string, WebSocket> | undefined;
  var __vornStakeBridge: (events: readonly BridgeSocketEvent[]) => void;
}

export function runInPage<A extends readonly Json[], R>(
  page: HiddenPage,
  call: (...args: A) => R,
  ...args: A
): Promise<Awaited<R>> {
  // Some TypeScript loaders wrap named functions in a helper with this name.
  return page.run(`(...args) => { const __name = (named) => named; return (${call})(...args); }`, ...args);
}

export type Terms = {
  /** The request is more than a question, so it must never be sent twice. */
  readonly changesSomething: boolean;
  readonly limitMs: number;
  /** The request must leave within `ms` after `since`, or not at all. Null: it may leave at any time. */
  readonly haste: { readonly since: number; readonly ms: number } | null;
  /** The request is not sent while there are doubts that the casino can be reached. */
  readonly mayWait: boolean;
  /** Over HTTP/1.1, each request gets a new connection. */
  readonly hasFreshLine: boolean;
};

/**
 * Sends a request from the casino page. If a used connection breaks before the answer, the browser repeats
 * the request by itself, and a bet would be placed twice. The browser can't repeat a stream, so bets are sent
 * as streams. Streams need HTTP/2 and have no length. Over HTTP/1.1, a bet needs a new connection instead. If
 * the casino insists on a length, the body is sent as text. A word as the result says why nothing was sent.
 * `late`: the request can't leave in time. `in doubt`: the casino may be out of reach, and the request
 * `mayWait`. `used line`: the request needs a new connection.
 */
export async function requestInPage(
  target: string,
  options: {
    readonly method: string;
    readonly headers: Readonly<Record<string, string>>;
    readonly body?: string;
  },
  { changesSomething, limitMs, haste, mayWait, hasFreshLine }: Terms,
): Promise<BridgeReply | 'late' | 'in doubt' | 'used line'> {
  // If the clock was set back, a late bet would look new.
  const heldMs = haste ? Math.abs(Date.now() - haste.since) : 0;
  if (haste && heldMs > haste.ms) return 'late';
  if (!globalThis.__vornTransport) {
    const transport = {
      protocol: '',
      needsLength: false,
      open: 0,
      heardAt: 0,
      doubts: new Set(),
      setbacks: 0,
    };
    addEventListener('offline', () => transport.doubts.add('offline'));
    const learn = (entries: PerformanceEntryList) => {
      for (const { name, nextHopProtocol } of entries as PerformanceResourceTiming[]) {
        if (nextHopProtocol && new URL(name).origin === location.origin) transport.protocol = nextHopProtocol;
      }
    };
    learn(performance.getEntriesByType('navigation'));
    new PerformanceObserver((list) => learn(list.getEntries())).observe({ type: 'resource' });
    globalThis.__vornTransport = transport;
  }
  const transport = globalThis.__vornTransport;
  if (mayWait && transport.doubts.size > 0) return 'in doubt';
  const isOldHttp = transport.protocol.startsWith('http/1');
  // The browser sends only this many requests at once. It would keep the next one and send it much later.
  if (haste && transport.open >= (isOldHttp ? 6 : 100)) return 'late';
  if (changesSomething && isOldHttp && !hasFreshLine) return 'used line';

  const limit = new AbortController();
  const lateness = new Error(`The casino has not answered within ${limitMs / 1000} s.`);
  const timer = setTimeout(() => limit.abort(lateness), limitMs);
  // After several failures only one bet is sent, and the others wait for its answer.
  if (mayWait && transport.setbacks > 1) transport.doubts.add(timer);
  // A computer that was slow with the request will also be slow with the answer.
  const patienceMs = 1000 + 10 * heldMs;
  const patience = setTimeout(() => {
    if (performance.now() - transport.heardAt >= patienceMs) transport.doubts.add(timer);
  }, patienceMs);
  const send = (body: string | ReadableStream | null | undefined) => {
    const init: RequestInit & { duplex: 'half' } = {
      ...options,
      ...(body ? { body } : {}),
      duplex: 'half',
      credentials: 'include',
      // Answers must be current, and nothing about the player may stay on the disk.
      cache: 'no-store',
      // The login must not follow a redirect to another host.
      mode: 'same-origin',
      referrer: '/',
      signal: limit.signal,
    };
    return fetch(target, init);
  };
  const isStream = changesSomething && !transport.needsLength && !isOldHttp;
  transport.open += 1;
  try {
    let response = await send(isStream && options.body ? new Response(options.body).body : options.body);
    if (isStream && response.status === 411) {
      transport.needsLength = true;
      response = await send(options.body);
    }
    transport.heardAt = performance.now();
    // A proxy answers like this when the casino behind it is down.
    if (response.status >= 500) transport.doubts.add('lost answer');
    else if (changesSomething) transport.setbacks = 0;
    const body = response.text();
    return {
      ok: response.ok,
      status: response.status,
      statusText: response.statusText,
      url: response.url,
      headers: Object.fromEntries(response.headers),
      body: await body,
      ...(haste && { heldMs }),
    };
  } catch (error) {
    transport.doubts.add('lost answer');
    // These are the browser's own words, which no player understands.
    const isLine = error instanceof TypeError && /^(failed to fetch|network error)$/i.test(error.message);
    throw isLine ? new Error('The connection to the casino broke.') : error;
  } finally {
    transport.open -= 1;
    clearTimeout(timer);
    clearTimeout(patience);
    transport.doubts.delete(timer);
  }
}

/**
 * Asks the casino for its start page. If the casino answers, ends the doubts and returns true. This takes
 * longer each time, until the casino answers a bet too.
 */
export async function reachInPage(limitMs: number): Promise<boolean> {
  try {
    const signal = AbortSignal.timeout(limitMs);
    const init = { method: 'HEAD', cache: 'no-store', redirect: 'manual', signal } as const;
    if ((await fetch(location.origin, init)).status >= 500) return false;
  } catch {
    return false;
  }
  const transport = globalThis.__vornTransport;
  if (!transport) return true;
  const restMs = transport.setbacks && Math.min(125 * 2 ** transport.setbacks, 60_000);
  transport.setbacks += 1;
  await new Promise((resolve) => setTimeout(resolve, restMs));
  transport.doubts.clear();
  return true;
}

/** Opens a socket in the casino page. It reports its events in bundles, as there may be hundreds a second. */
export function openSocketInPage(
  clientId: string,
  serverUri: string,
  protocol: string,
  bundleMs: number,
): true {
  globalThis.__vornStakeSockets ??= {};
  const sockets = globalThis.__vornStakeSockets;
  const replaced = sockets[clientId];
  const socket = new WebSocket(serverUri, protocol);
  socket.binaryType = 'arraybuffer';
  sockets[clientId] = socket;
  replaced?.close(1000, 'Replaced');

  let held: BridgeSocketEvent[] = [];
  let isResting = true;
  const flush = () => {
    // If the socket was replaced, this id belongs to the new one.
    if (held.length && sockets[clientId] === socket) globalThis.__vornStakeBridge(held);
    held = [];
  };
  const beat = () => {
    isResting = !held.length;
    flush();
    if (!isResting) setTimeout(beat, bundleMs);
  };
  const emit = (event: BridgeSocketEvent) => {
    held.push(event);
    // Only messages come in large numbers. All other events are reported at once.
    if (event.type !== 'message') flush();
    else if (isResting) beat();
  };
  socket.onopen = () => emit({ clientId, type: 'open' });
  socket.onmessage = ({ data }) =>
    emit({
      clientId,
      type: 'message',
      data: typeof data === 'string' ? data : new TextDecoder().decode(data),
    });
  socket.onerror = () => emit({ clientId, type: 'error', message: 'WebSocket error' });
  socket.onclose = ({ code, reason, wasClean }) => {
    // If the connection is lost, the socket notices it before the next bet is lost too.
    if (!wasClean) globalThis.__vornTransport?.doubts.add('lost socket');
    emit({ clientId, type: 'close', code, reason, wasClean });
    if (sockets[clientId] === socket) delete sockets[clientId];
  };
  return true;
}

export function sendInPage(clientId: string, data: string): boolean {
  const socket = globalThis.__vornStakeSockets?.[clientId];
  socket?.send(data);
  return socket !== undefined;
}

export function closeSocketInPage(clientId: string, code: number, reason: string): boolean {
  const socket = globalThis.__vornStakeSockets?.[clientId];
  // The browser allows a page no other codes. With one of them, the socket would stay open.
  socket?.close(code >= 3000 && code <= 4999 ? code : 1000, reason);
  return socket !== undefined;
}
