import type { LedgerBet } from '../simulator/ledger.ts';
import type { Simulator } from '../simulator/simulator.ts';
import type { PageHandle } from './page-handle.ts';
import { until } from './until.ts';

declare global {
  /** See `watchEnd`. */
  var startAtEnd: 'rests' | 'awake' | undefined;
}

/** How tests and `npm run practice` play a game. Without a sample, only the amount is typed before Start. */
export interface Sample {
  /** Prepares the game before Start. Without it, only the amount is typed. */
  readonly begin?: (page: PageHandle, amount: string) => Promise<unknown>;
  /** A run that ends by a stop rule of the game. */
  readonly stopped?: StoppedRun;
}

interface StoppedRun {
  /** Makes the settings of the game, including the stop rule. */
  readonly choose: (page: PageHandle) => Promise<unknown>;
  /** The result that the stop rule ignores, for the first bet. `hit`: the result that ends the run. */
  readonly miss: unknown;
  readonly hit: unknown;
  /** Returns the expected cells of a bet's row, without its public number. */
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

/** Waits until the summary of the run begins with this text. */
export const sumsUp = (page: PageHandle, text: string) =>
  page.waitFor(
    (start) => document.querySelector('.originals-run-sums')?.textContent?.startsWith(start),
    text,
  );

/** Waits until the status line contains this text. */
export const says = (page: PageHandle, text: string) =>
  page.waitFor((part) => {
    const said = document.querySelector('.originals-status')?.textContent;
    if (!said?.includes(part)) throw new Error(`It says "${said}".`);
    return true;
  }, text);

/**
 * Returns a function that waits for the end of the run. Its result: whether all buttons that start a run
 * ignored clicks at that moment.
 */
export async function watchEnd(page: PageHandle): Promise<() => Promise<boolean>> {
  await page.run(() => {
    const run = document.querySelector('[data-run]')!;
    if (run.matches('[data-run="idle"]')) throw new Error('The run has already ended.');
    globalThis.startAtEnd = undefined;
    const observer = new MutationObserver(() => {
      // A run that only waits for late answers has ended too.
      if (!run.matches('[data-run="idle"], [data-run="waiting"]')) return;
      observer.disconnect();
      const begins = 'button[data-begins]';
      const isAwake = run.querySelector(`${begins}:not([aria-disabled="true"])`) !== null;
      globalThis.startAtEnd = run.querySelector(begins) !== null && !isAwake ? 'rests' : 'awake';
    });
    observer.observe(run, { attributes: true });
  });
  return async () => (await page.waitFor(() => globalThis.startAtEnd)) === 'rests';
}

/** Formats numbers as the rows of results do. */
export const times = (value: unknown) => `${Number(value).toFixed(2)}x`;
export const usdt = (value: unknown) => `${Number(value).toFixed(8)} USDT`;

export interface Card {
  readonly rank: string;
  readonly suit: string;
}

/** Reads cards from a text like "KS 10H". */
export const cards = (names: string): readonly Card[] =>
  names.split(' ').map((name) => ({ rank: name.slice(0, -1), suit: name.slice(-1) }));

/** Holds back the answers to the next requests of this kind, until the test lets them go. */
export function holdAnswers({ misbehave }: Simulator, on: string, times = 1) {
  const held: (() => void)[] = [];
  misbehave({ on, times, wait: () => new Promise<void>((resolve) => held.push(resolve)) });
  return {
    /** Waits until this many requests have arrived. */
    gather: (wanted = 1) => until(() => held.length >= wanted, `Only ${held.length} requests of ${on}.`),
    release(many = held.length) {
      for (const go of held.splice(0, many)) go();
    },
  };
}

/** Sets the results of the next bets, one after another. */
export function drawInTurn({ misbehave }: Simulator, on: string, draws: readonly unknown[]): void {
  // Later rules overrule earlier ones. So the first result is added last, and ends after one bet.
  for (const [i, drawn] of [...draws.entries()].reverse()) misbehave({ on, drawn, times: i + 1 });
}
