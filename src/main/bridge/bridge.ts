import type { BridgeFetchRequest, BridgeGraphqlRequest, BridgeReply } from '../../common/bridge.ts';
import type { Hub } from '../hub.ts';
import { CasinoPages, type CasinoPagesOptions } from './casino-pages.ts';
import { CasinoRequests } from './requests.ts';
import { CasinoSockets } from './sockets.ts';

/** Sends requests to the casino through its hidden pages. Windows must use `window-requests.ts` instead. */
export interface CasinoBridge {
  runCasinoRequest(request: BridgeFetchRequest): Promise<BridgeReply>;
  executeGraphQL(request: BridgeGraphqlRequest): Promise<BridgeReply>;
  /** Closes the casino pages with their requests and sockets. The next request opens a new page. */
  reset(): void;
}

export interface BridgeOptions extends CasinoPagesOptions {
  readonly hub: Pick<Hub, 'answer'>;
}

export function installStakeBrowserBridge(options: BridgeOptions): CasinoBridge {
  const { hub, settings, authorization } = options;
  const pages = new CasinoPages(options);
  const requests = new CasinoRequests(pages, authorization);
  const sockets = new CasinoSockets(pages, authorization);

  hub.answer('stake-ws-open', (request, from) => sockets.open(request, from));
  hub.answer('stake-ws-send', (request, from) => sockets.send(request, from));
  hub.answer('stake-ws-close', (request, from) => sockets.close(request, from));

  // Loads the page before the first window needs it. After a failure, the first request tries again.
  pages
    .at(settings.casinoUrl)
    .then((page) => page.show())
    .catch(() => {});
  return {
    runCasinoRequest: (request) => requests.runCasinoRequest(request),
    executeGraphQL: (request) => requests.executeGraphQL(request),
    reset: () => pages.reset(),
  };
}
