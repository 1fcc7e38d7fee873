/*
 * Rolls from 0 to 100 in steps of 0.01 and pays if the roll lies inside or outside the chosen
 * bounds. The pay is 9900 divided by the number of winning rolls, so checks and counts are done in
 * whole hundredths. The rules for the bounds in `choose` keep that number above 0 in `settle`.
 */
import { drawBelow } from '../fair.ts';
import { game, invalid, readNumber, readWord } from '../game.ts';

const MODES = ['rollBetween', 'rollOutside', 'rollBetweenTwo'] as const;

interface Choice {
  readonly condition: (typeof MODES)[number];
  /** The bounds of one or two ranges, in ascending order. */
  readonly targets: readonly number[];
}

/**
 * Rounding is needed for exact comparisons: 0.29 * 100 is slightly below 29 in floating point.
 */
const cents = (value: number) => Math.round(value * 100);

export const primedice = game<Choice, number>({
  title: 'Primedice',
  path: 'primedice-x/bet',
  identified: true,
  fields: ['condition', 'target1', 'target2', 'target3', 'target4'],
  example: { condition: 'rollOutside', target1: 25, target2: 75 },
  choose(fields) {
    const condition = readWord(fields, 'condition', MODES);
    const names = ['target1', 'target2', 'target3', 'target4'];
    const used = condition === 'rollBetweenTwo' ? 4 : 2;
    // Null and undefined both count as not given; a 0 is refused.
    const needless = names.slice(used).find((name) => (fields[name] ?? null) !== null);
    if (needless) throw invalid(needless, `null with ${condition}`);
    const targets = names.slice(0, used).map((name) => readNumber(fields, name, 0.01, 99.99, 2));
    // At least one roll must win between the bounds of a range.
    const gaps = [2, 1, 2];
    // Place 0 compares `target2` with `target1`, hence the `place + 2` in the refusal. Bounds 20
    // and 20.02 leave 20.01 to win, while a second range may start just 0.01 after the first one
    // ends.
    targets.slice(1).forEach((target, place) => {
      const gap = gaps[place] ?? 0;
      if (cents(target) - cents(targets[place] ?? 0) < gap) {
        throw invalid(`target${place + 2}`, `at least ${gap / 100} above the target before it`);
      }
    });
    return { condition, targets };
  },
  draw: (_, draw) => drawBelow(draw, 10001) / 100,
  settle({ condition, targets }, result) {
    const [a = 0, b = 0, c = 0, d = 0] = targets.map(cents);
    const roll = cents(result);
    // The bounds themselves lose, here and in `rollOutside`.
    const inside = (low: number, high: number) => low < roll && roll < high;
    // The three entries are computed, then one is taken by condition. Outside 25 and 75, 2500
    // rolls lie below and 2500 above, so the count is 5000 and a win pays 1.98.
    const { won, count } = {
      rollBetween: { won: inside(a, b), count: b - a - 1 },
      rollOutside: { won: roll < a || roll > b, count: 10000 - (b - a) },
      rollBetweenTwo: { won: inside(a, b) || inside(c, d), count: b - a + d - c - 2 },
    }[condition];
    // Targets that the condition does not use are reported as null.
    const [target1, target2, target3 = null, target4 = null] = targets;
    return {
      multiplier: won ? Number((9900 / count).toFixed(7)) : 0,
      state: { result, condition, target1, target2, target3, target4 },
    };
  },
});
