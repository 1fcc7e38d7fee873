import type { BridgeReply, BridgeSocketEvent } from '../../common/bridge.ts';
import type { Json } from '../../common/json.ts';
import type { HiddenPage } from '../../shell/shell.ts';

// The exported functions below run inside the casino page: they see its globals and their arguments, and
// nothing of this module.

/** The page-wide function through which the casino page tells the main process of sockets' events. */
export const NOTICE_FUNCTION = '__vornStakeBridge';

declare global {
  /** How the casino's server has last been spoken to. */
  var __vornTransport:
    | {
        /** As "h2"; "" when nobody knows. */
        protocol: string;
        needsLength: boolean;
        /** Requests without an answer. */
        open: number;
        heardAt: number;
        /** Why the casino may be out of reach: what was lost, and requests that wait while no answer comes at all. */
        doubts: Set<unknown>;
        /** How often they were ended since a bet, or whatever else changes something, was last answered. */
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
  // Some TypeScript loaders wrap named functions in a helper of this name.
  return page.run(`(...args) => { const __name = (named) => named; return (${call})(...args); }`, ...args);
}

/** On what terms a request leaves. */
export type Terms = {
  /** It does more than ask, so it must never go out twice. */
  readonly changesSomething: boolean;
  readonly limitMs: number;
  /** It leaves so soon after this time, or not at all; null: whenever the page has time for it. */
  readonly haste: { readonly since: number; readonly ms: number } | null;
  /** It is held back while the casino may be out of reach. */
  readonly mayWait: boolean;
  /** Over HTTP/1.1 it gets a connection that nothing has gone along before. */
  readonly hasFreshLine: boolean;
};

/**
 * When a used connection breaks ahead of the answer, the browser itself sends a request anew, and a bet would be placed
 * twice. It can't do so with a stream. Streams need HTTP/2 and have no length: without the one, or where the casino
 * insists on the other, the body goes as a text. Nothing was sent when it would leave too late for its `haste`
 * (`late`), when the casino may be out of reach and the request `mayWait` (`in doubt`), or when it needs a fresh
 * connection (`used line`).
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
  // A clock that was set back meanwhile would make a late bet young.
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
  // The browser has room for so many at once. It would hold back the next one, and send it whenever another ends.
  if (haste && transport.open >= (isOldHttp ? 6 : 100)) return 'late';
  if (changesSomething && isOldHttp && !hasFreshLine) return 'used line';

  const limit = new AbortController();
  const lateness = new Error(`The casino has not answered within ${limitMs / 1000} s.`);
  const timer = setTimeout(() => limit.abort(lateness), limitMs);
  // After several setbacks one bet goes ahead, and the others wait for its answer.
  if (mayWait && transport.setbacks > 1) transport.doubts.add(timer);
  // A computer that was slow with the request will be slow with the answer too.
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
      // Answers are of this moment, and none of our business stays on the disk.
      cache: 'no-store',
      // Nothing of the login follows a redirect to another host.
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
    // So speaks who stands before a casino that is down.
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
    // So the browser says it, and no player understands.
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
 * Asks the casino for something harmless. An answer of its own ends the doubts whether it can be reached: at once, but
 * later and later while its pages are answered and its bets are not.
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

/** Ten busy windows bring two hundred live events a second: what follows on the heels of one is told together. */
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
    // A replaced socket has nothing more to say under this id.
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
    // Only what the casino sends comes in crowds; a socket's own state is news.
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
    // It hears of a dead line before the next bet is lost there.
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
  // A page may give no other codes; with one of them the socket would stay open.
  socket?.close(code >= 3000 && code <= 4999 ? code : 1000, reason);
  return socket !== undefined;
}
