import { type GameParams, playerOf } from '../../common/session.ts';
import { Emitter } from '../../common/signal.ts';
import { publishCasinoClients } from '../casino/publish.ts';
import { windowSettings } from '../casino/window-settings.ts';
import type { ScriptHost } from '../code/host.ts';
import { byId } from '../dom.ts';
import type { GameDriver } from '../games/kit/driver.ts';
import { NO_SCRIPT } from '../games/kit/no-script.ts';
import { publishPageBridge } from '../page-bridge.ts';
import { mountSidebar } from '../panels/sidebar.ts';
import { createTurbo } from '../panels/turbo.ts';
import { publishSeedActivity, publishSeedState } from '../seeds/publish.ts';
import { guardStart } from '../start-button.ts';
import { mount as mountLiveStats, unmount as unmountLiveStats } from '../statistics/client.ts';
import { publishLiveStats } from '../statistics/publish.ts';
import { reportRounds } from '../statistics/rounds.ts';
import { createBalancePicker, GAME_PICKER } from '../wallet/balance-picker.ts';
import type { PlayerWallet } from '../wallet/player-wallet.ts';
import { createBetFlow } from './bet-flow.ts';
import { startChallenge } from './challenge.ts';
import { announceRunning, gameFrame, hearHouseBets } from './game-frame.ts';
import { loadGameScript } from './loader.ts';
import { resolveGameParams } from './params.ts';
import { publishGameServices, publishWallet } from './publish.ts';
import { followCasinoFeeds } from './relay.ts';
import { followRuns } from './running.ts';
import { openScripts } from './scripts.ts';
import { mountSports } from './sports.ts';
import { openWallet } from './wallet.ts';

const content = byId('gameContent');
const header = document.querySelector<HTMLElement>('.game-shell-header')!;

const turbo = createTurbo(() => content);
const flow = createBetFlow({
  rules: () => driver?.advanced,
  isTurbo: () => turbo.isEnabled(),
  script: () => scripts?.code,
});
let driver: GameDriver | null = null;
let scripts: ScriptHost | null = null;
const houseBets = hearHouseBets();
const unloading = new Emitter();

guardStart(document);
publishPageBridge();
publishCasinoClients();
publishSeedState();
publishSeedActivity();
publishLiveStats();
publishGameServices(flow, turbo);
reportRounds();

addEventListener('pagehide', () => unloading.emit());

// The main process sends the parameters after each load. If they come again, the window is rebuilt.
let leave = () => {};
vornMessages.listen('originals-game-params', (message) => {
  const sources = { query: location.search, storage: localStorage };
  leave();
  leave = loadGame(resolveGameParams(message, sources) as GameParams);
});

/** Builds the window for a game. Returns the function that closes it again. */
function loadGame(params: GameParams): () => void {
  globalThis.__VORN_GAME_PARAMS = params;
  if (params.gameName) byId('gameTitle').textContent = document.title = params.gameName;
  byId('gameUserLabel').textContent = `User: ${params.userName || '--'}`;
  content.replaceChildren();

  const wallet = openWallet(params);
  publishWallet(wallet);
  const picker = createBalancePicker(wallet, GAME_PICKER);
  byId('gameBalance').replaceChildren(picker.element);
  mountLiveStats({ anchor: header, player: playerOf(params), wallet });
  const stopRuns = followRuns(params.gameId, picker.setLocked);
  const stopFeeds = followCasinoFeeds(params, {
    onHouseBet: (detail) => dispatchEvent(new CustomEvent('vorn-house-bet', { detail })),
    onBalance: (update) => wallet.applyBalanceUpdate(update),
    onGap: () => void wallet.refresh(),
  });
  const bindSeeds = () => {
    // Sports bets use no seed. The seed state shows its failures itself.
    if (params.gameId !== 'sports') void globalThis.VornSeedState?.bind(params).catch(() => {});
  };
  bindSeeds();
  const stopRenewing = vornMessages.listen('originals-new-token', (accessToken) => {
    Object.assign(params, { accessToken });
    bindSeeds();
    void wallet.refresh();
  });
  if (params.gameId === 'sports') void mountSports(content, { params, wallet, unloading, announceRunning });
  else void mountGame(params, wallet);

  return () => {
    unloading.emit();
    stopRuns();
    stopFeeds();
    stopRenewing();
    unmountLiveStats();
    picker.close();
    wallet.close();
  };
}

async function mountGame(params: GameParams, wallet: PlayerWallet): Promise<void> {
  const { casinoUrl } = await windowSettings();
  scripts = await openScripts({ params, wallet, content, turbo, houseBets, unloading });
  const frame = gameFrame({
    houseBets,
    params,
    wallet,
    casinoUrl,
    flow,
    code: scripts?.code ?? NO_SCRIPT,
    unloading,
  });
  const loaded = await loadGameScript(content, params.gameId, frame);
  driver = loaded.ok ? loaded.driver : null;
  if (driver) scripts?.open(driver);
  turbo.install(params);
  mountSidebar(content);
  await startChallenge(loaded, { params, content, wallet, houseBets, unloading });
}
