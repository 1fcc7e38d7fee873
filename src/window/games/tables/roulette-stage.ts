import { element } from '../../dom.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { createRollHistory } from '../kit/roll-history.ts';
import { createRouletteBoard } from './roulette-board.ts';
import { getColor, type RoulettePlace } from './roulette-model.ts';
import { createRouletteWheel } from './roulette-wheel.ts';
import type { TableStage } from './table-game.ts';

/** The last numbers, the wheel, and the table with what belongs below it. */
export function createRouletteStage(
  tools: HTMLElement,
): TableStage<readonly [group: string, value: string], RoulettePlace, number> {
  const history = createRollHistory();
  const wheel = createRouletteWheel();
  const board = createRouletteBoard();
  return {
    elements: [
      history.element,
      element('div', { class: 'roulette-game' }, wheel.element, element('div', {}, board.element, tools)),
    ],
    picked: board.picked,
    show: board.show,
    lock: board.lock,
    draw(number, { multiplier, payout, winners }) {
      const worth = formatTimes(multiplier);
      wheel.land(number, { multiplier: worth, payout, isWin: multiplier > 1 });
      board.mark(number, winners);
      const pill = history.add(String(number), multiplier === 1 ? null : multiplier > 1);
      pill.dataset.color = getColor(number)!;
      pill.title = `${number}: ${worth}`;
    },
  };
}
