import { basicStrategy, type Complexity } from './basic-strategy.ts';
import { type BlackjackChart, type ChartAction, chartCode, WAGER_CHART } from './chart.ts';
import { handInfo } from './hand.ts';
import { DEFAULT_RULES } from './legal-actions.ts';
import {
  type DoubleMode,
  doubleAllowed,
  type Move,
  narrowMoves,
  type PlayRules,
  type Situation,
} from './moves.ts';
import type { ProgressionMode } from './progression.ts';
import type { BlackjackAction } from './round.ts';
import { decideWizard } from './wizard.ts';

export interface BlackjackSettings {
  readonly strategy: StrategyId;
  /** Ignored by strategies that play a chart, because the chart itself says when to double. */
  readonly doubleMode: DoubleMode;
  readonly chart: BlackjackChart;
}

type Chooser = (hand: Situation, rules: PlayRules, chart: BlackjackChart) => Move | null;

const level =
  (complexity: Complexity): Chooser =>
  (hand, rules) =>
    basicStrategy(complexity, hand, rules);

const CHOOSERS = {
  perfect: (hand, _, chart) => playChart(chart, hand),
  wager: (hand) => playChart(WAGER_CHART, hand),
  easy: level('easy'),
  'bjc-supereasy': level('bjc-supereasy'),
  'bjc-simple': level('bjc-simple'),
  'bjc-great': level('bjc-great'),
  optimal: level('advanced'),
  wizard: decideWizard,
  '1326': level('advanced'),
  oscarsGrind: level('advanced'),
} as const satisfies Readonly<Record<string, Chooser>>;

export type StrategyId = keyof typeof CHOOSERS;

const PROGRESSIONS: readonly string[] = ['wager', '1326', 'oscarsGrind'] satisfies ProgressionMode[];

/** Returns the strategy's own rule for the stakes, which has the same name. Null: it has none. */
export const progressionOf = (strategy: StrategyId) =>
  PROGRESSIONS.includes(strategy) ? (strategy as ProgressionMode) : null;

export const playsChart = (strategy: StrategyId) => strategy === 'perfect' || strategy === 'wager';

/** Returns one of the legal actions for the active hand. Null: the strategy plays none of them. */
export function decide(
  { strategy, doubleMode, chart }: BlackjackSettings,
  hand: Omit<Situation, 'legal'> & { readonly legal: readonly BlackjackAction[] },
): BlackjackAction | null {
  const offersInsurance = hand.legal.some((action) => action === 'insurance' || action === 'noInsurance');
  // Insurance loses money on average, so every strategy declines it.
  if (offersInsurance) return hand.legal.includes('noInsurance') ? 'noInsurance' : null;
  const rules = {
    ...DEFAULT_RULES,
    mayDouble: playsChart(strategy) ? () => true : doubleAllowed(doubleMode),
  };
  const situation = { ...hand, legal: hand.legal as readonly Move[] };
  return CHOOSERS[strategy]({ ...situation, legal: narrowMoves(situation, rules) }, rules, chart);
}

const PREFERENCES: Readonly<Record<ChartAction, readonly Move[]>> = {
  H: ['hit', 'stand'],
  S: ['stand', 'hit'],
  D: ['double', 'hit', 'stand'],
  DS: ['double', 'stand', 'hit'],
  P: ['split', 'stand', 'hit'],
};

function playChart(chart: BlackjackChart, { cards, dealer, legal }: Situation): Move | null {
  const info = handInfo(cards);
  const code = chartCode(chart, info, dealer, true);
  // A pair that can't be split is played by its total.
  const last = code === 'P' && !legal.includes('split') ? chartCode(chart, info, dealer, false) : code;
  return PREFERENCES[last].find((move) => legal.includes(move)) ?? null;
}
