import type { Clock } from '../../../common/clock.ts';
import { redrawPause } from '../../redraw-pause.ts';

/** Queues a change to the page. It is drawn at once, or a little later together with others. */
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
    // If the clock was set back by hours, the page must not wait that long.
    const pause = Math.min(redrawPause(), drawnAt + redrawPause() - clock.now());
    // The microtask draws all changes of one result together: the stage, the row and more.
    if (pause <= 0) queueMicrotask(stroke);
    else clock.after(pause, stroke);
  };
}
