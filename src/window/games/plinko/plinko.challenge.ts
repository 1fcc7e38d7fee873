import { PLINKO_RISKS } from '../../../common/choices.ts';
import { allowed, challengeSetup, likeliest, type Pays } from '../kit/challenge.ts';
import { range } from '../kit/numbers.ts';
import { FEWEST_ROWS, MOST_ROWS, payTable, type Risk } from './paytables.ts';

export const prepareChallenge = challengeSetup(
  { settings: ['risk', 'rows'], goals: ['multiplier'] },
  (rule, pays) => {
    const boards = allowed(PLINKO_RISKS, rule.risk).flatMap((risk) =>
      allowed(range(FEWEST_ROWS, MOST_ROWS), rule.rows).map((rows) => ({ risk, rows })),
    );
    const board = likeliest(boards, ({ risk, rows }) => chanceOf(risk, rows, pays));
    return board && { settings: board };
  },
);

/** How likely the ball falls into a bin that is wanted. */
function chanceOf(risk: Risk, rows: number, pays: Pays): number {
  let ways = 1;
  let wanted = 0;
  payTable(risk, rows).forEach((paid, bin) => {
    if (pays(paid)) wanted += ways;
    ways = (ways * (rows - bin)) / (bin + 1);
  });
  return wanted / 2 ** rows;
}
