import { leastOf } from '../../../common/challenges/judge.ts';
import { challengeSetup, hasRolled, wantedRolls } from '../kit/challenge.ts';
import { analyze, END, primediceModel, RETURN } from './model.ts';

/** The multiplier of the easiest bet. */
const LEAST_MULTIPLIER = 1.0102;

/** Finds the easiest range that pays the wanted multiplier and wins with all wanted rolls. */
export const setupFor = challengeSetup(
  { goals: ['multiplier', 'result', 'resultsAny'] },
  ({ stop }, pays) => {
    const rolls = wantedRolls(stop);
    const width = Math.floor(RETURN / Math.max(LEAST_MULTIPLIER, leastOf(stop.multiplier)) + 1e-9);
    const range = [
      // Tries the middle of the scale first, and then a range that ends at the highest wanted roll.
      ...[(END - width) >> 1, Math.max(1, ...rolls.map((roll) => roll - width))].map((start) =>
        between(start, start + width + 1),
      ),
      ...[1, ...rolls.map((roll) => roll + 1)].map((start) => outside(start, start + END - width)),
    ]
      .map(analyze)
      .find(
        (one) =>
          one && pays(one.multiplier) && rolls.every((roll) => primediceModel.isWinningRoll(one, roll / 100)),
      );
    if (!range) return null;
    const { condition, target1, target2 } = range;
    return {
      settings: { condition, target1, target2 },
      fulfils: (state) => hasRolled(rolls, state),
    };
  },
);

const range = (condition: string) => (low: number, high: number) => ({
  condition,
  target1: low / 100,
  target2: high / 100,
});
const between = range('rollBetween');
const outside = range('rollOutside');
