import { findUnsupported, meetsMultiplier, meetsPayout } from '../../../common/challenges/judge.ts';
import type { ChallengeModule } from '../../challenges/setups.ts';
import { FEWEST_ROWS, MOST_ROWS, payTable, RISKS, type Risk } from './paytables.ts';

/** The board that pays the goal most easily, where the rules leave a choice. */
export const prepareChallenge: ChallengeModule['prepareChallenge'] = ({
  stop,
  risk,
  rows,
  difficulty,
  ...rule
}) => {
  const unknown =
    findUnsupported(rule, ['game', 'betId', 'betIdParity', 'minUSD']) ??
    findUnsupported(stop, ['multiplier', 'result']) ??
    (difficulty && !RISKS.includes(difficulty as Risk) ? 'difficulty' : null);
  const { multiplier: goal, result } = stop;
  if (unknown || !(goal ?? result === 'win')) return { refused: 'Plinko cannot be set to these rules.' };

  const boards = RISKS.flatMap((each) =>
    Array.from({ length: MOST_ROWS - FEWEST_ROWS + 1 }, (_, more) => ({
      risk: each,
      rows: FEWEST_ROWS + more,
    })),
  )
    .filter(
      (board) => (risk ?? difficulty ?? board.risk) === board.risk && (rows ?? board.rows) === board.rows,
    )
    .map((board) => ({
      ...board,
      chance: chanceOf(board, (paid) => (goal ? meetsMultiplier(goal, paid) : paid > 1)),
    }))
    .sort((a, b) => b.chance - a.chance);
  const [best] = boards;
  if (!best?.chance) return { refused: 'No board of Plinko pays this multiplier.' };
  return {
    settings: { risk: best.risk, rows: best.rows, stopOnTarget: false },
    fulfils: (bet) => meetsPayout(stop, bet),
  };
};

/** How likely the ball falls into a bin that is wanted. */
function chanceOf({ risk, rows }: { risk: Risk; rows: number }, isWanted: (paid: number) => boolean): number {
  let ways = 1;
  let wanted = 0;
  payTable(risk, rows).forEach((paid, bin) => {
    if (isWanted(paid)) wanted += ways;
    ways = (ways * (rows - bin)) / (bin + 1);
  });
  return wanted / 2 ** rows;
}
