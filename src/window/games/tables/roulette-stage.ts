import { element } from '../../dom.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { createRouletteBoard } from './roulette-board.ts';
import type { RoulettePlace } from './roulette-model.ts';
import { createRouletteWheel } from './roulette-wheel.ts';
import type { TableStage } from './table-game.ts';

/** Creates the wheel and the table. `tools` belong below the table. */
export function createRouletteStage(
  tools: HTMLElement,
): TableStage<readonly [group: string, value: string], RoulettePlace, number> {
  const wheel = createRouletteWheel();
  const board = createRouletteBoard();
  return {
    elements: [
      element('div', { class: 'roulette-game' }, wheel.element, element('div', {}, board.element, tools)),
    ],
    picked: board.picked,
    show: board.show,
    lock: board.lock,
    draw(number, { multiplier, payout, winners }) {
      wheel.land(number, { multiplier: formatTimes(multiplier), payout, isWin: multiplier > 1 });
      board.mark(number, winners);
    },
  };
}
