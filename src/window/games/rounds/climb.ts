import { clamp } from '../../../common/clamp.ts';
import { isStill } from '../kit/motion.ts';

/** The casino tells the height a few times a second; at most this long a gap is drawn as a movement. */
const LONGEST_GAP_MS = 400;
/** A little slower than the ticks come, so that the curve never stands still between them. */
const EASE = 1.15;

export interface Climb {
  /** The multiplier has grown to this. */
  to(multiplier: number): void;
  /** It stands here now. */
  set(multiplier: number): void;
  stop(): void;
}

/**
 * Brings the curve from tick to tick at the screen's own pace. It follows what the casino has told and never runs
 * ahead of it: a curve that has broken may not have been higher a moment before.
 */
export function createClimb(draw: (multiplier: number) => void): Climb {
  let shown = 0;
  let from = 0;
  let target = 0;
  let beganAt = 0;
  let lasts = 0;
  let frame = 0;

  function step(now: number): void {
    const part = clamp((now - beganAt) / lasts, 0, 1);
    shown = from + (target - from) * part;
    frame = part < 1 ? requestAnimationFrame(step) : 0;
    draw(Math.exp(shown));
  }
  const stop = () => {
    cancelAnimationFrame(frame);
    frame = 0;
  };

  return {
    to(multiplier) {
      const now = performance.now();
      lasts = isStill() ? 1 : Math.max(1, Math.min(now - beganAt, LONGEST_GAP_MS) * EASE);
      from = shown;
      target = Math.log(multiplier);
      beganAt = now;
      frame ||= requestAnimationFrame(step);
    },
    set(multiplier) {
      stop();
      shown = target = Math.log(multiplier);
      beganAt = performance.now();
      draw(multiplier);
    },
    stop,
  };
}
