import { drawDifferent } from '../fair.ts';
import { game, invalid, readNumber } from '../game.ts';

const HOLES = 7;

interface Choice {
  readonly molesCount: number;
  /** The player's hole for each round of the bet. */
  readonly picks: readonly number[];
}

/** A result is the holes with moles, for each round of the bet. */
export const moles = game<Choice, readonly (readonly number[])[]>({
  title: 'Moles',
  path: 'moles/autobet',
  identified: true,
  fields: ['molesCount', 'picks'],
  example: { molesCount: 1, picks: [1] },
  choose(fields) {
    const { picks } = fields;
    const isPlan =
      Array.isArray(picks) &&
      picks.length >= 1 &&
      picks.length <= 8 &&
      picks.every((hole) => Number.isInteger(hole) && hole >= 0 && hole < HOLES);
    if (!isPlan) throw invalid('picks', `1 to 8 holes from 0 to ${HOLES - 1}`);
    return { molesCount: readNumber(fields, 'molesCount', 1, 6), picks };
  },
  draw: ({ molesCount, picks }, draw) => picks.map(() => drawDifferent(draw, molesCount, HOLES)),
  settle({ molesCount, picks }, holes) {
    const rounds = picks.map((pick, round) => {
      const molePositions = holes[round] ?? [];
      return { pick, molePositions, hit: molePositions.includes(pick) };
    });
    const worth = 0.98 * (HOLES / molesCount) ** picks.length;
    return {
      // Rounds to two decimals. The 1e-6 makes up for floating-point errors, so that halves are rounded up.
      multiplier: rounds.every(({ hit }) => hit) ? Math.round(worth * 100 + 1e-6) / 100 : 0,
      state: { molesCount, rounds },
    };
  },
});
