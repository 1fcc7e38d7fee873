import { highestOf, leastOf, meetsMultiplier } from '../../../common/challenges/judge.ts';
import { challengeSetup } from '../kit/challenge.ts';
import { DRILLS, readDepths } from './model.ts';

/** The smallest target that can win anything. */
const LEAST_TARGET = 1.01;

export const setupFor = challengeSetup(
  {
    settings: ['betTarget', 'picks', 'numbers'],
    goals: ['multiplier', 'resultMultiplier'],
    modes: ['atLeast'],
  },
  (rule, pays) => {
    const { picks = [1], numbers = picks, stop } = rule;
    const { multiplier, resultMultiplier } = stop;
    const drill = DRILLS.find(({ number }) => number === numbers[0]);
    const target = rule.betTarget ?? Math.max(LEAST_TARGET, leastOf(multiplier));
    // No drill stops before 1x.
    const isPossible = (!multiplier || pays(target)) && highestOf(resultMultiplier) >= 1;
    if (!drill || numbers.length !== 1 || !isPossible) return null;
    return {
      settings: { pick: drill.number, multiplier: target },
      canWin: target > 1 && highestOf(resultMultiplier) >= target,
      fulfils: ({ drillResults }) =>
        !resultMultiplier ||
        meetsMultiplier(resultMultiplier, readDepths(drillResults).get(drill.number) ?? Number.NaN),
    };
  },
);
