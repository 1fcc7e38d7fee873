import { setTimeout as pause } from 'node:timers/promises';
import type { Simulator } from '../simulator/simulator.ts';
import type { PageHandle } from './page-handle.ts';
import { type Sample, typeAmount } from './sample.ts';

export interface PlayOptions {
  readonly bets: number;
  readonly amount: string;
  readonly currency: string;
  /** Prepares the game before Start. Without it, only the amount is typed. */
  readonly begin?: Sample['begin'];
  /** Starts the run. Without it, the bet count is typed and Start is clicked. */
  readonly start?: (page: PageHandle, bets: number) => Promise<void>;
  /** Called when a bet is settled, with the text of its row. */
  readonly tell: (line: string) => void;
  /** The run is stopped if no new row appears for this long. */
  readonly patienceMs?: number;
  /**
   * The id of the game, if other windows bet at the same time. Only the bets of this game are counted, and
   * the balances are not compared.
   */
  readonly only?: string;
}

/** The sums of a run, as the window shows them and as the casino has booked them. */
export interface Books {
  /** The window's message about the end of the run. */
  readonly end: string;
  readonly window: Sums;
  readonly casino: Sums;
}

interface Sums {
  readonly bets: number;
  /** The number of rows in the list of results. Each bet must have one. */
  readonly rows: number;
  readonly wagered: string;
  readonly payout: string;
  readonly balance?: string;
}

declare global {
  var practiceRows: Element[];
}

/** Plays a run to its end, and returns the sums of both sides. */
export async function playRun(page: PageHandle, simulator: Simulator, run: PlayOptions): Promise<Books> {
  const { bets, amount, currency, only, begin = typeAmount, start = startGame, tell } = run;
  const { patienceMs = 20_000 } = run;
  await page.waitFor(() => document.querySelector('#resultsBody'));
  await page.run((code) => {
    globalThis.practiceRows = [];
    new MutationObserver((changes) => {
      for (const { addedNodes } of changes) practiceRows.push(...([...addedNodes] as Element[]));
    }).observe(document.querySelector('#resultsBody')!, { childList: true });
    return vornMessages.request('vorn-stats-command', { action: 'init', currency: code });
  }, currency);

  const before = await countBoth(page, simulator, run);
  await begin(page, amount);
  await start(page, bets);

  let told = 0;
  let quietSince = Date.now();
  while (Date.now() - quietSince < patienceMs) {
    const booked = simulator.ledger.totals({ currency, game: only }).bets - before.casino.bets;
    const isOver = await page.run(isIdle);
    const rows = await page.run(readRows, told);
    // Rows are reported in order. A row that waits for its public number holds back the later ones.
    const unnumbered = rows.findIndex((row) => !/^(casino|house):/.test(row));
    const ready = unnumbered < 0 ? rows : rows.slice(0, unnumbered);
    for (const row of ready) tell(row);
    told += ready.length;
    if (ready.length) quietSince = Date.now();
    if (isOver && told >= booked && booked > 0) break;
    await pause(50);
  }
  for (const row of await page.run(readRows, told)) {
    tell(row);
    told += 1;
  }
  const end = await page.text('.originals-status');
  if (!(await page.run(isIdle))) await page.press('Escape');

  const balances = only ? null : await compareBalances(page, simulator, currency);
  const after = await countBoth(page, simulator, run);
  const played = subtract(after.casino, before.casino);
  return {
    end,
    window: { ...subtract(after.window, before.window), rows: told, ...balances?.window },
    casino: { ...played, rows: played.bets, ...balances?.casino },
  };
}

async function startGame(page: PageHandle, bets: number): Promise<void> {
  await page.type('#betLimitInput', String(bets));
  await page.click('.dice-start-button');
}

/**
 * Returns the balance in the window and at the casino. Waits until they agree, because the last change may be
 * late, but not for ever.
 */
async function compareBalances(
  page: PageHandle,
  { account }: Simulator,
  currency: string,
): Promise<Record<'window' | 'casino', Required<Pick<Sums, 'balance'>>>> {
  const expected = Number(account.balanceText(currency)).toFixed(8);
  let shown = '';
  for (let patience = 600; patience && shown !== expected; patience--) {
    const amount = await page.run((code) => {
      const { balances = [] } = VornGameWallet?.snapshot() ?? {};
      return balances.find(({ available }) => available.currency === code)?.available.amount;
    }, currency);
    shown = Number(amount).toFixed(8);
    if (shown !== expected) await pause(50);
  }
  return { window: { balance: shown }, casino: { balance: expected } };
}

/** Returns the totals of both sides. They include earlier runs. */
async function countBoth(page: PageHandle, { ledger }: Simulator, { currency, only }: PlayOptions) {
  const { totals } = await page.run(
    (game) => vornMessages.request('vorn-stats-command', { action: 'filter', game }),
    only ?? 'all',
  );
  const { bets, amount, payout } = ledger.totals({ currency, game: only });
  return { window: totals, casino: { bets, wagered: Number(amount), payout: Number(payout) } };
}

type Count = Record<'bets' | 'wagered' | 'payout', number>;

function subtract(after: Count, before: Count): Pick<Sums, keyof Count> {
  return {
    bets: after.bets - before.bets,
    wagered: roundOff(after.wagered - before.wagered),
    payout: roundOff(after.payout - before.payout),
  };
}

/**
 * Payouts can have nine decimals. Both sides add them up in their own way, so 0.000000005 may be a tiny bit
 * less on one of them, and would be rounded down there alone. The first rounding makes both the same number.
 */
const roundOff = (sum: number) => Number(sum.toFixed(10)).toFixed(8);

/** `isIdle` and `readRows` run in the page. */
function isIdle(): boolean {
  return document.querySelector('[data-run]')?.getAttribute('data-run') === 'idle';
}

function readRows(from: number): string[] {
  return practiceRows
    .slice(from)
    .map((row) => [...row.children].map((cell) => cell.textContent?.trim()).join('  '));
}

/** False if there was no bet: then there is nothing to compare. */
export function isRight({ window, casino }: Books): boolean {
  return casino.bets > 0 && JSON.stringify(window) === JSON.stringify(casino);
}

export function compare({ window, casino }: Books): string {
  const line = (title: string, one: string | number, other: string | number) =>
    `${title.padEnd(10)}${String(one).padStart(20)}${String(other).padStart(20)}`;
  return [
    line('', 'our window', "casino's ledger"),
    line('Bets', window.bets, casino.bets),
    line('Rows', window.rows, casino.rows),
    line('Wagered', window.wagered, casino.wagered),
    line('Payout', window.payout, casino.payout),
    ...(window.balance && casino.balance ? [line('Balance', window.balance, casino.balance)] : []),
  ].join('\n');
}

/** Returns the comparison in one line. */
export function summarize(books: Books): string {
  const { end, window, casino } = books;
  const sums = ({ bets, rows, wagered, payout, balance }: Sums) =>
    `${bets} bets in ${rows} rows, ${wagered} wagered, ${payout} paid${balance ? `, a balance of ${balance}` : ''}`;
  return isRight(books)
    ? `${window.bets} bets, ${window.wagered} wagered, ${window.payout} paid. ${end}`
    : `WRONG: our window has ${sums(window)}; the casino has ${sums(casino)}. ${end}`;
}
