import { allowed, challengeSetup, easiestRounds, HUNDREDTHS, NO_ROUNDS } from '../kit/challenge.ts';
import { range } from '../kit/numbers.ts';
import { MOST_MOLES, payouts } from './model.ts';

export const setupFor = challengeSetup(
  { settings: ['moles', 'rounds'], goals: ['multiplier', 'hits', 'moles'], rounding: HUNDREDTHS },
  (rule, pays) => {
    const counts = allowed(allowed(range(1, MOST_MOLES), rule.moles), rule.stop.moles);
    const lawns = counts.map((moles) => ({ way: moles, payouts: payouts(moles) }));
    const lawn = easiestRounds(lawns, rule, pays);
    if (!lawn) return NO_ROUNDS;
    return { settings: { moles: lawn.way, picks: Array<number>(lawn.count).fill(1) } };
  },
);
