import { setTimeout as pause } from 'node:timers/promises';
import type { PageHandle } from '../e2e/page-handle.ts';
import type { Simulator } from './simulator.ts';

export interface Run {
  readonly bets: number;
  readonly amount: string;
  readonly currency: string;
  /** Hears of every bet that the window shows as settled, in the words of its row. */
  readonly tell: (line: string) => void;
  /** So long without a new row is too long: the run is stopped by hand. */
  readonly patienceMs?: number;
}

/** The same sums from two sides: what the player was shown, and what the casino has booked. */
export interface Books {
  /** Why the run ended, in the window's words. */
  readonly end: string;
  readonly window: Sums;
  readonly casino: Sums;
}

interface Sums {
  readonly bets: number;
  readonly wagered: string;
  readonly payout: string;
}

declare global {
  var practiceRows: Element[];
}

/** Fills in the amount and the count, presses Start and waits for the end of the run. */
export async function playRun(page: PageHandle, simulator: Simulator, run: Run): Promise<Books> {
  const { bets, amount, currency, tell, patienceMs = 10_000 } = run;
  await page.waitFor(() => document.querySelector('#resultsBody'));
  await page.run((code) => {
    globalThis.practiceRows = [];
    new MutationObserver((changes) => {
      for (const { addedNodes } of changes) practiceRows.push(...([...addedNodes] as Element[]));
    }).observe(document.querySelector('#resultsBody')!, { childList: true });
    return vornMessages.request('vorn-stats-command', { action: 'init', currency: code });
  }, currency);

  const before = simulator.ledger.totals({ currency }).bets;
  await page.type('.dice-basic-controls input.number', amount);
  await page.type('#betLimitInput', String(bets));
  await page.click('.dice-start-button');

  let told = 0;
  let quietSince = Date.now();
  while (Date.now() - quietSince < patienceMs) {
    const booked = simulator.ledger.totals({ currency }).bets - before;
    const isOver = await page.run(isIdle);
    const rows = await page.run(readRows, told);
    // A row that still waits for its public number holds the later ones back.
    const unnumbered = rows.findIndex((row) => !row.startsWith('casino:'));
    const ready = unnumbered < 0 ? rows : rows.slice(0, unnumbered);
    for (const row of ready) tell(row);
    told += ready.length;
    if (ready.length) quietSince = Date.now();
    if (isOver && told >= booked && booked > 0) break;
    await pause(50);
  }
  for (const row of await page.run(readRows, told)) tell(row);
  const end = await page.text('.originals-status');
  if (!(await page.run(isIdle))) await page.click('.dice-start-button');

  const { totals } = await page.run(() => vornMessages.request('vorn-stats-command', { action: 'snapshot' }));
  const booked = simulator.ledger.totals({ currency });
  return {
    end,
    window: { bets: totals.bets, wagered: totals.wagered.toFixed(8), payout: totals.payout.toFixed(8) },
    casino: {
      bets: booked.bets,
      wagered: Number(booked.amount).toFixed(8),
      payout: Number(booked.payout).toFixed(8),
    },
  };
}

/** Runs in the page, as the next one does. */
function isIdle(): boolean {
  return document.querySelector('[data-run]')?.getAttribute('data-run') === 'idle';
}

function readRows(from: number): string[] {
  return practiceRows
    .slice(from)
    .map((row) => [...row.children].map((cell) => cell.textContent?.trim()).join('  '));
}

/** Books without a bet prove nothing. */
export function isRight({ window, casino }: Books): boolean {
  return casino.bets > 0 && JSON.stringify(window) === JSON.stringify(casino);
}

export function compare({ window, casino }: Books): string {
  const line = (title: string, one: string | number, other: string | number) =>
    `${title.padEnd(10)}${String(one).padStart(20)}${String(other).padStart(20)}`;
  return [
    line('', 'our window', "casino's ledger"),
    line('Bets', window.bets, casino.bets),
    line('Wagered', window.wagered, casino.wagered),
    line('Payout', window.payout, casino.payout),
  ].join('\n');
}
