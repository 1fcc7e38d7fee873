import { LEVELS } from '../../../common/choices.ts';
import { allowed, challengeSetup, likeliest } from '../kit/challenge.ts';
import { ODDS } from './model.ts';

export const setupFor = challengeSetup({ settings: ['difficulty'], goals: ['multiplier'] }, (rule, pays) => {
  const difficulty = likeliest(allowed(LEVELS, rule.difficulty), (level) =>
    ODDS[level].reduce((sum, { multiplier, chance }) => (pays(multiplier) ? sum + chance : sum), 0),
  );
  return difficulty && { settings: { difficulty } };
});
