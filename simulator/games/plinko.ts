/*
 * Drops a ball through 8 to 16 rows, going left or right with equal chance in each. The number of
 * steps to the right decides the pocket, whatever their order. The tables hold one half of the
 * symmetric board, so settling measures the pocket's distance from the nearer edge.
 */
import { game, readNumber, readWord } from '../game.ts';

/** Each risk has a line for each count of rows, from 8 on, with the multipliers from edge to middle. */
const PAYS = {
  low: `
    5.6 2.1 1.1 1 0.5
    5.6 2 1.6 1 0.7
    8.9 3 1.4 1.1 1 0.5
    8.4 3 1.9 1.3 1 0.7
    10 3 1.6 1.4 1.1 1 0.5
    8.1 4 3 1.9 1.2 0.9 0.7
    7.1 4 1.9 1.4 1.3 1.1 1 0.5
    15 8 3 2 1.5 1.1 1 0.7
    16 9 2 1.4 1.4 1.2 1.1 1 0.5`,
  medium: `
    13 3 1.3 0.7 0.4
    18 4 1.7 0.9 0.5
    22 5 2 1.4 0.6 0.4
    24 6 3 1.8 0.7 0.5
    33 11 4 2 1.1 0.6 0.3
    43 13 6 3 1.3 0.7 0.4
    58 15 7 4 1.9 1 0.5 0.2
    88 18 11 5 3 1.3 0.5 0.3
    110 41 10 5 3 1.5 1 0.5 0.3`,
  high: `
    29 4 1.5 0.3 0.2
    43 7 2 0.6 0.2
    76 10 3 0.9 0.3 0.2
    120 14 5.2 1.4 0.4 0.2
    170 24 8.1 2 0.7 0.2 0.2
    260 37 11 4 1 0.2 0.2
    420 56 18 5 1.9 0.3 0.2 0.2
    620 83 27 8 3 0.5 0.2 0.2
    1000 130 26 9 4 2 0.2 0.2 0.2`,
  expert: `
    50 4.6 1.1 0.1 0.1
    100 7.8 1.5 0.2 0.1
    201 11 2 0.6 0.1 0.1
    324 16 4 1.1 0.2 0.1
    619 30 6 1.5 0.4 0.1 0.1
    1000 52 10 3 0.6 0.1 0.1
    2300 80 16 3 1.2 0.2 0.1 0.1
    5000 125 23 6 1.8 0.2 0.1 0.1
    10000 216 26 7 2.5 1.1 0.1 0.1 0.1`,
};

/**
 * The first line of each risk belongs to this number of rows; `settle` subtracts it to find the
 * line.
 */
const FEWEST_ROWS = 8;

type Risk = keyof typeof PAYS;
const RISKS = Object.keys(PAYS) as Risk[];

export type Step = 'L' | 'R';

export const plinko = game<{ risk: Risk; rows: number }, readonly Step[]>({
  title: 'Plinko',
  mutation: 'plinkoBet',
  identified: true,
  fields: ['rows', 'risk'],
  example: { rows: 8, risk: 'low' },
  choose: (fields) => ({
    rows: readNumber(fields, 'rows', FEWEST_ROWS, 16),
    risk: readWord(fields, 'risk', RISKS),
  }),
  // One draw per row, so the path is as long as the number of rows that `settle` uses.
  draw: ({ rows }, draw) => Array.from({ length: rows }, () => (draw() < 0.5 ? 'L' : 'R')),
  settle({ risk, rows }, path) {
    // The outer `trim` drops the leading line break, which would otherwise shift the lines by one.
    const line = PAYS[risk].trim().split('\n')[rows - FEWEST_ROWS]?.trim().split(' ') ?? [];
    const pocket = path.filter((step) => step === 'R').length;
    // Six steps to the right in 8 rows give min(6, 2) = 2, which pays 1.1 on low risk. An even
    // number of rows has a single middle pocket; with an odd number, the two middle pockets share
    // the last entry. A line therefore needs floor(rows / 2) + 1 entries.
    const fromEdge = Math.min(pocket, rows - pocket);
    return { multiplier: Number(line[fromEdge]), state: { risk, rows, path } };
  },
});
