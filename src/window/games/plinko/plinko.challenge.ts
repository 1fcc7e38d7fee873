import { PLINKO_RISKS } from '../../../common/choices.ts';
import { allowed, challengeSetup, likeliest } from '../kit/challenge.ts';
import { range } from '../kit/numbers.ts';
import { binSide, landingBin, readPath } from './model.ts';
import { FEWEST_ROWS, MOST_ROWS, payTable, type Risk } from './paytables.ts';

export const setupFor = challengeSetup(
  { settings: ['risk', 'rows', 'side'], goals: ['multiplier'] },
  (rule, pays) => {
    const { side } = rule;
    if (side && side !== 'left' && side !== 'right') return { refused: 'Plinko side must be left or right.' };
    const isOnSide = (bin: number, rows: number) => !side || binSide(bin, rows) === side;
    const boards = allowed(PLINKO_RISKS, rule.risk).flatMap((risk) =>
      allowed(range(FEWEST_ROWS, MOST_ROWS), rule.rows).map((rows) => ({ risk, rows })),
    );
    const board = likeliest(boards, ({ risk, rows }) =>
      chanceOf(risk, rows, (paid, bin) => pays(paid) && isOnSide(bin, rows)),
    );
    return (
      board && {
        // The stage marks the lowest multiplier that fulfils the rule, not the target of an earlier run.
        settings: { ...board, target: Math.min(...payTable(board.risk, board.rows).filter(pays)) },
        fulfils({ path }) {
          const way = readPath(path, board.rows);
          return way ? isOnSide(landingBin(way), board.rows) : !side;
        },
      }
    );
  },
);

/** Returns the chance that the ball lands in a wanted bin. */
function chanceOf(risk: Risk, rows: number, isWanted: (paid: number, bin: number) => boolean): number {
  let ways = 1;
  let wanted = 0;
  payTable(risk, rows).forEach((paid, bin) => {
    if (isWanted(paid, bin)) wanted += ways;
    ways = (ways * (rows - bin)) / (bin + 1);
  });
  return wanted / 2 ** rows;
}
