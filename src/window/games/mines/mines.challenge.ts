import { allowed, challengeSetup, easiestRounds, HUNDREDTHS, NO_ROUNDS } from '../kit/challenge.ts';
import { range } from '../kit/numbers.ts';
import { FIELDS, payouts } from './model.ts';

export const setupFor = challengeSetup(
  { settings: ['mines', 'diamonds', 'rounds'], goals: ['multiplier', 'hits'], rounding: HUNDREDTHS },
  (rule, pays) => {
    const boards = allowed(range(1, FIELDS - 1), rule.mines).map((mines) => ({
      way: mines,
      payouts: payouts(mines),
    }));
    const board = easiestRounds(boards, rule, pays);
    if (!board) return NO_ROUNDS;
    const fields = Array.from({ length: board.count }, (_, field) => field);
    return { settings: { mines: board.way, fields } };
  },
);
