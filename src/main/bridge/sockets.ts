import type { BridgeSocketEvent } from '../../common/bridge.ts';
import { isRecord } from '../../common/json.ts';
import type { RequestPayload } from '../../common/messages.ts';
import type { HiddenPage, ShellWindow } from '../../shell/shell.ts';
import { push } from '../hub.ts';
import type { CasinoPage } from './casino-page.ts';
import { closeSocketInPage, openSocketInPage, runInPage, sendInPage } from './in-page.ts';

type OpenRequest = RequestPayload<'stake-ws-open'>;

/** The casino's live sockets: they live in the casino page and speak to the windows that opened them. */
export class CasinoSockets {
  readonly #casino: CasinoPage;
  readonly #cookiesStored: () => Promise<unknown>;
  /** Sockets whose page is not ready yet. */
  readonly #opening = new Map<string, { readonly owner: ShellWindow }>();
  readonly #owners = new Map<string, ShellWindow>();
  readonly #watched = new WeakSet<ShellWindow>();

  constructor(casino: CasinoPage, cookiesStored: () => Promise<unknown>) {
    this.#casino = casino;
    this.#cookiesStored = cookiesStored;
    casino.gone.listen((reason) => this.dropCasinoSockets(reason));
    casino.notices.listen((notice) => this.#relay(notice));
  }

  async open(request: OpenRequest, owner: ShellWindow): Promise<boolean> {
    const { clientId, serverUri, protocol } = request;
    if (!clientId || !serverUri) throw new Error('Missing Stake WebSocket connection data');
    this.#closeTogetherWith(owner);
    const page = await this.#pageFor(request, owner);
    if (!page) return false;
    this.#owners.set(clientId, owner);
    try {
      return await runInPage(page, openSocketInPage, clientId, serverUri, protocol || 'graphql-transport-ws');
    } catch (error) {
      // When the page has gone, its owner has heard of the end already.
      if (!this.#owners.delete(clientId)) return false;
      throw error;
    }
  }

  async send({ clientId, data }: RequestPayload<'stake-ws-send'>, owner: ShellWindow): Promise<boolean> {
    const page = this.#casino.current;
    if (!page || this.#owners.get(clientId) !== owner) return false;
    return runInPage(page, sendInPage, clientId, String(data ?? ''));
  }

  async close(request: RequestPayload<'stake-ws-close'>, owner: ShellWindow): Promise<boolean> {
    const { clientId, code, reason } = request;
    if (this.#opening.get(clientId)?.owner === owner) return this.#opening.delete(clientId);
    const page = this.#casino.current;
    if (!page || this.#owners.get(clientId) !== owner) return false;
    return runInPage(page, closeSocketInPage, clientId, Number(code) || 0, String(reason ?? ''));
  }

  /** The page has taken its sockets with it: tells each owner so, once. */
  dropCasinoSockets(reason: string): void {
    const owners = [...this.#owners];
    this.#owners.clear();
    for (const [clientId, owner] of owners) {
      push(owner, 'stake-ws-event', { clientId, type: 'close', code: 1006, reason, wasClean: false });
    }
  }

  /** None when the socket was closed, or its owner's page, before the casino's page was ready. */
  async #pageFor(request: OpenRequest, owner: ShellWindow): Promise<HiddenPage | undefined> {
    const { clientId, serverUri, pageUrl } = request;
    const attempt = { owner };
    this.#opening.set(clientId, attempt);
    const isWanted = () => this.#opening.get(clientId) === attempt;
    try {
      await this.#cookiesStored();
      const page = await this.#casino.show(pageUrl || serverUri.replace(/^wss:/i, 'https:'));
      return isWanted() ? page : undefined;
    } finally {
      if (isWanted()) this.#opening.delete(clientId);
    }
  }

  #relay(notice: unknown): void {
    if (!isSocketEvent(notice)) return;
    const owner = this.#owners.get(notice.clientId);
    if (!owner) return;
    if (notice.type === 'close') this.#owners.delete(notice.clientId);
    push(owner, 'stake-ws-event', notice);
  }

  #closeTogetherWith(owner: ShellWindow): void {
    if (this.#watched.has(owner)) return;
    this.#watched.add(owner);
    const closeAll = () => {
      for (const clientId of [...this.#opening.keys(), ...this.#owners.keys()]) {
        this.close({ clientId, reason: 'Window closed' }, owner).catch(() => {});
      }
    };
    owner.closed.listen(closeAll);
    // A page that is loaded anew knows nothing of the sockets of its predecessor.
    owner.navigated.listen(closeAll);
  }
}

function isSocketEvent(notice: unknown): notice is BridgeSocketEvent {
  return isRecord(notice) && typeof notice.clientId === 'string' && typeof notice.type === 'string';
}
