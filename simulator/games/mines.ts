import { drawDifferent } from '../fair.ts';
import { game, readNumber, readNumbers } from '../game.ts';

const FIELDS = 25;

interface Choice {
  readonly minesCount: number;
  readonly fields: readonly number[];
}

/** The fields are numbered from 0, row by row. The request names all fields that the player wants to open. */
export const mines = game<Choice, readonly number[]>({
  title: 'Mines',
  path: 'mines/bet',
  identified: true,
  fields: ['minesCount', 'fields'],
  example: { minesCount: 3, fields: [1] },
  choose(fields) {
    const minesCount = readNumber(fields, 'minesCount', 1, FIELDS - 1);
    return { minesCount, fields: readNumbers(fields, 'fields', FIELDS - minesCount, FIELDS) };
  },
  draw: ({ minesCount }, draw) => drawDifferent(draw, minesCount, FIELDS),
  settle({ minesCount, fields }, mined) {
    const rounds: { field: number; payoutMultiplier: number }[] = [];
    let worth = 0.99;
    for (const [opened, field] of fields.entries()) {
      // Divides by the chance that the next field is safe.
      worth *= (FIELDS - opened) / (FIELDS - minesCount - opened);
      const isSafe = !mined.includes(field);
      rounds.push({ field, payoutMultiplier: isSafe ? worth : 0 });
      if (!isSafe) break;
    }
    const multiplier = rounds.at(-1)?.payoutMultiplier ?? 0;
    return { multiplier, state: { minesCount, mines: mined, rounds } };
  },
});
