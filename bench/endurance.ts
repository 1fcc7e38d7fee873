// Plays a long run at full speed while the casino misbehaves. At the end, our sums must agree with the
// casino's books, and memory use and speed should be the same as at the beginning.
// npm run bench -- endurance 100000
import { setTimeout as pause } from 'node:timers/promises';
import { type Playing, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import type { Misbehaviour } from '../simulator/misbehaviour.ts';
import type { ChromiumPage } from '../src/shell/chromium/chromium-page.ts';
import { memoryInUse } from './figures.ts';

const BETS = Number(process.argv[3] ?? 100_000);
const PARTS = 10;
/** Shorter than a bet takes, so that the window bets as fast as it can. */
const PERIOD_MS = 5;
const FAULT_PERIOD_MS = 50;
/** The decimal places of the smallest amount that a window shows. */
const PLACES = 8;

interface Sums {
  bets: number;
  profit: number;
}

/** Runs in the game window. Reads the sums of the run, for example "100 bets (3 unknown), -0.5 USDT". */
function readSums(): Sums & { unknown: number } {
  const text = document.querySelector('.originals-run-sums')!.textContent!;
  const [, bets, unknown, profit] = /^(\d+) bets?(?: \((\d+) unknown\))?, (\S+)/.exec(text) ?? [];
  return { bets: Number(bets ?? 0), unknown: Number(unknown ?? 0), profit: Number(profit ?? 0) };
}

/** Disturbs bets with one fault after another. `lost` sums up the bets that were placed but not answered. */
function makeTrouble({ ledger, misbehave, behave }: Playing['simulator']) {
  const lost: Sums = { bets: 0, profit: 0 };
  const wait = async () => {
    const { amount, payout } = ledger.bets.at(-1)!;
    lost.bets += 1;
    lost.profit += Number(payout) - Number(amount);
  };
  const faults: readonly Misbehaviour[] = [
    { answer: { errorType: 'parallelCasinoBet', message: 'You can only have one active bet at a time.' } },
    { answer: 'cut', booked: true, wait },
    { answer: 'cut' },
    { houseBet: 'before' },
    { houseBet: 2000 },
    { houseBet: 'never' },
    { delayMs: 300 },
  ];
  let next = 0;
  const timer = setInterval(() => {
    // Ends the last fault, which may not have met a bet yet.
    behave();
    misbehave({ on: 'dice', ...faults[next++ % faults.length] });
  }, FAULT_PERIOD_MS);
  return { lost, stop: () => clearInterval(timer) };
}

async function heapOf({ page }: ChromiumPage): Promise<number> {
  const { session } = await page.attached;
  await session.send('HeapProfiler.collectGarbage');
  return (await session.send('Runtime.getHeapUsage')).usedSize;
}

async function playOn(page: PageHandle, casinoPage: ChromiumPage): Promise<void> {
  const count = async () => (await page.run(readSums)).bets;
  for (let part = 1; part <= PARTS; part++) {
    const [before, start] = [await count(), performance.now()];
    while ((await count()) < (BETS * part) / PARTS) await pause(100);
    const pace = (((await count()) - before) * 1000) / (performance.now() - start);
    // Each lost answer adds an error to this list of the bench, which would count as used memory.
    page.problems.length = 0;
    const memory = [await heapOf(page.window), await heapOf(casinoPage), memoryInUse()];
    const [game, casino, main] = memory.map((bytes) => `${(bytes / 2 ** 20).toFixed(1)} MiB`);
    const share = `${(100 * part) / PARTS} %`.padStart(5);
    console.log(
      `${share}: ${pace.toFixed(0)} bets a second; game window ${game}, casino page ${casino}, this process ${main}`,
    );
  }
}

const playing = await startPlaying();
const { simulator, casinoPages } = playing;
await playing.signIn();
const page = await playing.openGame('dice', { betIntervalMs: PERIOD_MS });
await page.type('.dice-basic-controls input.number', '0.01');
await page.type('#betLimitInput', String(BETS));
const trouble = makeTrouble(simulator);
await page.click('.dice-start-button');
await playOn(page, casinoPages.at(-1)!);
await page.waitFor(() => document.querySelector('[data-run="idle"]'));
trouble.stop();

const seen = await page.run(readSums);
const { totals } = await page.run(() => vornMessages.request('vorn-stats-command', { action: 'snapshot' }));
const booked = simulator.ledger.totals({ currency: 'usdt' });
await playing.stop();

const { lost } = trouble;
const profit = Number(booked.payout) - Number(booked.amount) - lost.profit;
const rows: [title: string, ...sums: number[]][] = [
  ['Bets', seen.bets - seen.unknown, totals.bets, booked.bets - lost.bets],
  ['Profit', seen.profit, totals.payout - totals.wagered, profit],
];
console.log(`${lost.bets} more bets were placed, and their answers lost.`);
console.log(['', 'our window', 'our statistics', 'the casino'].map((text) => text.padStart(16)).join(''));
for (const [title, ...sums] of rows) {
  const texts = sums.map((sum) => String(Number(sum.toFixed(PLACES))));
  const isRight = texts.every((text) => text === texts[0]);
  if (!isRight) process.exitCode = 1;
  console.log([title, ...texts].map((text) => text.padStart(16)).join(''), isRight ? '' : ' WRONG');
}
