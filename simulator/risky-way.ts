import { drawDifferent } from './fair.ts';
import { type Fields, type Game, readNumber, readWord } from './game.ts';
import { namesOf, type Paytable } from './paytable.ts';

interface Way<Difficulty extends string> extends Pick<Game, 'title' | 'path'> {
  /** All places of the way. As many are deadly as a line of the paytable falls short of them. */
  readonly places: number;
  /** What it pays to have come so far. */
  readonly pays: Paytable<Difficulty>;
  /** What the reply tells of the first deadly place, and of what the player had reached before. */
  readonly tell: (end: number, worth: number) => Fields;
}

/** The player says how far he goes. Chance decides the first deadly place. */
export function riskyWay<Difficulty extends string>({ places, pays, tell, ...names }: Way<Difficulty>) {
  const record: Game<{ difficulty: Difficulty; round: number }, number> = {
    ...names,
    identified: true,
    fields: ['round', 'difficulty'],
    example: { difficulty: 'easy', round: 1 },
    choose(fields) {
      const difficulty = readWord(fields, 'difficulty', namesOf(pays));
      return { difficulty, round: readNumber(fields, 'round', 1, pays[difficulty].length) };
    },
    draw: ({ difficulty }, draw) =>
      Math.min(...drawDifferent(draw, places - pays[difficulty].length, places)) + 1,
    settle({ difficulty, round }, end) {
      const reached = Math.min(round, end - 1);
      const worth = pays[difficulty][reached - 1] ?? 0;
      return {
        multiplier: reached === round ? worth : 0,
        state: { difficulty, round, ...tell(end, worth) },
      };
    },
  };
  return record;
}
