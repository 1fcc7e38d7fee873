import type { LedgerBet } from '../simulator/ledger.ts';
import type { Simulator } from '../simulator/simulator.ts';
import type { PageHandle } from './page-handle.ts';

declare global {
  var restsAtEnd: Promise<boolean>;
}

/** How a test, or the practice run, plays a game. A game that only wants an amount needs no sample to be practised. */
export interface Sample {
  /** Does what the game wants before Start: types the amount, unless the game says otherwise. */
  readonly begin?: (page: PageHandle, amount: string) => Promise<unknown>;
  /** A run that a stop rule of the game's own ends. */
  readonly stopped?: StoppedRun;
}

interface StoppedRun {
  /** Makes the choices, the stop rule among them. */
  readonly choose: (page: PageHandle) => Promise<unknown>;
  /** What the casino draws: at first something that the stop rule passes over, then what it waits for. */
  readonly miss: unknown;
  readonly hit: unknown;
  /** The row after its bet number, as it follows from the casino's books. */
  readonly cells: (bet: LedgerBet) => readonly unknown[];
}

export const typeAmount = (page: PageHandle, amount: string) =>
  page.type('.dice-basic-controls input.number', amount);

export const selectOption = (page: PageHandle, selector: string, value: string) =>
  page.run(
    (s, v) => {
      const select = document.querySelector<HTMLSelectElement>(s)!;
      select.value = v;
      select.dispatchEvent(new Event('change', { bubbles: true }));
    },
    selector,
    value,
  );

/** Waits until the window sums up its run so; the text may go on. */
export const sumsUp = (page: PageHandle, text: string) =>
  page.waitFor(
    (start) => document.querySelector('.originals-run-sums')?.textContent?.startsWith(start),
    text,
  );

/** Waits until the status line says so, among other things. */
export const says = (page: PageHandle, text: string) =>
  page.waitFor((part) => document.querySelector('.originals-status')?.textContent?.includes(part), text);

/**
 * Watches the buttons that begin a run. Gives the function that waits until nothing is played any more, and tells whether
 * they all rested at that very moment.
 */
export async function watchEnd(page: PageHandle): Promise<() => Promise<boolean>> {
  await page.run(() => {
    const run = document.querySelector('[data-run]')!;
    globalThis.restsAtEnd = new Promise((resolve) => {
      const look = () => {
        const begins = 'button[data-begins]';
        const isWake = run.querySelector(`${begins}:not([aria-disabled="true"])`) !== null;
        if (run.matches('[data-run="idle"]')) resolve(run.querySelector(begins) !== null && !isWake);
      };
      new MutationObserver(look).observe(run, { attributes: true });
    });
  });
  return () => page.run(() => restsAtEnd);
}

/** Two ways in which rows write numbers. */
export const times = (value: unknown) => `${Number(value).toFixed(2)}x`;
export const usdt = (value: unknown) => `${Number(value).toFixed(8)} USDT`;

export interface Card {
  readonly rank: string;
  readonly suit: string;
}

/** "KS 10H" as the casino has them. */
export const cards = (names: string): readonly Card[] =>
  names.split(' ').map((name) => ({ rank: name.slice(0, -1), suit: name.slice(-1) }));

/** What the casino draws for the next bets, one after another. */
export function drawInTurn({ misbehave }: Simulator, on: string, draws: readonly unknown[]): void {
  // The rule that came last has the last word, and ends first.
  for (const [i, drawn] of [...draws.entries()].reverse()) misbehave({ on, drawn, times: i + 1 });
}
