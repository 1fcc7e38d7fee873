import type { BridgeSocketEvent } from '../../common/bridge.ts';
import { messageOf } from '../../common/errors.ts';
import { GRAPHQL_WS_PROTOCOL, type SocketClose, type SocketLike } from '../../common/graphql-ws.ts';

export const liveAddress = (page: string) => `${new URL(page).origin.replace('http', 'ws')}/_api/websockets`;

export function openLiveSocket(page: string): StakeBrowserWebSocket {
  return new StakeBrowserWebSocket(liveAddress(page), GRAPHQL_WS_PROTOCOL, page);
}

/**
 * A socket that behaves like the browser's own but lives in the casino's page, with the casino's cookies and
 * origin. It never reconnects: each connection needs a new object.
 */
export class StakeBrowserWebSocket implements SocketLike {
  static readonly CONNECTING = 0;
  static readonly OPEN = 1;
  static readonly CLOSING = 2;
  static readonly CLOSED = 3;

  readonly clientId = `stake-ws-${Date.now()}-${Math.random().toString(36).slice(2)}`;
  readyState: number = StakeBrowserWebSocket.CONNECTING;
  onopen: ((event: { readonly type: string }) => void) | null = null;
  onmessage: ((event: { readonly data: string }) => void) | null = null;
  onerror: ((event: { readonly message: string }) => void) | null = null;
  onclose: ((event: SocketClose) => void) | null = null;
  readonly #stopListening: () => void;

  constructor(serverUri: string, protocol = '', pageUrl = '') {
    const { clientId } = this;
    this.#stopListening = vornMessages.listen('stake-ws-event', (event) => {
      if (event.clientId === clientId) this.#receive(event);
    });
    vornMessages.request('stake-ws-open', { clientId, pageUrl, serverUri, protocol }).catch((error) => {
      if (this.readyState === StakeBrowserWebSocket.CLOSED) return;
      const message = messageOf(error);
      this.#end();
      this.onerror?.({ message });
      this.onclose?.({ code: 1006, reason: message, wasClean: false });
    });
  }

  /** Drops the data if the socket isn't open. */
  send(data: string): void {
    if (this.readyState !== StakeBrowserWebSocket.OPEN) return;
    vornMessages.request('stake-ws-send', { clientId: this.clientId, data }).catch(() => {});
  }

  /** The owner gets no further events, not even the close. */
  close(code = 1000, reason = ''): void {
    if (this.readyState === StakeBrowserWebSocket.CLOSED) return;
    this.#end();
    vornMessages.request('stake-ws-close', { clientId: this.clientId, code, reason }).catch(() => {});
  }

  #receive(event: BridgeSocketEvent): void {
    if (this.readyState === StakeBrowserWebSocket.CLOSED) return;
    if (event.type === 'open') {
      this.readyState = StakeBrowserWebSocket.OPEN;
      this.onopen?.({ type: 'open' });
    } else if (event.type === 'message') {
      this.onmessage?.({ data: event.data });
    } else if (event.type === 'error') {
      this.onerror?.({ message: event.message || 'WebSocket error' });
    } else if (event.type === 'close') {
      const { code = 1006, reason = '', wasClean = false } = event;
      this.#end();
      this.onclose?.({ code, reason, wasClean });
    }
  }

  #end(): void {
    this.readyState = StakeBrowserWebSocket.CLOSED;
    this.#stopListening();
  }
}
