import { highestOf, leastOf, meetsMultiplier } from '../../../common/challenges/judge.ts';
import { parseAmount } from '../../../common/replies.ts';
import { challengeSetup } from '../kit/challenge.ts';

/** The smallest target that the casino usually offers. */
const LEAST_TARGET = 1.01;

export const setupFor = challengeSetup(
  { settings: ['betTarget'], goals: ['multiplier', 'resultMultiplier'], modes: ['exact', 'atLeast'] },
  ({ betTarget, stop: { multiplier, resultMultiplier } }, pays) => {
    const target = betTarget ?? Math.max(LEAST_TARGET, leastOf(multiplier));
    // No result is below 1x.
    if (!pays(target) || highestOf(resultMultiplier) < 1) return null;
    return {
      settings: { multiplier: target, extraBet: false },
      canWin: highestOf(resultMultiplier) >= target,
      fulfils: ({ result }) => !resultMultiplier || meetsMultiplier(resultMultiplier, parseAmount(result)),
    };
  },
);
