import { since } from '../../../../common/clock.ts';
import { asSentence } from '../../../../common/errors.ts';
import { plural } from '../../../../common/plural.ts';
import type { ErrorTone } from '../../../casino/answer.ts';
import type { Outcome } from '../bet.ts';
import type { Desk } from '../desk.ts';
import { READING_MS, type Remark, type RunScreen } from './run-screen.ts';

export interface ReportOptions {
  readonly desk: Pick<Desk, 'unit' | 'clock'>;
  readonly screen: Pick<RunScreen, 'say' | 'showSums'>;
  readonly isOn: () => boolean;
}

/** The most important first. */
const ERROR_TONES: readonly ErrorTone[] = ['visit', 'error'];

/** Tells the player about a run: its sums, the reason for its end, and all news after that. */
export class Report {
  readonly #options: ReportOptions;
  #run = 0;
  #bets = 0;
  #unknown = 0;
  #profits = new Map<string, number>();
  #ending: Remark = { text: '' };
  /** The latest news since the end of the run. */
  #addition: Remark = { text: '' };
  /** By their texts. Those that last are repeated by the next run, if the player may not have read them. */
  readonly #warnings = new Map<string, Remark & { readonly lasts: boolean }>();
  #warnedAt = Number.NEGATIVE_INFINITY;
  /** The last message about the end of the run. */
  #told = '';

  constructor(options: ReportOptions) {
    this.#options = options;
  }

  begin(run: number, isResumed: boolean): void {
    const { desk, screen } = this.#options;
    this.#run = run;
    this.#addition = { text: '' };
    for (const [text, { lasts }] of this.#warnings) if (!lasts) this.#warnings.delete(text);
    if (isResumed) return;
    this.#bets = this.#unknown = 0;
    this.#profits.clear();
    // The player may have pressed Start before reading the last warning, so the next run repeats it.
    if (since(this.#warnedAt, desk.clock) > READING_MS) this.#warnings.clear();
    screen.showSums('');
  }

  isOf(run: number): boolean {
    return run === this.#run;
  }

  /** `result`: null if no result is known. `unknown`: the number of bets without one. */
  count(result: Outcome | null, unknown: number): void {
    this.#bets += unknown;
    this.#unknown += unknown;
    if (result) {
      this.#bets += result.parts?.length ?? 1;
      const { payout, amount, currency } = result;
      this.#profits.set(currency, (this.#profits.get(currency) ?? 0) + payout - amount);
    }
    this.#options.screen.showSums(this.#sums());
  }

  #sums(): string {
    const { unit } = this.#options.desk;
    const parts = [...this.#profits].map(([currency, profit]) => unit.toDisplay(profit, currency));
    const unknown = this.#unknown > 0 ? ` (${this.#unknown} unknown)` : '';
    const bets = `${this.#bets} ${plural(this.#bets, 'bet')}${unknown}`;
    if (parts.includes(null)) return bets;
    const profit = parts.reduce<number>((sum, part) => sum + (part ?? 0), 0);
    return `${bets}, ${unit.formatProfit(profit)}`;
  }

  conclude(text: string, tone?: ErrorTone): void {
    this.#ending = { text, tone };
    this.#told = '';
    this.tellEnd();
  }

  /** Shows why the run has ended, with all warnings. Late answers may change the text. */
  tellEnd(): void {
    const { screen, isOn } = this.#options;
    if (isOn()) return;
    // A run may end for the reason of a warning.
    const warnings = [...this.#warnings.values()].filter(({ text }) => text !== this.#ending.text);
    const parts: readonly Remark[] = [this.#ending, ...warnings, this.#addition];
    const whole = parts
      .map(({ text }) => text)
      .filter((text) => text !== '')
      .map((text, place, { length }) => (place < length - 1 ? asSentence(text) : text))
      .join(' ');
    if (whole === this.#told) return;
    this.#told = whole;
    const tone = ERROR_TONES.find((one) => parts.some((part) => part.tone === one));
    screen.say(whole, tone);
  }

  /**
   * Shows a warning and repeats it at the end of the run, even if it is about a bet of an older run. `lasts`:
   * the warning still holds when the next run begins.
   */
  warn(text: string, tone: ErrorTone = 'error', lasts = true): void {
    const { desk, screen, isOn } = this.#options;
    this.#warnings.set(text, { text, tone, lasts });
    this.#warnedAt = desk.clock.now();
    if (isOn()) screen.say(text, tone);
    else this.tellEnd();
  }

  /** Adds news to the end of a run. If another run has begun, only errors are shown. */
  add(text: string, tone?: ErrorTone, ofRun = this.#run): void {
    if (this.isOf(ofRun)) {
      this.#addition = { text, tone };
      this.tellEnd();
    } else if (tone) this.#options.screen.say(text, tone);
  }
}
