import {
  type ExactFraction,
  isLess,
  multiply,
  readDecimal,
  unitsToText,
} from '../../../common/money/decimal.ts';
import { DIFFICULTIES, type Difficulty, MOST_ROLLS, SNAKES_DIFFICULTIES } from './model.ts';

/** A way to reach a multiplier. `factors` has the multiplier of the tile that each roll must meet. */
export interface SnakesPlan extends ExactFraction {
  readonly difficulty: Difficulty;
  readonly rollCount: number;
  readonly factors: readonly number[];
  /** The exact product, for example "1.5116544". */
  readonly multiplierText: string;
}

interface Way extends ExactFraction {
  readonly factors: readonly number[];
}

const ONE = { numerator: 1n, denominator: 1n };
const LARGEST_SCALE = 100;

/**
 * Finds the smallest multiplier that reaches the target, or equals it if `isExact`. If there are several
 * ways, the one with the fewest rolls wins, and then the easiest board. `difficulty` and `rollCount` limit
 * the search.
 */
export function snakesFindPlan(
  target: string,
  isExact: boolean,
  difficulty?: Difficulty,
  rollCount?: number,
): SnakesPlan | null {
  const wanted = readDecimal(target.replace(',', '.'), LARGEST_SCALE);
  if (typeof wanted === 'string' || isLess(wanted, ONE)) return null;
  let best: (Way & { readonly difficulty: Difficulty }) | null = null;
  for (const name of difficulty ? [difficulty] : DIFFICULTIES) {
    for (const way of waysFrom(name)) {
      if (rollCount !== undefined && way.factors.length !== rollCount) continue;
      if (isLess(way, wanted) || (isExact && isLess(wanted, way))) continue;
      if (!best || isBetter(way, best)) best = { ...way, difficulty: name };
    }
  }
  if (!best) return null;
  const { length } = best.factors;
  return { ...best, rollCount: length, multiplierText: unitsToText(best.numerator, 2 * length) };
}

function isBetter(way: Way, best: Way): boolean {
  return isLess(way, best) || (!isLess(best, way) && way.factors.length < best.factors.length);
}

/** Yields all sequences of tiles that a bet can meet, each one before its continuations. */
function* waysFrom(
  difficulty: Difficulty,
  before: Way = { ...ONE, factors: [] },
): Generator<Way, void, undefined> {
  if (before.factors.length === MOST_ROLLS) return;
  const { factors, laterLeast } = SNAKES_DIFFICULTIES[difficulty];
  const isFirst = before.factors.length === 0;
  for (const factor of isFirst ? factors : [...factors.slice(0, -1), laterLeast]) {
    const hundredths = { numerator: BigInt(Math.round(factor * 100)), denominator: 100n };
    const way = { ...multiply(before, hundredths), factors: [...before.factors, factor] };
    yield way;
    yield* waysFrom(difficulty, way);
  }
}
