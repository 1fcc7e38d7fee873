/*
 * Plays hours in minutes: the main process, the game windows and the practice casino run in one process, on a
 * simulated clock. The casino misbehaves at random. The same seed repeats everything.
 */
import crypto from 'node:crypto';
import { syncBuiltinESMExports } from 'node:module';
import { mock } from 'node:test';
import { type Draw, drawNumbers } from '../../simulator/fair.ts';
import { GAMES } from '../../simulator/games.ts';
import { startSimulator } from '../../simulator/simulator.ts';
import type { GameParams } from '../../src/common/session.ts';
import type { LiveStatsSnapshot } from '../../src/common/statistics/snapshot.ts';
import { startApplication } from '../../src/main/application.ts';
import { readStart } from '../../src/main/settings.ts';
import { ShellDouble, type WindowDouble } from '../../src/shell/double.ts';
import { Books } from './books.ts';
import { finishByHand } from './by-hand.ts';
import { moveNextDoor } from './casino.ts';
import { bundleWindow, showPage } from './page.ts';
import { TABLES } from './tables.ts';
import { makeTrouble } from './trouble.ts';

export interface Hours {
  readonly minutes: number;
  readonly seed: string;
  /** Each game gets one window. Without this: all games in `TABLES`. */
  readonly games?: readonly string[];
  /** Called every ten minutes of simulated time. */
  readonly tell?: (minutes: number, bets: number) => void;
}

export interface Told {
  readonly rows: number;
  /** The number of bets without a row, because their answers were lost. */
  readonly lost: number;
  readonly faults: readonly string[];
}

const STEP_MS = 5;
const MINUTE = 60_000;

export async function playHours(hours: Hours): Promise<Told> {
  const script = await bundleWindow();
  const chance = drawNumbers({ serverSeedId: '', serverSeed: hours.seed, clientSeed: '' }, 0);
  const giveBack = takeOver(chance);
  try {
    return await play(hours, script, chance);
  } finally {
    giveBack();
  }
}

/** Replaces the clock and the random numbers of this process. Returns a function that restores them. */
export function takeOver(chance: Draw): () => void {
  mock.timers.enable({ apis: ['setTimeout', 'setInterval', 'Date'], now: Date.UTC(2026, 0, 1) });
  const { randomBytes, randomUUID } = crypto;
  const draw = (size: number) => Buffer.from(Array.from({ length: size }, () => chance() * 256));
  Object.assign(crypto, { randomBytes: draw, randomUUID: () => draw(16).toString('hex') });
  syncBuiltinESMExports();
  return () => {
    mock.timers.reset();
    Object.assign(crypto, { randomBytes, randomUUID });
    syncBuiltinESMExports();
  };
}

async function play(hours: Hours, script: string, chance: Draw): Promise<Told> {
  const { minutes, seed, games = Object.keys(TABLES), tell } = hours;
  const books = new Books();
  const simulator = await startSimulator({ seed, accounts: [{ balances: { usdt: 1e9 } }] });
  const { account, url: casinoUrl, host } = simulator;
  const shell = new ShellDouble(moveNextDoor(simulator, chance, books));
  const start = readStart({ VORN_PROFILE: '/nowhere' });
  const application = startApplication(shell, {
    ...start,
    settings: { ...start.settings, casinoUrl, mirrors: [host] },
  });

  const params = (gameId: string): GameParams => ({
    apiUrl: `${casinoUrl}/_api/graphql`,
    accessToken: account.token,
    cookieHeader: '',
    userAgent: shell.userAgent,
    userName: account.name,
    gameId,
    gameName: gameId,
    selectedCurrency: 'usdt',
    betIntervalMs: 100 + Math.floor(chance() * 900),
  });
  const home = shell.windows[0]!;
  const seat = { chance, books, lookAtSite: (game: string) => finishByHand(simulator, game) };
  showPage(home, script, { ...seat, fields: {} }).page.openHome(params(''));
  const statistics = (action: 'init' | 'filter', game?: string) =>
    home.request('vorn-stats-command', { action, currency: 'usdt', game }) as Promise<LiveStatsSnapshot>;
  await statistics('init');
  const pages = games.map((id) => {
    const window = application.openGame(params(id)) as WindowDouble;
    const page = showPage(window, script, { ...seat, fields: GAMES.get(id)?.example ?? {} });
    window.loaded.emit();
    return page;
  });
  const players = () => pages.map(({ vornPlayer }) => vornPlayer!);

  const endTrouble = makeTrouble(simulator, chance);
  for (let minute = 0; minute < minutes; minute++) {
    if (minute % 10 === 0) tell?.(minute, books.rows);
    await pass(MINUTE);
  }
  endTrouble();
  for (const player of players()) player.leave();
  const isOver = () => players().every((player) => player.state() === 'idle');
  for (let patience = 300; patience && !isOver(); patience--) await pass(1000);
  for (const [place, player] of players().entries()) {
    if (player.state() !== 'idle') books.faults.push(`${games[place]} is still ${player.state()}.`);
  }
  // The windows ask for their balances once a minute.
  await pass(MINUTE);
  tell?.(minutes, books.rows);

  for (const game of games) books.compare(game, (await statistics('filter', game)).totals);
  const lost = books.close();
  const balance = Number(account.balanceText('usdt'));
  for (const shown of players().map((player) => player.balance())) {
    if (Math.abs(shown - balance) > 1e-6)
      books.faults.push(`A window shows ${shown} in place of ${balance}.`);
  }
  await application.quit();
  await simulator.stop();
  return { rows: books.rows, lost, faults: books.faults };
}

/** Moves the simulated clock on in small steps. Each step waits for promises and for `others`. */
export async function pass(ms: number, others = async () => {}): Promise<void> {
  for (let passed = 0; passed < ms; passed += STEP_MS) {
    mock.timers.tick(STEP_MS);
    await new Promise(setImmediate);
    await others();
  }
}
