import { challengeSetup } from '../kit/challenge.ts';

/** Slots need no settings. They have so many multipliers that an exact one may never come. */
export const prepareChallenge = challengeSetup({ goals: ['multiplier'] }, ({ stop: { multiplier } }) =>
  multiplier?.mode === 'exact' ? null : { settings: {} },
);
