import { readCurrencyConfig } from '../../common/money/currencies.ts';
import type { GameParams } from '../../common/session.ts';
import { Emitter } from '../../common/signal.ts';
import { HttpService } from '../casino/http-service.ts';
import type { HouseBetDetail } from '../casino/live-feeds.ts';
import { publishCasinoClients } from '../casino/publish.ts';
import { windowSettings } from '../casino/window-settings.ts';
import type { Frame } from '../games/kit/desk.ts';
import { mountSidebar } from '../panels/sidebar.ts';
import { createTurbo } from '../panels/turbo.ts';
import { publishSeedActivity, publishSeedState } from '../seeds/publish.ts';
import { readBalances } from '../wallet/balances.ts';
import { displayUnit } from '../wallet/display-unit.ts';
import { PlayerWallet } from '../wallet/player-wallet.ts';
import { GAME_VOICE } from '../wallet/voice.ts';
import { createBetFlow } from './bet-flow.ts';
import { loadGameScript } from './loader.ts';
import { resolveGameParams } from './params.ts';
import { publishGameServices, publishWallet } from './publish.ts';
import { listenToRelay } from './relay.ts';
import { followRuns } from './running.ts';
import { betSender } from './send-bet.ts';

const byId = (id: string) => document.getElementById(id)!;
const content = byId('gameContent');

const turbo = createTurbo(() => content);
const flow = createBetFlow({ isTurbo: () => turbo.isEnabled(), script: () => undefined });
const houseBets = new Emitter<HouseBetDetail>();
const unloading = new Emitter();

publishCasinoClients();
publishSeedState();
publishSeedActivity();
publishGameServices(flow, turbo);

let wallet: PlayerWallet | null = null;
addEventListener('vorn-house-bet', ({ detail }) => houseBets.emit(detail));
addEventListener('pagehide', () => unloading.emit());
followRuns(() => globalThis.__VORN_GAME_PARAMS);
listenToRelay(() => wallet);

// The main process sends them after every load of the page, and again when it opens the window anew.
vornMessages.listen('originals-game-params', (message) => {
  const sources = { query: location.search, storage: localStorage };
  void loadGame(resolveGameParams(message, sources) as GameParams);
});

async function loadGame(params: GameParams): Promise<void> {
  if (params.gameName) byId('gameTitle').textContent = document.title = params.gameName;
  byId('gameUserLabel').textContent = `User: ${params.userName || '--'}`;
  content.replaceChildren();
  globalThis.__VORN_GAME_PARAMS = params;

  wallet?.close();
  wallet = openWallet(params);
  void globalThis.VornSeedState?.bind(params).catch(() => {});

  const { casinoUrl } = await windowSettings();
  const frame: Frame = {
    params,
    flow,
    houseBets,
    unloading,
    unit: displayUnit(wallet),
    code: { prepareNativeSnapshot: () => true, isActive: () => false },
    send: betSender(params, new URL(casinoUrl).origin),
    every(periodMs, tick) {
      const timer = setInterval(tick, periodMs);
      return () => clearInterval(timer);
    },
    announceRunning: (running) =>
      dispatchEvent(new CustomEvent('vorn-game-running', { detail: { running } })),
  };
  await loadGameScript(content, params.gameId, frame);
  turbo.install(params);
  mountSidebar(content);
}

function openWallet(params: GameParams): PlayerWallet {
  const { accessToken, cookieHeader, userAgent, apiUrl } = params;
  const service = new HttpService(accessToken, cookieHeader, userAgent, apiUrl);
  const opened = new PlayerWallet({
    query: (body) => service.sendGraphQLRequestAsync(apiUrl, body),
    balances: readBalances(params.balances),
    currencyConfig: readCurrencyConfig(params.currencyConfig),
    voice: GAME_VOICE,
  });
  opened.keepFresh(params.currencyConfig ? 'later' : 'now');
  publishWallet(opened);
  return opened;
}
