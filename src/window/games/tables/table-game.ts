import { getGame } from '../../../common/games.ts';
import type { Fields } from '../../../common/json.ts';
import { trimZeros } from '../../../common/money/decimal.ts';
import { formatCoins } from '../../../common/money/wallet.ts';
import { normalizeCurrency } from '../../../common/replies.ts';
import type { Signal } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import type { Outcome } from '../kit/bet.ts';
import { checkBox } from '../kit/controls/fields.ts';
import { checkSetting } from '../kit/driver.ts';
import { type GameModule, strictGame } from '../kit/loops/mount.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { multiplierPill } from '../kit/roll-history.ts';
import { type Allocation, type SlipQuote, shareOut } from './quote.ts';
import type { Place, SlipEntry } from './slip.ts';
import { createSlipControls } from './slip-controls.ts';
import { createTableSlip, type SlipModel } from './table-slip.ts';
import type { TableStake } from './table-stake.ts';
import { usdText } from './usd.ts';

/** Describes a game with chips. `Drawn` is the casino's result: a number, or two hands of cards. */
export interface TableGame<Key extends readonly string[], P extends Place, Sent extends object, Drawn> {
  readonly id: string;
  readonly model: SlipModel<Key, P>;
  /** Returns the name of a place on the table. */
  readonly labelOf: (value: string) => string;
  /** Returns the stakes in the form of the casino's request. */
  readonly list: (allocations: readonly Allocation<P>[]) => Sent;
  /** Reads the result from an answer. Null: the answer is not valid for these stakes. */
  readonly read: (
    bet: Fields,
    sent: Sent,
  ) => { readonly drawn: Drawn; readonly stakes: readonly TableStake[] } | null;
  readonly wins: (value: string, drawn: Drawn) => boolean;
  /** Whether this result returns the stakes if no place has won. */
  readonly isPush?: (drawn: Drawn) => boolean;
  /** Returns the result as a short text. `mark` contains the attributes that decide its colour. */
  readonly tell: (drawn: Drawn) => {
    readonly text: string;
    readonly mark: Readonly<Record<`data-${string}`, string>>;
  };
  /** The last results above the table show the multiplier too. */
  readonly listsMultiplier?: true;
  /** `tools` belong below the table. */
  readonly createStage: (tools: HTMLElement) => TableStage<Key, P, Drawn>;
}

export interface TableStage<Key extends readonly string[], P extends Place, Drawn> {
  readonly elements: readonly HTMLElement[];
  /** The player has clicked a place for chips. */
  readonly picked: Signal<Key>;
  /** Lays the chips of a slip on the table. */
  show(entries: readonly SlipEntry<P>[]): void;
  lock(isLocked: boolean): void;
  draw(drawn: Drawn, worth: TableWorth): void;
}

/** The payout of a bet. */
export interface TableWorth {
  readonly multiplier: number;
  /** With its unit. */
  readonly payout: string;
  /** The places that have won. */
  readonly winners: readonly string[];
}

interface TableChoices<P extends Place> {
  readonly quote: SlipQuote<P>;
  readonly usdRate: number | null;
  readonly stopsOnWin: boolean;
}

interface TableResult<P extends Place, Drawn> extends Outcome, TableChoices<P> {
  readonly drawn: Drawn;
  readonly stakes: readonly TableStake[];
  readonly winners: readonly string[];
}

export function tableGame<Key extends readonly string[], P extends Place, Sent extends object, Drawn>(
  table: TableGame<Key, P, Sent, Drawn>,
): GameModule {
  return strictGame<TableChoices<P>, TableResult<P, Drawn>>({
    id: table.id,
    columns: ['BetId', 'Result', 'Selections', 'Multiplier', 'Bet Size', 'Payout'],
    gridClass: 'table-results-grid',
    amount: { limitsIn: 'USD' },
    advice: 'Check the chips on the table.',

    build(screen, { unit, code }) {
      const slip = createTableSlip(table.model, unit, screen, code);
      const controls = createSlipControls(table.id, slip, unit);
      const stage = table.createStage(controls.tools);
      const stopWin = checkBox(`${table.id}StopWin`, 'Stop To Win');
      screen.history.element.ariaLabel = `Recent ${getGame(table.id)!.title} results, newest first`;
      screen.stage.classList.add(`${table.id}-stage`);
      screen.stage.append(...stage.elements);
      screen.replaceAmount(...controls.rows);
      screen.addStopRule(stopWin.row);

      const showSlip = () => {
        stage.show(slip.entries());
        stage.lock(slip.isLocked);
      };
      stage.picked.listen((place) => slip.lay(...place));
      slip.changed.listen(showSlip);
      showSlip();

      return {
        stakes: slip.stakes,
        settings: { chips: slip.setting, stopToWin: checkSetting(stopWin.input) },
        running: slip.setRunning,
        choices() {
          const quote = slip.quote();
          // A script sets its own stakes, so the chips on the table need not be valid.
          if (!quote.valid && !code.isActive()) return null;
          return { quote, usdRate: unit.usdRate, stopsOnWin: stopWin.input.checked };
        },
        whyNot: () => slip.quote().error,
        request: ({ quote }, { amount, currency, identifier }) => ({
          currency,
          identifier,
          ...table.list(shareOut(quote.allocations, amount)),
        }),
        read(bet, basics, choices, request) {
          const answer = table.read(bet, request as Sent);
          if (!answer || normalizeCurrency(bet.currency) !== basics.currency) return null;
          const { drawn, stakes } = answer;
          const winners = stakes.map(({ value }) => value).filter((value) => table.wins(value, drawn));
          const isPush = winners.length === 0 && table.isPush?.(drawn);
          const side = isPush ? 'tie' : basics.multiplier >= 1 ? 'win' : 'loss';
          return { ...basics, ...choices, drawn, stakes, winners, side };
        },
        row({ drawn, stakes, usdRate, multiplier, amount, payout, currency }) {
          const { text, mark } = table.tell(drawn);
          const bets = element('span', {}, stakes.map(({ value }) => table.labelOf(value)).join(', '));
          bets.title = stakes
            .map(
              (one) =>
                `${one.value}: ${worth(one.amount, usdRate)}${trimZeros(formatCoins(one.amount, currency))}`,
            )
            .join('\n');
          return [
            element('span', {}, element('span', { class: `${table.id}-result`, ...mark }, text)),
            bets,
            formatTimes(multiplier),
            // Beside the dollars of the chips, the display unit would be a third currency in the window.
            formatCoins(amount, currency),
            formatCoins(payout, currency),
          ];
        },
        localRule: ({ stopsOnWin, winners }) => ({ enabled: stopsOnWin, matched: winners.length > 0 }),
        draw({ drawn, multiplier, payout, currency, winners }) {
          stage.draw(drawn, { multiplier, payout: trimZeros(formatCoins(payout, currency)), winners });
        },
        pill({ drawn, multiplier }) {
          const { text, mark } = table.tell(drawn);
          const paid = multiplierPill(multiplier);
          return {
            ...paid,
            text: table.listsMultiplier ? `${text} ${paid.text}` : text,
            data: mark,
            title: `${text}: ${paid.text}`,
          };
        },
      };
    },
  });
}

/** Returns for example "$0.5 → ", or nothing without a rate. */
function worth(amount: number, usdRate: number | null): string {
  return usdRate === null ? '' : `${usdText(amount * usdRate)} → `;
}
