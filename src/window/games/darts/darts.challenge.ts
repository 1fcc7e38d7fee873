import { LEVELS } from '../../../common/choices.ts';
import { allowed, challengeSetup } from '../kit/challenge.ts';
import { BOARDS } from './model.ts';

export const prepareChallenge = challengeSetup(
  { settings: ['difficulty'], goals: ['multiplier'] },
  (rule, pays) => {
    const difficulty = allowed(LEVELS, rule.difficulty).find((level) => BOARDS[level].multipliers.some(pays));
    return difficulty ? { settings: { difficulty } } : null;
  },
);
