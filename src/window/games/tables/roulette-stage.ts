import { element } from '../../dom.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { createRollHistory } from '../kit/roll-history.ts';
import type { RouletteStake } from './roulette-answer.ts';
import { createRouletteBoard, type RouletteBoard } from './roulette-board.ts';
import { getColor } from './roulette-model.ts';
import { createRouletteWheel } from './roulette-wheel.ts';

export interface RouletteStage {
  readonly elements: readonly HTMLElement[];
  readonly board: RouletteBoard;
  turn(result: {
    readonly number: number;
    readonly multiplier: number;
    readonly payout: string;
    readonly stakes: readonly RouletteStake[];
  }): void;
}

/** The last numbers, the wheel, and the table with what belongs below it. */
export function createRouletteStage(tools: HTMLElement): RouletteStage {
  const history = createRollHistory();
  const wheel = createRouletteWheel();
  const board = createRouletteBoard();
  return {
    elements: [
      history.element,
      element('div', { class: 'roulette-game' }, wheel.element, element('div', {}, board.element, tools)),
    ],
    board,
    turn({ number, multiplier, payout, stakes }) {
      const worth = formatTimes(multiplier);
      wheel.land(number, { multiplier: worth, payout, isWin: multiplier > 1 });
      board.mark(number, stakes);
      const pill = history.add(String(number), multiplier === 1 ? null : multiplier > 1);
      pill.dataset.color = getColor(number)!;
      pill.title = `${number}: ${worth}`;
    },
  };
}
