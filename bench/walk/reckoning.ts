import { currencyConfiguration } from '../../simulator/currencies.ts';
import type { LedgerBet } from '../../simulator/ledger.ts';
import type { Page } from './page.ts';
import type { Sight } from './sight.ts';

/** The rows of one run. */
export interface Listed {
  rows: number;
  /** True: a slot has listed a bet that is still open at the casino, so the sums can't be checked. */
  hasOpen: boolean;
  /** By currency. */
  readonly profits: Map<string, number>;
}

/** A bet whose amount follows from the player's amount and rules. This is not a step of a hand. */
interface Step {
  /** In the unit of the amount field. */
  readonly amount: number;
  readonly unit: string;
  readonly currency: string;
  /** The texts of the rules, and how many things the player had done before this bet. */
  readonly rules: readonly string[];
  readonly deeds: number;
  outcome?: LedgerBet;
}

/** The text beside the amount of the next bet. */
export const HINT = '.next-bet .dice-bet-hint';
const RULES = ['#winAction', '#winIncrease', '#lossAction', '#lossIncrease'];
/** The window shows new rows and sums within half a second. The sums are only checked after this time. */
const DRAWN_MS = 1500;
const FIAT = ['USD', 'EUR', 'GBP', 'CAD', 'BRL', 'JPY'];

/** Checks the amounts in a window against the casino's books, and the stakes against the player's rules. */
export class Reckoning {
  listed: Listed = { rows: 0, hasOpen: false, profits: new Map() };
  readonly #page: Page;
  readonly #sight: Sight;
  readonly #deeds: readonly string[];
  readonly #blame: (what: string) => void;
  /** The amount after a reset. Null: not known yet. */
  #base: number | null = null;
  #last: Step | null = null;
  #isFirst = true;
  #changedAt = 0;

  constructor(page: Page, sight: Sight, deeds: readonly string[], blame: (what: string) => void) {
    this.#page = page;
    this.#sight = sight;
    this.#deeds = deeds;
    this.#blame = blame;
  }

  /** Called when a run begins. Its sums start at zero. */
  begin(): void {
    this.listed = { rows: 0, hasOpen: false, profits: new Map() };
    this.#base = this.#last = null;
    this.#isFirst = true;
    this.#changedAt = Date.now();
  }

  /** Called when a bet leaves whose amount can't be checked. */
  skip(): void {
    this.#base = this.#last = null;
    this.#isFirst = false;
  }

