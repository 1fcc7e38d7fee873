/*
 * Rolls a number from 0 to 100 in steps of 0.01 and pays when it falls strictly on the chosen side
 * of the target. The pay is 99 divided by the width of that side in percent.
 */
import { drawBelow } from '../fair.ts';
import { game, readNumber, readWord } from '../game.ts';

export const dice = game<{ target: number; condition: 'above' | 'below' }, number>({
  title: 'Dice',
  path: 'dice/roll',
  identified: true,
  fields: ['target', 'condition'],
  example: { target: 50.5, condition: 'above' },
  // The limits keep the target off 0 and 100, so the chance that `settle` divides by is at least
  // 0.01.
  choose: (fields) => ({
    target: readNumber(fields, 'target', 0.01, 99.99, 2),
    condition: readWord(fields, 'condition', ['above', 'below']),
  }),
  // There are 10001 outcomes, since both 0 and 100 can be rolled.
  draw: (_, draw) => drawBelow(draw, 10001) / 100,
  settle({ target, condition }, result) {
    const chance = condition === 'above' ? 100 - target : target;
    // A roll equal to the target loses in both directions.
    const won = condition === 'above' ? result > target : result < target;
    // Above 50.5 leaves a chance of 49.5, so a win pays 99 / 49.5 = 2.
    return { multiplier: won ? 99 / chance : 0, state: { result, target, condition } };
  },
});
