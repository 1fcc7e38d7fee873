import { LEVELS } from '../../../common/choices.ts';
import { allowed, challengeSetup, likeliest } from '../kit/challenge.ts';
import { BOARDS } from './model.ts';

export const setupFor = challengeSetup({ settings: ['difficulty'], goals: ['multiplier'] }, (rule, pays) => {
  // The casino doesn't say how likely each ring is. The estimate: the more it pays, the rarer it is.
  const difficulty = likeliest(allowed(LEVELS, rule.difficulty), (level) =>
    BOARDS[level].multipliers.filter(pays).reduce((sum, paid) => sum + 1 / paid, 0),
  );
  return difficulty && { settings: { difficulty } };
});
