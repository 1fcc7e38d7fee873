import { drawBelow } from '../fair.ts';
import { game, readNumber, readWord } from '../game.ts';
import { namesOf, readPaytable } from '../paytable.ts';

/**
 * The way from the start to the snake in the middle, the same on both sides of the ring: two dice that show 2 or 12
 * lead to the first tile, 7 to the snake. Where a line ends more snakes lie.
 */
const TILES = readPaytable<'easy' | 'medium' | 'hard' | 'expert' | 'master'>(`
  easy 2 1.3 1.2 1.1 1.01
  medium 4 2.5 1.4 1.11
  hard 7.5 3 1.38
  expert 10 3.82
  master 17.64`);

/** From the second roll on the last tile pays more: the casino takes its part once. */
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
