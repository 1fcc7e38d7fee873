import { BACCARAT_CHOICES } from '../../../common/choices.ts';
import { challengeSetup } from '../kit/challenge.ts';
import { layEvenly } from './slip.ts';

export const prepareChallenge = challengeSetup({ goals: ['result'] }, ({ stop, minUSD }) => {
  const value = BACCARAT_CHOICES.find((choice) => choice === stop.result);
  return value ? { settings: { chips: layEvenly([{ value }], minUSD ?? 0) } } : null;
});
