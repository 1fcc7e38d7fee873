import { trimZeros } from '../../../common/money/decimal.ts';
import { normalizeCurrency } from '../../../common/replies.ts';
import { element } from '../../dom.ts';
import { checkSetting } from '../kit/driver.ts';
import { checkBox } from '../kit/fields.ts';
import type { Outcome } from '../kit/game.ts';
import { generationGame } from '../kit/mount.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { shareOut } from './quote.ts';
import { readRoulette } from './roulette-answer.ts';
import {
  createRouletteSlip,
  type Groups,
  getColor,
  groupStakes,
  labelOf,
  quoteRoulette,
  type RouletteQuote,
  type RouletteSlipEntry,
  rouletteModel,
  winningValues,
} from './roulette-model.ts';
import { createRouletteStage } from './roulette-stage.ts';
import { createSlipControls } from './slip-controls.ts';
import { createTableSlip } from './table-slip.ts';
import { usdText } from './usd.ts';

interface RouletteChoices {
  readonly entries: readonly RouletteSlipEntry[];
  readonly quote: RouletteQuote;
  readonly stopsOnWin: boolean;
}

interface RouletteResult extends Outcome, RouletteChoices {
  readonly number: number;
  /** The bets of the slip that have won. */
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

  build(screen, { unit }) {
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
        return quote.valid ? { entries: slip.entries(), quote, stopsOnWin: stopWin.input.checked } : null;
      },
      whyNot: () => slip.quote().error,
      request: ({ quote }, { amount, currency, identifier }) => ({
        currency,
        identifier,
        ...groupStakes(shareOut(quote.allocations, amount)),
      }),
      read(bet, basics, choices, request) {
        const number = readRoulette(bet, request as Groups);
        if (number === null || normalizeCurrency(bet.currency) !== basics.currency) return null;
        const winners = winningValues(choices.entries, number);
        return { ...basics, ...choices, number, winners, side: basics.multiplier >= 1 ? 'win' : 'loss' };
      },
      row: ({ number, entries, quote, multiplier, amount, payout, currency, winners, stopsOnWin }) => {
        const color = getColor(number)!;
        const bets = element('span', {}, entries.map(({ value }) => labelOf(value)).join(', '));
        bets.title = quote.allocations
          .map((one) => `${one.value}: ${usdText(one.usd)} → ${one.amount} ${currency.toUpperCase()}`)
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
