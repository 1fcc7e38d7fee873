import { drawDifferent } from './fair.ts';
import { type Fields, type Game, readNumber, readWord } from './game.ts';
import { namesOf, type Paytable } from './paytable.ts';

interface Way<Difficulty extends string> extends Pick<Game, 'title' | 'path'> {
  /** The number of places on the way. `pays` has a value for each safe one, and the others are deadly. */
  readonly places: number;
  /** The multipliers, by the number of places that the player has passed. */
  readonly pays: Paytable<Difficulty>;
  /**
   * Returns further fields for the answer. `end`: the first deadly place. `worth`: the multiplier that the
   * player reached before it.
   */
  readonly tell: (end: number, worth: number) => Fields;
}

/** A game in which the player chooses how far to go. The first deadly place is random. */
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
