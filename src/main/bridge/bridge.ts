import type { BridgeFetchRequest, BridgeGraphqlRequest, BridgeReply } from '../../common/bridge.ts';
import type { Shell } from '../../shell/shell.ts';
import { type CasinoAuthorization, isCasinoAddress } from '../auth.ts';
import type { Hub } from '../hub.ts';
import type { Settings } from '../settings.ts';
import { CasinoPage } from './casino-page.ts';
import { executeGraphQL, runCasinoRequest } from './requests.ts';
import { CasinoSockets } from './sockets.ts';

/** The way to the casino, through its own hidden page. Nobody watches here: see `window-requests.ts`. */
export interface CasinoBridge {
  runCasinoRequest(request: BridgeFetchRequest): Promise<BridgeReply>;
  executeGraphQL(request: BridgeGraphqlRequest): Promise<BridgeReply>;
  /** Ends the casino page with its requests and sockets; the next request opens a new one. */
  reset(): void;
}

export interface BridgeOptions {
  readonly shell: Pick<Shell, 'openHiddenPage'>;
  readonly hub: Pick<Hub, 'answer'>;
  readonly settings: Pick<Settings, 'casinoUrl' | 'mirrors'>;
  readonly authorization: CasinoAuthorization;
}

export function installStakeBrowserBridge(options: BridgeOptions): CasinoBridge {
  const { shell, hub, settings, authorization } = options;
  const { casinoUrl, mirrors } = settings;
  const mainOrigin = new URL(casinoUrl).origin;
  const casino = new CasinoPage(
    shell,
    (origin) => origin === mainOrigin || isCasinoAddress(origin, authorization.context, mirrors),
  );
  const sockets = new CasinoSockets(casino, () => authorization.cookiesStored);

  hub.answer('stake-ws-open', (request, from) => sockets.open(request, from));
  hub.answer('stake-ws-send', (request, from) => sockets.send(request, from));
  hub.answer('stake-ws-close', (request, from) => sockets.close(request, from));

  // The page is ready before the first window asks. If it fails now, the first request tries again and tells.
  casino.show(casinoUrl).catch(() => {});
  return {
    runCasinoRequest: (request) => runCasinoRequest(casino, request),
    executeGraphQL: (request) => executeGraphQL(casino, request),
    reset: () => casino.reset(),
  };
}
