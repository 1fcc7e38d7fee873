import { challengeSetup } from '../kit/challenge.ts';

/** Slots need no settings. */
export const setupFor = challengeSetup(
  { goals: ['multiplier'], modes: ['atLeast', 'moreThan', 'range'] },
  () => ({ settings: {} }),
);
