import { BACCARAT_CHOICES } from '../../../common/choices.ts';
import { challengeSetup } from '../kit/challenge.ts';
import { layEvenly } from './slip.ts';

export const setupFor = challengeSetup({ goals: ['result'] }, ({ stop, minUSD }) => {
  const value = BACCARAT_CHOICES.find((choice) => choice === stop.result);
  if (!value) return { refused: 'Baccarat needs a Player, Tie, or Banker result to prepare its chips.' };
  return { settings: { chips: layEvenly([{ value }], minUSD ?? 0) } };
});
