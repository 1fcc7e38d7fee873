import type { ChartAction, ChartSection } from './chart.ts';
import type { StrategyId } from './decide.ts';
import type { DoubleMode } from './moves.ts';

/** The strategies in the player's menu. "bjc" has three variants, which have a menu of their own. */
export const STRATEGIES = [
  ['perfect', 'Bet Chart'],
  ['wager', 'Wager'],
  ['easy', 'Easy'],
  ['bjc', 'BJC'],
  ['optimal', 'Optimal'],
  ['wizard', 'Wizard'],
  ['1326', '1-3-2-6'],
  ['oscarsGrind', 'Oscar’s Grind'],
] as const satisfies readonly (readonly [StrategyId | 'bjc', string])[];

export const BJC_VARIANTS = [
  ['bjc-supereasy', 'Super Easy'],
  ['bjc-simple', 'Simple'],
  ['bjc-great', 'Great'],
] as const satisfies readonly (readonly [StrategyId, string])[];

export const DOUBLE_MODES = [
  ['none', 'None'],
  ['10or11', '10 or 11'],
  ['9or10or11', '9, 10 or 11'],
  ['any', 'Any'],
] as const satisfies readonly (readonly [DoubleMode, string])[];

export const CHART_ACTION_TEXTS: Readonly<Record<ChartAction, string>> = {
  H: 'Hit',
  S: 'Stand',
  D: 'Double, otherwise Hit',
  DS: 'Double, otherwise Stand',
  P: 'Split, otherwise use the total chart',
};

export const CHART_SECTION_TEXTS: Readonly<Record<ChartSection, string>> = {
  hard: 'Hard',
  soft: 'Soft',
  pairs: 'Splits',
};

export interface StrategyHelpEntry {
  readonly title: string;
  readonly text: string;
  /** Whether the text mentions units. Then `UNIT_NOTE` explains them. */
  readonly usesUnits?: true;
  readonly source?: string;
}

export const UNIT_NOTE = '1 unit is your Bet Amount. Examples use 1 unit = $1.';

export const STRATEGY_HELP: Readonly<Record<StrategyId, StrategyHelpEntry>> = {
  perfect: {
    title: 'Bet Chart',
    text: 'Plays the chart that you can edit: one table for hard totals, one for soft totals, one for pairs. H: hit. S: stand. D: double, otherwise hit. DS: double, otherwise stand. P: split, otherwise use the total.',
    source: 'The chart you start with was computed from the odds of the game.',
  },
  wager: {
    title: 'Wager',
    usesUnits: true,
    text: 'Plays a fixed chart of the best moves, and raises the stake after many losses. After six losses in a row it bets 2 units, and each further loss doubles the stake, up to 32 units: after seven losses you bet $4. A win brings it back to 1 unit. But while you are more than 32 units down in total, it bets 32 units instead of 1.',
  },
  easy: {
    title: 'Easy',
    text: 'Splits aces and eights. Doubles hard 10 and 11, and hard 9 while the dealer shows 2 to 6. Stands on hard 17, on soft 18, on everything above, and on hard 13 to 16 while the dealer shows 2 to 6. Hits the rest.',
  },
  'bjc-supereasy': {
    title: 'BJC - Super Easy',
    text: 'Splits aces and eights. Doubles hard 10 and 11. Stands on hard 17, on soft 18, on everything above, and on hard 13 to 16 while the dealer shows 2 to 6. Hits the rest.',
  },
  'bjc-simple': {
    title: 'BJC - Simple',
    text: 'Plays Super Easy, and more while the dealer shows 2 to 6: then it also splits twos, threes, sixes, sevens and nines, and doubles hard 9 and soft 16 to 18.',
  },
  'bjc-great': {
    title: 'BJC - Great',
    text: 'Looks at the dealer’s card in five groups: 2 or 3, 4 to 6, 7 or 8, 9 or 10, and an ace. Splits aces and eights always, twos, threes, sevens and nines up to an 8, sixes up to a 6. Doubles 11 up to a 10, 10 up to an 8, hard 9, soft 17 and soft 18 up to a 6, soft 14 to 16 against 4 to 6. Stands on hard 12 against 4 to 6, on hard 13 to 16 up to a 6, on soft 18 up to an 8, and on everything above. Hits the rest.',
  },
  optimal: {
    title: 'Optimal',
    text: 'Takes the legal move with the highest expected net return. It assumes an endless deck, a dealer who stands on soft 17, one split, doubling after a split, and one card for each split ace.',
  },
  wizard: {
    title: 'Wizard',
    text: 'A few rules that are easy to remember. Splits aces and eights, and twos, threes, sixes, sevens and nines while the dealer shows 2 to 6. Doubles 10 and 11 when that is more than the dealer’s card, and hard 9 and soft 16 to 18 while he shows 2 to 6. Stands on hard 17 and soft 19, and on hard 12 to 16 while he shows 2 to 6. Hits the rest.',
  },
  '1326': {
    title: '1-3-2-6',
    usesUnits: true,
    text: 'Plays like Optimal and stakes 1, 3, 2 and 6 units as long as it wins: $1, $3, $2, $6. After a loss, and after the fourth win, it begins again with 1 unit. A push repeats the stake.',
  },
  oscarsGrind: {
    title: 'Oscar’s Grind',
    usesUnits: true,
    text: 'Plays like Optimal, and ends each series of bets when you are 1 unit up. After a loss the stake stays the same. After a win it grows by 1 unit, but never to more than you need to be 1 unit up. Then a new series begins with 1 unit.',
  },
};

export const FAILURES = {
  noAction: 'No available action. Check the active hand.',
  tooHigh: 'The progression exceeds the supported amount.',
  unconfirmed: ({ action, code, status }: { action: string; code: string; status: number }) =>
    `The ${action === 'bet' ? 'deal' : 'action'} could not be confirmed. Check your active hand on Stake. [${action}:${code}/${status}]`,
} as const;

export const SIDE_TEXTS = { win: 'Win', loss: 'Loss', tie: 'Tie' } as const;

/** The words of a hand's history that a failure record may contain. All others become "?". */
export const HISTORY_WORDS: readonly string[] = [
  'hit',
  'stand',
  'double',
  'split',
  'insurance',
  'noInsurance',
  'full',
  'blackjack',
  'bust',
  'settled',
];
