import type { Clock } from '../../../common/clock.ts';
import { drawingRest } from '../../rest.ts';

/** Queues what is to be drawn. After a rest it is drawn at once, else together with what follows. */
export type DrawSoon = (draw: () => void) => void;

export function drawInStrokes(clock: Clock): DrawSoon {
  let queue: (() => void)[] = [];
  let drawnAt = Number.NEGATIVE_INFINITY;
  const stroke = () => {
    const draws = queue;
    queue = [];
    drawnAt = clock.now();
    for (const draw of draws) {
      try {
        draw();
      } catch (error) {
        console.error('[VORN DRAW]', error);
      }
    }
  };
  return (draw) => {
    queue.push(draw);
    if (queue.length > 1) return;
    // The computer's clock may have been set back by hours meanwhile, and the page would stand still for as long.
    const rest = Math.min(drawingRest(), drawnAt + drawingRest() - clock.now());
    // One result changes the stage, its row and more: what belongs together is drawn together.
    if (rest <= 0) queueMicrotask(stroke);
    else clock.after(rest, stroke);
  };
}
