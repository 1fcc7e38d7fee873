import { element } from '../../dom.ts';
import { arrive, createPace } from '../kit/motion.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { createSnakeBoard } from './board.ts';
import type { SnakeChoices } from './controls.ts';
import { createDie } from './die.ts';
import { type Dice, SNAKES_DIFFICULTIES } from './model.ts';

export interface SnakeStage {
  readonly elements: readonly HTMLElement[];
  /** Shows the choices for the next bet. */
  reset(choices: SnakeChoices): void;
  show(result: SnakeShown): void;
}

export interface SnakeShown extends SnakeChoices {
  readonly multiplier: number;
  readonly played: readonly Dice[];
  readonly reached: number;
  readonly isTargetHit: boolean;
}

const ROLLING = { rotate: ['-200deg', '0deg'], scale: [0.6, 1.1, 1] };
const ROLLING_MS = 220;

export function createSnakeStage(summary: HTMLElement): SnakeStage {
  const dice = [createDie('snakeDie1'), createDie('snakeDie2')] as const;
  const reached = element('span', { id: 'snakeReached', class: 'snake-reached number' });
  const status = element('div', { class: 'snake-status' });
  const pace = createPace(ROLLING_MS);
  const board = createSnakeBoard(
    element(
      'div',
      { class: 'snake-center' },
      element('div', { class: 'snake-dice' }, ...dice.map((die) => die.element)),
      element('span', { class: 'snake-caption' }, 'Reached'),
      reached,
      status,
    ),
  );

  const showReached = (multiplier: number, look: 'hit' | 'miss' | null) => {
    reached.textContent = formatTimes(multiplier);
    for (const name of ['hit', 'miss']) reached.classList.toggle(name, name === look);
  };

  return {
    elements: [board.element],
    reset({ difficulty, rollCount, target }) {
      const wanted = target >= 1 ? ` · Target ${formatTimes(target)}` : '';
      summary.textContent = `${SNAKES_DIFFICULTIES[difficulty].name} · ${rollCount} rolls${wanted}`;
      board.reset(difficulty);
      for (const die of dice) die.show(null);
      showReached(1, null);
      status.textContent = '';
    },
    show({ difficulty, rollCount, target, multiplier, played, reached: best, isTargetHit }) {
      const isWon = multiplier > 0;
      const rolls = `${played.length}/${rollCount} rolls`;
      summary.textContent = `${SNAKES_DIFFICULTIES[difficulty].name} · ${rolls} · Target ${formatTimes(target)}`;
      board.move(difficulty, played, isWon);
      for (const [i, die] of dice.entries()) {
        die.show(played.at(-1)![i]!);
        arrive(die.element, ROLLING, pace());
      }
      showReached(best, isWon ? 'hit' : 'miss');
      status.textContent = !isWon ? '' : isTargetHit ? 'Target hit!' : 'Below target.';
    },
  };
}
