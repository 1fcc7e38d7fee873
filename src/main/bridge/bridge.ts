import type { BridgeFetchRequest, BridgeGraphqlRequest, BridgeReply } from '../../common/bridge.ts';
import type { Hub } from '../hub.ts';
import { CasinoPages, type CasinoPagesOptions } from './casino-pages.ts';
import { CasinoRequests } from './requests.ts';
import { CasinoSockets } from './sockets.ts';

/** The way to the casino, through its own hidden pages. Nobody watches here: see `window-requests.ts`. */
export interface CasinoBridge {
  runCasinoRequest(request: BridgeFetchRequest): Promise<BridgeReply>;
  executeGraphQL(request: BridgeGraphqlRequest): Promise<BridgeReply>;
  /** Ends the casino pages with their requests and sockets; the next request opens a new one. */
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

  // The page is ready before the first window asks. If it fails now, the first request tries again and tells.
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
