import { type Draw, drawWeighted, widthsFor } from './fair.ts';
import { type Game, readNumber } from './game.ts';

/** The possible wins on all paylines together, as multiples of the stake. */
const LINES = widthsFor([0, 0.2, 0.5, 1, 2, 5, 25, 200], 0.8507);

/** The win for each number of scatters, as a multiple of the stake. `SCATTERED` has their chances. */
const SCATTERS = { 0: 0, 2: 2, 3: 6, 4: 50, 5: 500 } as const;
type Scatters = keyof typeof SCATTERS;
const SCATTERED: readonly (readonly [Scatters, number])[] = [
  [0, 0.97479],
  [2, 0.02],
  [3, 0.005],
  [4, 0.0002],
  [5, 0.00001],
];
const FREE_SPINS = 10;
const REELS = 5;
const SYMBOLS = ['jack', 'queen', 'king', 'ace', 'ankh', 'pharaoh', 'book'];

interface Spin {
  readonly lines: number;
  readonly scatters: Scatters;
}

/** A slot with five reels. Three or more scatters start free spins. One answer contains all spins. */
export function lineSlot(names: Pick<Game, 'title' | 'path' | 'mutation'>): Game<number, readonly Spin[]> {
  return {
    ...names,
    identified: true,
    fields: ['lines'],
    example: { lines: 10 },
    choose: (fields) => readNumber(fields, 'lines', 1, 20),
    draw(_, draw) {
      const scatters = drawWeighted(draw, SCATTERED);
      const free = Array.from({ length: scatters >= 3 ? FREE_SPINS : 0 }, () => drawSpin(draw, 0));
      return [drawSpin(draw, scatters), ...free];
    },
    settle(lines, spins) {
      const bonusTotal = spins.length - 1;
      let totalMultiplier = 0;
      const rounds = spins.map((spin, place) => {
        const scatterMultiplier = SCATTERS[spin.scatters];
        const roundMultiplier = spin.lines + scatterMultiplier;
        totalMultiplier += roundMultiplier;
        return {
          amount: 0,
          offsets: Array.from({ length: REELS }, (_, reel) => (place * 7 + reel * 11 + spin.lines * 10) % 30),
          paylines: spin.lines ? [lineOf(spin.lines, place, lines)] : [],
          scatterMultiplier,
          roundMultiplier,
          totalMultiplier,
          bonusRemaining: bonusTotal - place,
          bonusTotal,
        };
      });
      return { multiplier: totalMultiplier, state: { lines, rounds } };
    },
  };
}

/** Shows the whole win on one payline. */
function lineOf(worth: number, place: number, lines: number) {
  const rank = LINES.findIndex(([value]) => value >= worth);
  return {
    payline: (rank * 3 + place) % lines,
    hits: rank < 4 ? 3 : rank < 6 ? 4 : 5,
    multiplier: worth * lines,
    symbol: SYMBOLS[rank % SYMBOLS.length],
  };
}

function drawSpin(draw: Draw, scatters: Scatters): Spin {
  return { lines: drawWeighted(draw, LINES), scatters };
}
