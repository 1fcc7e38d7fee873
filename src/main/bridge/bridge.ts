import type { BridgeFetchRequest, BridgeGraphqlRequest, BridgeReply } from '../../common/bridge.ts';
import type { Shell } from '../../shell/shell.ts';
import { type CasinoAuthorization, isCasinoAddress } from '../auth.ts';
import type { Hub } from '../hub.ts';
import type { Settings } from '../settings.ts';
import { CasinoPage } from './casino-page.ts';
import { executeGraphQL, runCasinoRequest } from './requests.ts';
import { CasinoSockets } from './sockets.ts';

/** Sees each casino request of a window and its reply: the live statistics. */
export interface RequestObserver<T> {
  /** A ticket when the request is a bet to be counted. */
  capture(request: BridgeFetchRequest | BridgeGraphqlRequest): T | null;
  observe(ticket: T, body: string, reply: BridgeReply): void;
}

export interface CasinoBridge {
  /** For the main process itself: no statistics see it. */
  executeGraphQL(request: BridgeGraphqlRequest): Promise<BridgeReply>;
  /** Ends the casino page with its requests and sockets; the next request opens a new one. */
  reset(): void;
}

export interface BridgeOptions<T> {
  readonly shell: Pick<Shell, 'openHiddenPage'>;
  readonly hub: Pick<Hub, 'answer'>;
  readonly settings: Pick<Settings, 'casinoUrl' | 'mirrors'>;
  readonly authorization: CasinoAuthorization;
  readonly stats: RequestObserver<T>;
}

/** The road of every casino request and socket: from a window, through the hidden casino page, and back. */
export function installStakeBrowserBridge<T>(options: BridgeOptions<T>): CasinoBridge {
  const { shell, hub, settings, authorization, stats } = options;
  const { casinoUrl, mirrors } = settings;
  const mainOrigin = new URL(casinoUrl).origin;
  const casino = new CasinoPage(
    shell,
    (origin) => origin === mainOrigin || isCasinoAddress(origin, authorization.context, mirrors),
  );
  const sockets = new CasinoSockets(casino, () => authorization.cookiesStored);

  hub.answer('stake-request', (request) =>
    withLiveStats(stats, request, (it) => runCasinoRequest(casino, it)),
  );
  hub.answer('stake-graphql-request', (request) =>
    withLiveStats(stats, request, (it) => executeGraphQL(casino, it)),
  );
  hub.answer('stake-ws-open', (request, from) => sockets.open(request, from));
  hub.answer('stake-ws-send', (request, from) => sockets.send(request, from));
  hub.answer('stake-ws-close', (request, from) => sockets.close(request, from));

  // The page is ready before the first window asks. If it fails now, the first request tries again and tells.
  casino.show(casinoUrl).catch(() => {});
  return { executeGraphQL: (request) => executeGraphQL(casino, request), reset: () => casino.reset() };
}

async function withLiveStats<T, R extends BridgeFetchRequest | BridgeGraphqlRequest>(
  stats: RequestObserver<T>,
  request: R,
  run: (request: R) => Promise<BridgeReply>,
): Promise<BridgeReply> {
  const ticket = attempt(() => stats.capture(request));
  const reply = await run(request);
  if (ticket) attempt(() => stats.observe(ticket, reply.body, reply));
  return reply;
}

/** The statistics are a bystander: their failure changes nothing for a bet. */
function attempt<T>(act: () => T): T | undefined {
  try {
    return act();
  } catch (error) {
    console.error('[VORN STATS]', error);
    return undefined;
  }
}
