import { findUnsupported, meetsMultiplier, meetsPayout } from '../../../common/challenges/judge.ts';
import type { ChallengeGoal } from '../../../common/challenges/rule.ts';
import { isRecord } from '../../../common/json.ts';
import { parseAmount } from '../../../common/replies.ts';
import type { ChallengeModule } from '../../challenges/setups.ts';
import { beats, type Condition, type DiceChoices, multiplierOf, targetFor } from './model.ts';

const CONDITIONS: readonly Condition[] = ['below', 'above'];
/** What Dice pays on its easiest bet. */
const LEAST_MULTIPLIER = 1.0102;

export const prepareChallenge: ChallengeModule['prepareChallenge'] = ({ stop, ...rule }) => {
  const unknown =
    findUnsupported(rule, ['game', 'betId', 'betIdParity', 'minUSD']) ??
    findUnsupported(stop, ['multiplier', 'result', 'resultsAny', 'requireWin']);
  if (unknown) return { refused: 'Dice cannot be set to these rules.' };
  const rolls = stop.resultsAny ?? (typeof stop.result === 'number' ? [stop.result] : []);
  const choices = findChoices(stop, rolls);
  if (!choices) return { refused: 'No bet of Dice can bring this result.' };
  return {
    settings: {
      condition: choices.condition,
      multiplier: Number(multiplierOf(choices).toFixed(4)),
      stopOnTarget: false,
      stopOnExact: false,
    },
    fulfils: (bet) => {
      const roll = parseAmount(isRecord(bet.state) ? bet.state.result : undefined);
      return (
        (rolls.length === 0 || rolls.some((wanted) => Math.abs(wanted - roll) < 0.001)) &&
        meetsPayout(stop, bet)
      );
    },
  };
};

/** The easiest bet that pays what is asked for and wins with every roll that is wanted. */
function findChoices({ multiplier: goal }: ChallengeGoal, rolls: readonly number[]): DiceChoices | null {
  const least = !goal ? LEAST_MULTIPLIER : goal.mode === 'range' ? goal.min : goal.value;
  const fits = (choices: DiceChoices) =>
    (!goal || meetsMultiplier(goal, Number(multiplierOf(choices).toFixed(4)))) &&
    rolls.every((roll) => beats(roll, choices));
  for (const condition of CONDITIONS) {
    const nearest = targetFor(Math.max(least, LEAST_MULTIPLIER), condition);
    // A target has two decimals: the next one may be the first that pays enough.
    const harder = condition === 'above' ? 0.01 : -0.01;
    for (const target of [nearest, nearest + harder]) {
      const choices = { condition, target: Number(target.toFixed(2)) };
      if (fits(choices)) return choices;
    }
  }
  return null;
}
