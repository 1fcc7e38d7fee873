import { challengeSetup } from '../kit/challenge.ts';
import { CHOICES } from './baccarat-model.ts';
import { layEvenly } from './slip.ts';

export const prepareChallenge = challengeSetup({ goals: ['result'] }, ({ stop, minUSD }) => {
  const value = CHOICES.find((choice) => choice === stop.result);
  return value ? { settings: { chips: layEvenly([{ value }], minUSD ?? 0) } } : null;
});
