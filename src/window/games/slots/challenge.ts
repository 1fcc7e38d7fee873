import { challengeSetup } from '../kit/challenge.ts';

/** Slots need no settings. */
export const prepareChallenge = challengeSetup(
  { goals: ['multiplier'], modes: ['atLeast', 'moreThan', 'range'] },
  () => ({ settings: {} }),
);
