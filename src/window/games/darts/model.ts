import type { Level } from '../../../common/choices.ts';
import { clamp } from '../../../common/clamp.ts';

export interface DartsBoard {
  /** In ascending order. */
  readonly multipliers: readonly number[];
  /** The width of the ring and the radius of the bull. The whole board has the radius `RADIUS`. */
  readonly ring: number;
  readonly bull: number;
}

export const BOARDS: Readonly<Record<Level, DartsBoard>> = {
  easy: { multipliers: [0.5, 0.8, 1.2, 1.5, 2.7, 8.5], ring: 28, bull: 30 },
  medium: { multipliers: [0.4, 0.6, 1.3, 3.1, 6, 16], ring: 19, bull: 24 },
  hard: { multipliers: [0.2, 0.5, 2.5, 3.6, 8.8, 63], ring: 13, bull: 16 },
  expert: { multipliers: [0.1, 0.5, 4.8, 9.6, 42, 500], ring: 6, bull: 6 },
};

/** One for each place in a board's `multipliers`. */
export const COLORS = ['#42596a', '#38bdf8', '#ffc600', '#ff8a1f', '#ff0044', '#b26bff'] as const;

export const RADIUS = 118;
export const SECTORS = 20;
const SECTOR = 360 / SECTORS;
/**
 * For each sector of the ring, the place of its multiplier in the board's list. The field between ring and
 * bull pays the lowest multiplier, and the bull pays the highest.
 */
const RING = [1, 2, 1, 3, 1, 2, 1, 3, 1, 4];

export function ringPlace(sector: number): number {
  return RING[sector % RING.length]!;
}

export interface Spot {
  readonly radius: number;
  /** Clockwise from the middle of the first sector. */
  readonly degrees: number;
}

/** Returns a spot that pays this multiplier, close to the casino's angle. Null: there is none. */
export function spotOf(level: Level, multiplier: number, rotation: number): Spot | null {
  const { multipliers, ring, bull } = BOARDS[level];
  const place = multipliers.indexOf(multiplier);
  if (place < 0) return null;
  const degrees = rotation % 360;
  if (place === multipliers.length - 1) return { radius: bull * 0.4, degrees };
  // The dart keeps away from the edges, so that everybody sees which field it has hit.
  if (place === 0) return { radius: bull + (RADIUS - ring - bull) * (0.25 + (degrees % 50) / 100), degrees };
  const awayFrom = (sector: number) => ((degrees - sector * SECTOR + 540) % 360) - 180;
  const sectors = Array.from({ length: SECTORS }, (_, sector) => sector).filter(
    (sector) => ringPlace(sector) === place,
  );
  const nearest = sectors.reduce((a, b) => (Math.abs(awayFrom(b)) < Math.abs(awayFrom(a)) ? b : a));
  const beside = clamp(awayFrom(nearest), -SECTOR / 3, SECTOR / 3);
  return { radius: RADIUS - ring / 2, degrees: nearest * SECTOR + beside };
}
