import { element } from '../../dom.ts';
import type { DifficultyRounds } from '../kit/controls/difficulty-rounds.ts';
import { createRoundButtons } from '../kit/controls/round-buttons.ts';
import { formatGrouped } from '../kit/multipliers.ts';
import { createBalloon } from './balloon.ts';
import type { Pumping } from './model.ts';

export interface PumpStage {
  readonly elements: readonly Element[];
  /** Shows a result, or without one the player's choice. */
  draw(pumping?: Pumping): void;
}

/** The balloon with its pump, and a button for each number of strokes. */
export function createPumpStage(way: DifficultyRounds, summary: HTMLElement): PumpStage {
  const info = element('div', { id: 'pumpInfo', class: 'muted' });
  const balloon = createBalloon();
  const targets = createRoundButtons(way, {
    class: 'pump-targets',
    buttonClass: 'pump-target number',
    title: (round) => `Round ${round}`,
    content: (worth) => [formatGrouped(worth)],
    picked: () => draw(),
  });

  function draw(pumping?: Pumping): void {
    const pays = way.pays();
    const strokes = !pumping ? way.rounds : pumping.won ? pumping.reached : pumping.popPoint;
    summary.textContent = way.summary();
    info.textContent = describe(way.rounds, pumping);
    targets.mark(pumping && { reached: pumping.reached, end: pumping.won ? 0 : pumping.popPoint });
    balloon.show(strokes / pays.length, formatGrouped(pumping?.worth || pays[way.rounds - 1]!), pumping?.won);
  }

  draw();
  return { elements: [balloon.element, info, targets.element], draw };
}

function describe(target: number, pumping?: Pumping): string {
  if (!pumping) return `Pump ${target === 1 ? 'once' : `${target} times`} before it pops`;
  const { won, popPoint, reached, worth } = pumping;
  const end = won ? `Reached: ${reached}` : `Pop point: ${popPoint} | Reached: ${reached}`;
  return `${end} | Multiplier: ${formatGrouped(worth)}`;
}
