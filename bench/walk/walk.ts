/*
 * Simulates an indecisive player in our real pages, in one process and on a simulated clock. The player sets,
 * presses, undoes, closes and reopens things, and `watch.ts` checks each bet. The same seed repeats it.
 */
import { ANNOUNCED, announceChallenges } from '../../simulator/announcer.ts';
import { drawNumbers } from '../../simulator/fair.ts';
import { startSimulator } from '../../simulator/simulator.ts';
import { every } from '../../src/common/clock.ts';
import { GAMES } from '../../src/common/games.ts';
import type { LiveStatsSnapshot } from '../../src/common/statistics/snapshot.ts';
import { contextOf, startEngine } from '../../src/window/code/engine/test-engine.ts';
import { bundlePages, type Scripts } from './bundle.ts';
import { moveNextDoor } from './casino.ts';
import { pass, takeOver } from './clock.ts';
import { keepFilesInMemory } from './disk.ts';
import type { Browser } from './page.ts';
import { startEverything } from './start.ts';
import { makeTrouble } from './trouble.ts';
import { CHALLENGES, Walker } from './walker.ts';
import { STATISTICS_MS, Watch } from './watch.ts';
import { loading } from './worker.ts';

export interface Walk {
  readonly minutes: number;
  readonly seed: string;
  /** The ids of the games, with `sports` and `challenges`. Without this: all. */
  readonly games?: readonly string[] | undefined;
  /** Called with each thing that the player does. */
  readonly tell?: ((line: string) => void) | undefined;
}

export interface Walked {
  /** How many bets the windows have sent, by game. */
  readonly bets: Readonly<Record<string, number>>;
  readonly faults: readonly string[];
}

const ALL = ['sports', CHALLENGES, ...GAMES.map(({ id }) => id)];
const BALANCES = { usdt: 1e9, btc: 1e9, eur: 1e9, doge: 1e9 };
/** Makes the rounds of crash and slide shorter. Otherwise they would take half of the walk. */
const PACE = 4;
/** The casino delays some answers by up to 90 s, and the statistics count a bet when its answer comes. */
const LAST_ANSWER_MS = 100_000;

export async function walk(plan: Walk): Promise<Walked> {
  const scripts = await bundlePages();
  // The script engine must load before the simulated clock starts, because loading takes real time.
  await startEngine('', contextOf('dice'));
  const chance = drawNumbers({ serverSeedId: '', serverSeed: plan.seed, clientSeed: '' }, 0);
  const ends = [takeOver(chance), keepFilesInMemory()];
  try {
    return await play(plan, scripts, chance);
  } finally {
    for (const end of ends) end();
  }
}

async function play(
  { minutes, seed, games = ALL, tell = () => {} }: Walk,
  scripts: Scripts,
  chance: () => number,
): Promise<Walked> {
  const watch = new Watch();
  const accounts = ['ada', 'bob'].map((name) => ({ name, balances: BALANCES }));
  const simulator = await startSimulator({ seed, accounts, pace: PACE });
  const { chat } = simulator.casino;
  chat.push = (...posts) => {
    for (const post of posts) watch.hearPost(post);
    return Array.prototype.push.apply(chat, posts);
  };
  const { application, desktop } = startEverything(simulator, moveNextDoor(simulator, chance, watch));
  const browser: Browser = {
    scripts,
    chance,
    stored: new Map(),
    locks: new Set(),
    pages: new Set(),
    fail: (error) => watch.faults.push(`${(error as Error)?.stack ?? error}`.split('\n', 3).join(' ')),
  };
  const walker = new Walker({ simulator, desktop, browser, watch, games, tell });

  const ended = new AbortController();
  const from = Math.floor(chance() * ANNOUNCED.length);
  announceChallenges(simulator, ended.signal, from).catch(() => {});
  /** How often the casino misbehaves: in half of the walks all the time, in the others less. */
  const troubled = chance() * 2;
  let endTrouble = () => {};
  const disturb = () => {
    endTrouble();
    endTrouble = chance() < troubled ? makeTrouble(simulator, chance) : () => {};
  };
  disturb();
  const readStatistics = async () => {
    const { id, name } = walker.account;
    const home = desktop.windows.find(({ url }) => url.includes('/originals.html'));
    // Each player has statistics of his own. This command only names the player.
    const now = await home?.request('vorn-stats-command', { action: 'init', player: id });
    if (now) watch.followStatistics(now as LiveStatsSnapshot, name);
  };
  const around = [
    every(STATISTICS_MS, () => void readStatistics()),
    every(500, () => simulator.sports.bustle()),
    every(5000, () => walker.tidyUp()),
    every(20_000, disturb),
  ];
  for (const end = Date.now() + minutes * 60_000; Date.now() < end; ) await wait(walker.act());

  endTrouble();
  // Even if no window is open, a challenge could begin.
  do {
    walker.leave();
    await wait(1000);
  } while (!walker.isGone);
  await wait(LAST_ANSWER_MS);
  await readStatistics();
  watch.checkStatistics(walker.account.name);
  if (Object.keys(watch.bets).length === 0) watch.faults.push('No bet has left, so nothing was tried.');
  ended.abort();
  for (const end of around) end();
  for (const page of [...browser.pages]) page.end();
  await application.quit();
  await simulator.stop();
  return watch;
}

/** The script engine needs real time, so the simulated clock waits for it. */
const wait = (ms: number) =>
  pass(ms, async () => {
    while (loading.size > 0) await Promise.all(loading);
  });
