import { leastOf } from '../../../common/challenges/judge.ts';
import { challengeSetup, hasRolled, wantedRolls } from '../kit/challenge.ts';
import { beats, type Condition, type DiceChoices, multiplierOf, targetFor } from './model.ts';

const CONDITIONS: readonly Condition[] = ['below', 'above'];
/** The multiplier of the easiest bet. */
const LEAST_MULTIPLIER = 1.0102;

const shownMultiplier = (choices: DiceChoices) => Number(multiplierOf(choices).toFixed(4));

/** Finds the easiest bet that pays the wanted multiplier and wins with all wanted rolls. */
export const setupFor = challengeSetup(
  { goals: ['multiplier', 'result', 'resultsAny'] },
  ({ stop }, pays) => {
    const rolls = wantedRolls(stop);
    const least = Math.max(LEAST_MULTIPLIER, leastOf(stop.multiplier));
    const choices = CONDITIONS.flatMap((condition) => {
      const nearest = targetFor(least, condition);
      // The nearest target is rounded to two decimals and may pay too little. Then the next one pays enough.
      const harder = condition === 'above' ? 0.01 : -0.01;
      return [nearest, nearest + harder].map((target) => ({ condition, target: Number(target.toFixed(2)) }));
    }).find((one) => pays(shownMultiplier(one)) && rolls.every((roll) => beats(roll / 100, one)));
    if (!choices) return null;
    return {
      settings: { condition: choices.condition, multiplier: shownMultiplier(choices) },
      fulfils: (state) => hasRolled(rolls, state),
    };
  },
);
