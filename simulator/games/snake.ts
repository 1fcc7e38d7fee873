import { drawBelow } from '../fair.ts';
import { game, readNumber, readWord } from '../game.ts';
import { namesOf, readPaytable } from '../paytable.ts';

/**
 * The multipliers by the sum of the two dice: the first is for 2 and 12, the next for 3 and 11, and so on.
 * Sums without a multiplier lead to a snake.
 */
const TILES = readPaytable<'easy' | 'medium' | 'hard' | 'expert' | 'master'>(`
  easy 2 1.3 1.2 1.1 1.01
  medium 4 2.5 1.4 1.11
  hard 7.5 3 1.38
  expert 10 3.82
  master 17.64`);

/**
 * Replaces the last multiplier of a line from the second roll on. It is higher, because the casino takes its
 * share only once.
 */
const LATER = { easy: 1.08, medium: 1.2, hard: 1.5, expert: 4, master: 18 };

type Dice = readonly [number, number];

export const snake = game<{ difficulty: keyof typeof TILES; rollCount: number }, readonly Dice[]>({
  title: 'Snakes',
  path: 'snakes/bet',
  identified: true,
  fields: ['difficulty', 'rollCount'],
  example: { difficulty: 'easy', rollCount: 1 },
  choose: (fields) => ({
    difficulty: readWord(fields, 'difficulty', namesOf(TILES)),
    rollCount: readNumber(fields, 'rollCount', 1, 5),
  }),
  draw: ({ rollCount }, draw) =>
    Array.from({ length: rollCount }, (): Dice => [drawBelow(draw, 6) + 1, drawBelow(draw, 6) + 1]),
  settle({ difficulty }, rolls) {
    const rounds: { roll: Dice; payoutMultiplier: number }[] = [];
    let multiplier = 1;
    for (const [place, roll] of rolls.entries()) {
      const tiles = TILES[difficulty];
      const tile = 5 - Math.abs(roll[0] + roll[1] - 7);
      const isLast = tile === tiles.length - 1;
      multiplier *= place > 0 && isLast ? LATER[difficulty] : (tiles[tile] ?? 0);
      rounds.push({ roll, payoutMultiplier: multiplier });
      if (multiplier === 0) break;
    }
    return { multiplier, state: { difficulty, rollCount: rolls.length, rounds } };
  },
});
