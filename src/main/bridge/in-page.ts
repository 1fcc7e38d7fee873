import type { BridgeReply, BridgeSocketEvent } from '../../common/bridge.ts';
import type { Json } from '../../common/json.ts';
import type { HiddenPage } from '../../shell/shell.ts';

// The exported functions below run inside the casino page: they see its globals and their arguments, and
// nothing of this module.

/** The page-wide function through which the casino page tells the main process of a socket's events. */
export const NOTICE_FUNCTION = '__vornStakeBridge';

interface CasinoPageScope {
  __vornStakeSockets?: Record<string, WebSocket>;
  __vornStakeBridge(event: BridgeSocketEvent): void;
}

export function runInPage<A extends readonly Json[], R>(
  page: HiddenPage,
  call: (...args: A) => R,
  ...args: A
): Promise<Awaited<R>> {
  // Some TypeScript loaders wrap named functions in a helper of this name.
  return page.run(`(...args) => { const __name = (named) => named; return (${call})(...args); }`, ...args);
}

/** Gives null, and sends nothing, when the page has moved to another origin in the meantime. */
export async function requestInPage(
  target: string,
  options: {
    readonly method: string;
    readonly headers: Readonly<Record<string, string>>;
    readonly body?: string;
  },
  limitMs: number,
): Promise<BridgeReply | null> {
  if (new URL(target).origin !== location.origin) return null;
  const limit = new AbortController();
  const timer =
    limitMs > 0 &&
    setTimeout(() => limit.abort(new Error(`The casino has not answered within ${limitMs} ms.`)), limitMs);
  try {
    const response = await fetch(target, { ...options, credentials: 'include', signal: limit.signal });
    return {
      ok: response.ok,
      status: response.status,
      statusText: response.statusText,
      url: response.url,
      headers: Object.fromEntries(response.headers),
      body: await response.text(),
    };
  } finally {
    if (timer) clearTimeout(timer);
  }
}

export function openSocketInPage(clientId: string, serverUri: string, protocol: string): true {
  const scope = globalThis as unknown as CasinoPageScope;
  scope.__vornStakeSockets ??= {};
  const sockets = scope.__vornStakeSockets;
  const replaced = sockets[clientId];
  const socket = new WebSocket(serverUri, protocol);
  socket.binaryType = 'arraybuffer';
  sockets[clientId] = socket;
  replaced?.close(1000, 'Replaced');

  // A replaced socket has nothing more to say under this id.
  const emit = (event: BridgeSocketEvent) => {
    if (sockets[clientId] === socket) scope.__vornStakeBridge(event);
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
    emit({ clientId, type: 'close', code, reason, wasClean });
    if (sockets[clientId] === socket) delete sockets[clientId];
  };
  return true;
}

export function sendInPage(clientId: string, data: string): boolean {
  const socket = (globalThis as unknown as CasinoPageScope).__vornStakeSockets?.[clientId];
  socket?.send(data);
  return socket !== undefined;
}

export function closeSocketInPage(clientId: string, code: number, reason: string): boolean {
  const socket = (globalThis as unknown as CasinoPageScope).__vornStakeSockets?.[clientId];
  // A page may give no other codes; with one of them the socket would stay open.
  socket?.close(code >= 3000 && code <= 4999 ? code : 1000, reason);
  return socket !== undefined;
}
