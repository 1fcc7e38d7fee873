import type { BridgeSocketEvent } from '../../common/bridge.ts';
import { isRecord } from '../../common/json.ts';
import type { RequestPayload } from '../../common/messages.ts';
import type { HiddenPage, ShellWindow } from '../../shell/shell.ts';
import type { CasinoAuthorization } from '../auth.ts';
import { push } from '../hub.ts';
import type { CasinoPage } from './casino-page.ts';
import type { CasinoPages } from './casino-pages.ts';
import { closeSocketInPage, openSocketInPage, runInPage, sendInPage } from './in-page.ts';

type OpenRequest = RequestPayload<'stake-ws-open'>;

/** A window gets the first live event at once, and later ones in bundles at this interval. */
const BUNDLE_MS = 50;

interface LiveSocket {
  readonly owner: ShellWindow;
  readonly page: CasinoPage;
}

/** Opens the casino's live sockets in its pages, and connects them to the windows that asked for them. */
export class CasinoSockets {
  readonly #pages: CasinoPages;
  readonly #authorization: CasinoAuthorization;
  /** Sockets whose page is still loading. */
  readonly #opening = new Map<string, { readonly owner: ShellWindow }>();
  readonly #sockets = new Map<string, LiveSocket>();
  /** The windows that already have a listener for their end. */
  readonly #owners = new WeakSet<ShellWindow>();

  constructor(pages: CasinoPages, authorization: CasinoAuthorization) {
    this.#pages = pages;
    this.#authorization = authorization;
    pages.gone.listen(({ page, value }) => this.dropCasinoSockets(page, value));
    pages.notices.listen(({ page, value }) => this.#relay(page, value));
  }

  async open(request: OpenRequest, owner: ShellWindow): Promise<boolean> {
    const { clientId, serverUri, protocol } = request;
    if (!clientId || !serverUri) throw new Error('Missing Stake WebSocket connection data');
    if (!this.#owners.has(owner)) this.#welcome(owner);
    const found = await this.#pageFor(request, owner);
    if (!found) return false;
    const { page, shown } = found;
    this.#sockets.set(clientId, { owner, page });
    try {
      return await runInPage(
        shown,
        openSocketInPage,
        clientId,
        serverUri,
        protocol || 'graphql-transport-ws',
        BUNDLE_MS,
      );
    } catch (error) {
      // If the page has gone, its owner already knows that the socket has closed.
      if (!this.#sockets.delete(clientId)) return false;
      throw error;
    }
  }

  async send({ clientId, data }: RequestPayload<'stake-ws-send'>, owner: ShellWindow): Promise<boolean> {
    const page = this.#pageOf(clientId, owner);
    return page ? runInPage(page, sendInPage, clientId, String(data ?? '')) : false;
  }

  async close(request: RequestPayload<'stake-ws-close'>, owner: ShellWindow): Promise<boolean> {
    const { clientId, code, reason } = request;
    if (this.#opening.get(clientId)?.owner === owner) return this.#opening.delete(clientId);
    const page = this.#pageOf(clientId, owner);
    if (!page) return false;
    return runInPage(page, closeSocketInPage, clientId, Number(code) || 0, String(reason ?? ''));
  }

  /** Tells each owner that its sockets have closed with their page. */
  dropCasinoSockets(gone: CasinoPage, reason: string): void {
    const lost = [...this.#sockets].filter(([, { page }]) => page === gone);
    for (const [clientId, { owner }] of lost) {
      this.#sockets.delete(clientId);
      tell(owner, [{ clientId, type: 'close', code: 1006, reason, wasClean: false }]);
    }
  }

  /** Undefined if the socket belongs to another window or has closed. */
  #pageOf(clientId: string, owner: ShellWindow): HiddenPage | undefined {
    const socket = this.#sockets.get(clientId);
    return socket?.owner === owner ? socket.page.current : undefined;
  }

  /** Undefined if the window has closed the socket, or itself, before the casino's page was ready. */
  async #pageFor(
    request: OpenRequest,
    owner: ShellWindow,
  ): Promise<{ page: CasinoPage; shown: HiddenPage } | undefined> {
    const { clientId, serverUri, pageUrl } = request;
    const attempt = { owner };
    this.#opening.set(clientId, attempt);
    const isWanted = () => this.#opening.get(clientId) === attempt;
    try {
      // The browser may have lost cookies when an earlier socket broke.
      await this.#authorization.restoreCookies();
      const page = await this.#pages.at(pageUrl || serverUri.replace(/^wss:/i, 'https:'));
      const shown = await page.show();
      return isWanted() ? { page, shown } : undefined;
    } finally {
      if (isWanted()) this.#opening.delete(clientId);
    }
  }

  #relay(page: CasinoPage, notice: unknown): void {
    const events = Array.isArray(notice) ? notice.filter(isSocketEvent) : [];
    const { clientId = '' } = events[0] ?? {};
    const socket = this.#sockets.get(clientId);
    if (socket?.page !== page) return;
    if (events.at(-1)?.type === 'close') this.#sockets.delete(clientId);
    tell(socket.owner, events);
  }

  #welcome(owner: ShellWindow): void {
    this.#owners.add(owner);
    const closeAll = () => {
      for (const clientId of [...this.#opening.keys(), ...this.#sockets.keys()]) {
        this.close({ clientId, reason: 'Window closed' }, owner).catch(() => {});
      }
    };
    owner.closed.listen(closeAll);
    // After a reload, the page no longer knows its old sockets.
    owner.navigated.listen(closeAll);
  }
}

function tell(owner: ShellWindow, events: readonly BridgeSocketEvent[]): void {
  push(owner, 'stake-ws-event', ...events);
}

function isSocketEvent(notice: unknown): notice is BridgeSocketEvent {
  return isRecord(notice) && typeof notice.clientId === 'string' && typeof notice.type === 'string';
}
