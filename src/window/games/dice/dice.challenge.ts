import { leastOf } from '../../../common/challenges/judge.ts';
import { challengeSetup, hasRolled, wantedRolls } from '../kit/challenge.ts';
import { beats, type Condition, type DiceChoices, multiplierOf, targetFor } from './model.ts';

const CONDITIONS: readonly Condition[] = ['below', 'above'];
/** What Dice pays on its easiest bet. */
const LEAST_MULTIPLIER = 1.0102;

const shownMultiplier = (choices: DiceChoices) => Number(multiplierOf(choices).toFixed(4));

/** The easiest bet that pays what is asked for and wins with every roll that is wanted. */
export const prepareChallenge = challengeSetup(
  { goals: ['multiplier', 'result', 'resultsAny'] },
  ({ stop }, pays) => {
    const rolls = wantedRolls(stop);
    const least = Math.max(LEAST_MULTIPLIER, leastOf(stop.multiplier));
    const choices = CONDITIONS.flatMap((condition) => {
      const nearest = targetFor(least, condition);
      // A target has two decimals: the next one may be the first that pays enough.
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
