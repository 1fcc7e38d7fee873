import { setTimeout as pause } from 'node:timers/promises';
import type { Simulator } from '../simulator/simulator.ts';
import type { PageHandle } from './page-handle.ts';
import { type Sample, typeAmount } from './sample.ts';

export interface Run {
  readonly bets: number;
  readonly amount: string;
  readonly currency: string;
  /** Does what the game wants before Start; types the amount unless given. */
  readonly begin?: Sample['begin'];
  /** Starts the run; fills in the count and presses the game's own Start unless given. */
  readonly start?: (page: PageHandle, bets: number) => Promise<void>;
  /** Hears of every bet that the window shows as settled, in the words of its row. */
  readonly tell: (line: string) => void;
  /** So long without a new row is too long: the run is stopped by hand. */
  readonly patienceMs?: number;
  /** Other windows bet meanwhile: the bets of this game alone are counted, and the balance, which is everybody's, is not. */
  readonly only?: string;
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
  /** The results that the window lists; the casino expects one for each bet. */
  readonly rows: number;
  readonly wagered: string;
  readonly payout: string;
  readonly balance?: string;
}

declare global {
  var practiceRows: Element[];
}

/** Does what the game wants first, fills in the count, presses Start and waits for the end of the run. */
export async function playRun(page: PageHandle, simulator: Simulator, run: Run): Promise<Books> {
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
    // A row that still waits for its public number holds the later ones back.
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
  if (!(await page.run(isIdle))) await page.click('.dice-start-button');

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

/** What the window believes the player to have, and what he has. The last change may still be on its way. */
async function compareBalances(
  page: PageHandle,
  { account }: Simulator,
  currency: string,
): Promise<Record<'window' | 'casino', Required<Pick<Sums, 'balance'>>>> {
  const expected = Number(account.balanceText(currency)).toFixed(8);
  let shown = '';
  for (let patience = 40; patience && shown !== expected; patience--) {
    const amount = await page.run((code) => {
      const { balances = [] } = VornGameWallet?.snapshot() ?? {};
      return balances.find(({ available }) => available.currency === code)?.available.amount;
    }, currency);
    shown = Number(amount).toFixed(8);
    if (shown !== expected) await pause(50);
  }
  return { window: { balance: shown }, casino: { balance: expected } };
}

/** What both sides have counted since they began. */
async function countBoth(page: PageHandle, { ledger }: Simulator, { currency, only }: Run) {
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
    wagered: (after.wagered - before.wagered).toFixed(8),
    payout: (after.payout - before.payout).toFixed(8),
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
    line('Rows', window.rows, casino.rows),
    line('Wagered', window.wagered, casino.wagered),
    line('Payout', window.payout, casino.payout),
    ...(window.balance && casino.balance ? [line('Balance', window.balance, casino.balance)] : []),
  ].join('\n');
}

/** The comparison in one line. */
export function summarize(books: Books): string {
  const { end, window, casino } = books;
  const sums = ({ bets, rows, wagered, payout, balance }: Sums) =>
    `${bets} bets in ${rows} rows, ${wagered} wagered, ${payout} paid${balance ? `, a balance of ${balance}` : ''}`;
  return isRight(books)
    ? `${window.bets} bets, ${window.wagered} wagered, ${window.payout} paid. ${end}`
    : `WRONG: our window has ${sums(window)}; the casino has ${sums(casino)}. ${end}`;
}
