import { type Draw, drawBelow, drawWeighted, widthsFor } from '../fair.ts';
import { game, readWord } from '../game.ts';
import { namesOf, readPaytable } from '../paytable.ts';

type Difficulty = 'easy' | 'medium' | 'hard' | 'expert';

const SIDES = readPaytable<Difficulty>(`
  easy 0 0.4 1.1 1.5 2
  medium 0 0.3 0.6 2 4
  hard 0 0.15 0.55 2 7
  expert 0 0.15 0.35 3 10`);
const MIDDLE = readPaytable<Difficulty>(`
  easy 1 2 3 4 5
  medium 1 2 3 5 10
  hard 1 2 4 8 24
  expert 1 2 5 10 50`);

/** The average multiplier of the middle card. `SIDE_MEAN` follows from it: the game pays back 98 %. */
const MIDDLE_MEAN = 1.4;
const SIDE_MEAN = Math.sqrt(0.98 / MIDDLE_MEAN);

interface Card {
  readonly id: number;
  readonly multiplier: number;
}

/** A result is the three cards from left to right. The payout is the product of their multipliers. */
export const tarot = game<Difficulty, readonly [Card, Card, Card]>({
  title: 'Tarot',
  path: 'tarot/bet',
  identified: true,
  fields: ['difficulty'],
  example: { difficulty: 'easy' },
  choose: (fields) => readWord(fields, 'difficulty', namesOf(SIDES)),
  draw: (difficulty, draw) => [
    drawCard(draw, SIDES[difficulty], SIDE_MEAN),
    drawCard(draw, MIDDLE[difficulty], MIDDLE_MEAN),
    drawCard(draw, SIDES[difficulty], SIDE_MEAN),
  ],
  settle: (difficulty, [leftMultiplier, middleMultiplier, rightMultiplier]) => ({
    multiplier: leftMultiplier.multiplier * middleMultiplier.multiplier * rightMultiplier.multiplier,
    state: { difficulty, leftMultiplier, middleMultiplier, rightMultiplier },
  }),
});

function drawCard(draw: Draw, values: readonly number[], mean: number): Card {
  return { multiplier: drawWeighted(draw, widthsFor(values, mean)), id: drawBelow(draw, 22) };
}
