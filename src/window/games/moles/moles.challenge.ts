import { allowed, challengeSetup, easiestRounds } from '../kit/challenge.ts';
import { MOST_MOLES, payouts } from './model.ts';

const COUNTS = Array.from({ length: MOST_MOLES }, (_, more) => more + 1);

export const prepareChallenge = challengeSetup(
  { settings: ['moles', 'rounds'], goals: ['multiplier', 'hits', 'moles'] },
  (rule, pays) => {
    const counts = allowed(allowed(COUNTS, rule.moles), rule.stop.moles);
    const lawns = counts.map((moles) => ({ way: moles, payouts: payouts(moles) }));
    const lawn = easiestRounds(lawns, rule, pays);
    return lawn && { settings: { moles: lawn.way, picks: Array<number>(lawn.count).fill(1) } };
  },
);
