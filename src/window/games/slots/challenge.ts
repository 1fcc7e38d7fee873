import { challengeSetup } from '../kit/challenge.ts';

/** Nothing has to be chosen. A slot pays so many multipliers that one alone may never come. */
export const prepareChallenge = challengeSetup({ goals: ['multiplier'] }, ({ stop: { multiplier } }) =>
  multiplier?.mode === 'exact' ? null : { settings: {} },
);
