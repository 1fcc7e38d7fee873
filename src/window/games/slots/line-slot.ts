import { clamp } from '../../../common/clamp.ts';
import { refuse, typedText, writeField } from '../../typing.ts';
import type { Outcome, Stake } from '../kit/bet.ts';
import { field, numberInput } from '../kit/controls/fields.ts';
import { createPayoutStop } from '../kit/controls/payout-stop.ts';
import { numberSetting } from '../kit/driver.ts';
import { type GameModule, intervalGame } from '../kit/loops/mount.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { createCabinet } from './cabinet.ts';
import { createNaming, layOut, rowsOf, type Symbols } from './picture.ts';
import { readSlotBet, type SlotBet } from './rounds.ts';

interface LineChoices {
  readonly lines: number;
}

type LineResult = Outcome & LineChoices & SlotBet;

interface LineSlot {
  readonly id: string;
  readonly symbols: Symbols;
  /** Returns the body of a bet. */
  readonly request: (choices: LineChoices, stake: Stake) => object;
}

const MOST_LINES = 20;
const DEFAULT_LINES = 10;

/** Reads "7.9" as 7 lines. Returns the default if the text has no number. */
export function readLines(text: string): number {
  const lines = Number.parseInt(text, 10);
  return Number.isNaN(lines) ? DEFAULT_LINES : clamp(lines, 1, MOST_LINES);
}

/** A slot whose answer contains the spin and all its free spins. */
export function lineSlot({ id, symbols, request }: LineSlot): GameModule {
  return intervalGame<LineChoices, LineResult>({
    id,
    columns: ['BetId', 'Lines', 'Scatter', 'Bonus', 'Multiplier', 'Bet Size', 'Payout'],
    gridClass: 'tome-results-grid',
    amount: { id: 'tomeAmount' },

    build(screen, { unit }) {
      const lines = numberInput({ id: 'tomeLines', value: DEFAULT_LINES, min: 1, max: MOST_LINES, step: 1 });
      lines.addEventListener('change', () => {
        writeField(lines, String(readLines(typedText(lines))));
        refuse(lines, '');
      });
      const stop = createPayoutStop('tomeStopPayout');
      const cabinet = createCabinet(id, layOut([], 0, symbols), symbols.scatter);
      const nameOf = createNaming(symbols.regular);
      screen.stage.classList.add('slot-stage', 'line-slot-stage');
      screen.stage.append(...cabinet.elements);
      screen.addControl(field('Lines', lines));
      screen.addStopRule(stop.row);

      return {
        settings: { lines: numberSetting(lines), stopPayout: stop.setting },
        choices: () => ({ lines: readLines(typedText(lines)) }),
        request,
        read: (bet, basics, _choices, sent) => ({
          ...basics,
          lines: linesOf(sent),
          ...readSlotBet(bet.state),
          side: basics.multiplier > 0 ? 'win' : 'loss',
        }),
        row: ({ lines: played, scatters, bonus, multiplier, amount, payout, currency }) => [
          String(played),
          String(scatters),
          String(bonus),
          formatTimes(multiplier),
          unit.formatMoneyCell(amount, currency),
          unit.formatMoneyCell(payout, currency),
        ],
        localRule: ({ multiplier }) => stop.judge(multiplier),
        draw({ rounds: [first, ...free], multiplier }) {
          const wins = (first?.wins ?? []).map((win) => ({ ...win, symbol: nameOf(win.symbol) }));
          cabinet.spin(layOut(wins, first?.scatters ?? 0, symbols), wins.map(rowsOf));
          cabinet.pay(multiplier);
          if (free.length === 0) return;
          const brought = free.reduce((sum, round) => sum + round.multiplier, 0);
          cabinet.countFreeSpins(
            `Last free spins: ${formatTimes(brought)}`,
            free.map((round, i) => ({
              text: String(i + 1),
              isLit: round.multiplier > 0,
              title: formatTimes(round.multiplier),
            })),
          );
        },
      };
    },
  });
}

/** Returns the lines that were sent. A user script may have changed them. */
function linesOf(request: object): number {
  const { variables = request } = request as { readonly variables?: object };
  return (variables as LineChoices).lines;
}
