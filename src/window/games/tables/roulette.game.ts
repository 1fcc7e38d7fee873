import { trimZeros } from '../../../common/money/decimal.ts';
import { normalizeCurrency } from '../../../common/replies.ts';
import { element } from '../../dom.ts';
import { checkSetting } from '../kit/driver.ts';
import { checkBox } from '../kit/fields.ts';
import type { Outcome } from '../kit/game.ts';
import { generationGame } from '../kit/mount.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { shareOut } from './quote.ts';
import { type RouletteStake, readRoulette } from './roulette-answer.ts';
import {
  createRouletteSlip,
  type Groups,
  getColor,
  groupStakes,
  labelOf,
  quoteRoulette,
  type RouletteQuote,
  rouletteModel,
  winningValues,
} from './roulette-model.ts';
import { createRouletteStage } from './roulette-stage.ts';
import { createSlipControls } from './slip-controls.ts';
import { createTableSlip } from './table-slip.ts';
import { usdText } from './usd.ts';

interface RouletteChoices {
  readonly quote: RouletteQuote;
  readonly usdRate: number | null;
  readonly stopsOnWin: boolean;
}

interface RouletteResult extends Outcome, RouletteChoices {
  readonly number: number;
  readonly stakes: readonly RouletteStake[];
  /** The places that have won. */
  readonly winners: readonly string[];
}

globalThis.VornRouletteModel = rouletteModel;

export const game = generationGame<RouletteChoices, RouletteResult>({
  id: 'roulette',
  columns: ['BetId', 'Result', 'Selections', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'roulette-results-grid',
  plainStake: 'unchanged',
  checksAtStart: true,
  texts: {
    noToken: 'API key unavailable.',
    input: 'Check the chips on the table.',
    request: 'Roulette request failed. Stopped.',
  },

  build(screen, { unit, code }) {
    const slip = createTableSlip(
      {
        createSlip: createRouletteSlip,
        quote: quoteRoulette,
        keyOf: ({ group, value }) => [group, value] as const,
      },
      unit,
      screen,
    );
    const controls = createSlipControls('roulette', slip, unit);
    const stage = createRouletteStage(controls.tools);
    const stopWin = checkBox('rouletteStopWin', 'Stop To Win');
    screen.stage.classList.add('roulette-stage');
    screen.stage.append(...stage.elements);
    screen.replaceAmount(...controls.rows);
    screen.addStopRule(stopWin.row);

    const { board } = stage;
    const showSlip = () => {
      board.show(slip.entries());
      board.lock(slip.isLocked);
    };
    board.picked.listen(({ group, value }) => slip.lay(group, value));
    slip.changed.listen(showSlip);
    showSlip();

    return {
      stakes: slip.stakes,
      settings: { chips: slip.setting, stopToWin: checkSetting(stopWin.input) },
      running: slip.setRunning,
      choices() {
        const quote = slip.quote();
        // A script names its own stakes, whatever lies on the table.
        if (!quote.valid && !code.isActive()) return null;
        return { quote, usdRate: unit.usdRate, stopsOnWin: stopWin.input.checked };
      },
      whyNot: () => slip.quote().error,
      request: ({ quote }, { amount, currency, identifier }) => ({
        currency,
        identifier,
        ...groupStakes(shareOut(quote.allocations, amount)),
      }),
      read(bet, basics, choices, request) {
        const answer = readRoulette(bet, request as Groups);
        if (!answer || normalizeCurrency(bet.currency) !== basics.currency) return null;
        const winners = winningValues(answer.stakes, answer.number);
        return { ...basics, ...choices, ...answer, winners, side: basics.multiplier >= 1 ? 'win' : 'loss' };
      },
      row({ number, stakes, usdRate, multiplier, amount, payout, currency, winners, stopsOnWin }) {
        const color = getColor(number)!;
        const bets = element('span', {}, stakes.map(({ value }) => labelOf(value)).join(', '));
        bets.title = stakes
          .map((one) => `${one.value}: ${worth(one.amount, usdRate)}${one.amount} ${currency.toUpperCase()}`)
          .join('\n');
        return {
          cells: [
            element('span', { class: 'roulette-result', 'data-color': color }, String(number)),
            bets,
            formatTimes(multiplier),
            unit.formatMoneyCell(amount, currency),
            unit.formatMoneyCell(payout, currency),
          ],
          data: {
            targetHit: winners.length > 0 ? '1' : '0',
            payoutMultiplier: String(multiplier),
            result: String(number),
            stopWin: stopsOnWin ? '1' : '0',
            color,
          },
        };
      },
      localRule: ({ stopsOnWin, winners }) => ({ enabled: stopsOnWin, matched: winners.length > 0 }),
      draw({ currency, ...result }) {
        const [payout = '', name] = unit.formatMoneyCell(result.payout, currency).split(' ');
        stage.turn({ ...result, payout: `${trimZeros(payout)} ${name}` });
      },
    };
  },
});

/** "$0.5 → ", as far as a rate is known. */
function worth(amount: number, usdRate: number | null): string {
  return usdRate === null ? '' : `${usdText(amount * usdRate)} → `;
}
