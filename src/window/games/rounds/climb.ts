import { clamp } from '../../../common/clamp.ts';
import { isStill } from '../kit/motion.ts';

/** The casino sends the multiplier several times a second. A longer gap doesn't slow the curve down. */
const LONGEST_GAP_MS = 400;
/** Each movement lasts a little longer than the gap between two ticks, so that the curve never stops. */
const EASE = 1.15;

export interface Climb {
  /** Moves the curve to a higher multiplier. */
  to(multiplier: number): void;
  /** Shows a multiplier at once, without a movement. */
  set(multiplier: number): void;
  stop(): void;
}

/**
 * Moves the curve smoothly from tick to tick. It never rises above the last multiplier from the casino,
 * because the round may already have crashed there.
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