  /**
   * Called when a bet leaves under the Advanced rules. If the player has done anything since the last bet,
   * its stake is not checked.
   */
  leave(stake: number, currency: string): void {
    const { displayFiat, fiatCurrency, selectedCurrency } = this.#page.window.getAmountDisplayState();
    const unit = displayFiat ? fiatCurrency : selectedCurrency;
    const rate = rateOf(currency, unit);
    const rules = RULES.map((field) => this.#sight.text(field));
    const now: Step = { amount: stake * rate, unit, currency, rules, deeds: this.#deeds.length };
    const before = this.#last;
    this.#last = now;
    if (this.#isFirst) this.#base = now.amount;
    this.#isFirst = false;
    if (!before) return;
    const room = rate * roundingOf(currency);
    if (before.deeds !== now.deeds || before.unit !== unit || before.currency !== currency) this.#base = null;
    else if (before.outcome) {
      const allowed = this.#follow(before, before.outcome);
      if (!allowed.some((amount) => amount === null || isNear(amount, now.amount, room)))
        this.#blame(`After ${before.amount} ${unit} it bets ${now.amount} by ${rules}, and not ${allowed}.`);
      if (allowed.length === 1 && allowed[0] === null) this.#base = now.amount;
    }
    this.#checkRaise(now.amount, room);
  }

  /** Beside a raised amount, the window must show the player's own one. A run may begin with a raised amount. */
  #checkRaise(amount: number, room: number): void {
    const { own } = (this.#sight.part(HINT) as HTMLElement).dataset;
    const isRaised = this.#base !== null && amount > this.#base + room;
    if (own === undefined ? isRaised : Number.parseFloat(own) > amount + room)
      this.#blame(`Its raised amount of ${amount} shows ${own} as the player's own.`);
  }

  /**
   * Returns the amounts that the next bet may have. Null: any amount. If a bet pays back only a part of its
   * stake, games differ in whether it was won. For some games, an empty percentage is 0, for others a reset.
   */
  #follow({ amount, rules }: Step, { payout, amount: stake }: LedgerBet): readonly (number | null)[] {
    const [win, winBy, loss, lossBy] = rules as [string, string, string, string];
    const step = (action: string, by: string) => {
      if (action !== 'increase') return [this.#base];
      return by === '' ? [this.#base, amount] : [amount * (1 + Number(by.replace(',', '.')) / 100)];
    };
    const [afterWin, afterLoss] = [step(win, winBy), step(loss, lossBy)];
    if (Number(payout) > Number(stake)) return afterWin;
    return Number(payout) === 0 && Number(stake) > 0 ? afterLoss : [...afterWin, ...afterLoss, amount];
  }

  /** Called when the window has a new row. `isLatest`: the row belongs to the last bet. */
  list(row: Element, bet: LedgerBet, listed: Listed, isLatest: boolean): void {
    const { profits } = listed;
    listed.rows += 1;
    this.#changedAt = Date.now();
    if (isLatest && this.#last) this.#last.outcome = bet;
    const profit = Number(bet.payout) - Number(bet.amount);
    profits.set(bet.currency, (profits.get(bet.currency) ?? 0) + profit);
    for (const cell of row.children) {
      const title = cell.getAttribute('data-column') ?? '';
      const told = [/Bet Size|Amount/.test(title) && bet.amount, title.includes('Payout') && bet.payout];
      const wanted = told.filter((amount) => amount !== false);
      const shown = cell.textContent!.match(/\d[\d.]* [A-Z]{3,5}\b/g) ?? [];
      for (const [place, amount] of wanted.entries()) {
        const [number = '', unit = ''] = shown[place]?.split(' ') ?? [];
        const room = 0.51 * 10 ** -(number.split('.')[1]?.length ?? 0);
        if (!isNear(Number(number), Number(amount) * rateOf(bet.currency, unit), room))
          this.#blame(`${title} says ${cell.textContent}, and the casino ${amount} ${bet.currency}.`);
      }
    }
  }

  /** `isQuiet`: no run plays, and no bet is in flight. */
  checkSums(isQuiet: boolean): void {
    if (!isQuiet) this.#changedAt = Date.now();
    const { rows, hasOpen, profits } = this.listed;
    const text = this.#sight.part('.originals-run-sums')?.textContent;
    if (!text || hasOpen || Date.now() - this.#changedAt < DRAWN_MS) return;
    const [, bets, unknown = 0, sign, amount, unit] =
      /^(\d+) bets?(?: \((\d+) unknown\))?(?:, ([+-]?)([\d.]+) (\w+))?$/.exec(text) ?? [];
    if (Number(bets) - Number(unknown) !== rows) this.#blame(`Its sums say ${text}, after ${rows} rows.`);
    if (!unit) return;
    const profit = [...profits].reduce((sum, [currency, part]) => sum + part * rateOf(currency, unit), 0);
    const smallest = Math.abs(profit) < 0.01 ? 1e-5 : 0.01;
    if (!isNear(Number(`${sign}${amount}`), profit, FIAT.includes(unit) ? smallest : 1e-8 * (rows + 1)))
      this.#blame(`Its sums say ${text}, and the rows come to ${profit}.`);
  }
}

export function isNear(a: number, b: number, room: number): boolean {
  return Math.abs(a - b) <= room + 1e-9 * Math.abs(b);
}

/** Returns how much rounding may change a stake. Some games only take whole cents. */
export const roundingOf = (currency: string) => (FIAT.includes(currency.toUpperCase()) ? 0.01 : 2e-8);

/** Returns what one unit of a currency is worth in another. The casino only has rates to fiat currencies. */
export function rateOf(from: string, to: string): number {
  const told = (currency: string, wanted: string) =>
    currencyConfiguration.currencies
      .find(({ name }) => name === currency.toLowerCase())
      ?.rates.find((one) => one.currency === wanted.toLowerCase())?.rate;
  if (from.toLowerCase() === to.toLowerCase()) return 1;
  return told(from, to) ?? told(from, 'usd')! / told(to, 'usd')!;
}
