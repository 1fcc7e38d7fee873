import assert from 'node:assert/strict';
import { test } from 'node:test';
import { blackjackStrategyVendor, evaluateOptimal } from './basic-strategy.ts';
import { DEALER_LABELS, DEFAULT_CHART, validateChart, WAGER_CHART, withCell } from './chart.ts';
import { type BlackjackSettings, decide } from './decide.ts';
import { dealerOutcomeTable } from './expected-value.ts';
import { cardValue, handInfo } from './hand.ts';
import { DEFAULT_RULES } from './legal-actions.ts';
import type { BlackjackAction } from './round.ts';

/** Reads "A 7" as card values. */
const cards = (text: string) => text.split(' ').map((rank) => cardValue({ rank: rank as 'A' }));
const dealerCard = (label: string) => cards(label)[0]!;
const EVERY_MOVE = ['hit', 'stand', 'double', 'split'] as const;

test('the value of each move is that of an infinite deck, if the dealer has no blackjack', () => {
  const rules = { ...DEFAULT_RULES, mayDouble: () => true };
  for (const [hand, dealer, values] of [
    ['10 6', '10', { stand: -0.54043, hit: -0.539826, double: -1.079653 }],
    ['10 6', '6', { stand: -0.153699 }],
    ['8 8', '10', { split: -0.489488 }],
    ['A 7', '3', { stand: 0.1483, double: 0.177641 }],
    ['A 7', '9', { stand: -0.183163, hit: -0.100744 }],
    ['A A', '6', { split: 0.66738 }],
    ['6 5', 'A', { hit: 0.143001, double: 0.109061 }],
    ['9 9', '7', { stand: 0.399554, split: 0.370004 }],
  ] as const) {
    const situation = { cards: cards(hand), dealer: dealerCard(dealer), handCount: 1, legal: EVERY_MOVE };
    const worth = evaluateOptimal(situation, rules);
    for (const [move, value] of Object.entries(values)) {
      assert.equal(Number(worth.get(move as 'hit')!.toFixed(6)), value, `${hand} against ${dealer}: ${move}`);
    }
  }
  // A dealer who must hit a soft 17 goes bust more often. This helps a player who stands on 12.
  assert.equal(dealerOutcomeTable(6, false).stand(12, false).toFixed(5), (0.42315 * 2 - 1).toFixed(5));
  assert.equal(dealerOutcomeTable(6, true).stand(12, false).toFixed(5), (0.439467 * 2 - 1).toFixed(5));
});

test('the calculator recommends the same moves as the wager chart', () => {
  const moves = { H: 'hit', S: 'stand', D: 'double', DS: 'double', P: 'split' };
  const options = { ...DEFAULT_RULES, strategyComplexity: 'advanced', double: 'any' } as const;
  const hands = {
    hard: (row: string) => (Number(row) > 11 ? [10, Number(row) - 10] : [2, Number(row) - 2]),
    soft: (row: string) => [1, Number(row) - 11],
    pairs: (row: string) => (row === 'AA' ? [1, 1] : Array(2).fill(Number(row.slice(row.length / 2)))),
  };
  for (const section of ['hard', 'soft', 'pairs'] as const) {
    for (const [row, actions] of Object.entries(WAGER_CHART[section])) {
      const hand = hands[section](row);
      // With two cards, hard 4 and 20 are always pairs. At 21 there is nothing to decide.
      if (section !== 'pairs' && (hand[0] === hand[1] || Number(row) === 21)) continue;
      for (const [column, action] of actions.entries()) {
        const dealer = dealerCard(DEALER_LABELS[column]!);
        const found = blackjackStrategyVendor.GetRecommendedPlayerAction(hand, dealer, 1, true, options);
        assert.equal(found, moves[action], `${section} ${row} against ${DEALER_LABELS[column]}`);
      }
    }
  }
});

test('each strategy decides by its own rules, and never outside the legal actions', () => {
  const all: readonly BlackjackAction[] = EVERY_MOVE;
  const insured: readonly BlackjackAction[] = ['insurance', 'noInsurance'];
  type Case = [
    Partial<BlackjackSettings> | BlackjackSettings['strategy'],
    string,
    string,
    BlackjackAction | null,
    { handCount?: number; legal?: readonly BlackjackAction[] }?,
  ];
  const cases: Case[] = [
    ['perfect', '8 8', '10', 'split'],
    ['perfect', '8 8', '10', 'hit', { handCount: 2 }],
    ['perfect', 'A A', '4', 'stand', { legal: ['hit', 'stand'] }],
    ['perfect', '4 4 3', '6', 'hit'],
    [{ strategy: 'perfect', doubleMode: 'none' }, '6 5', '6', 'double'],
    [{ strategy: 'perfect', chart: withCell(DEFAULT_CHART, 'hard', '16', 8, 'S') }, '10 6', 'K', 'stand'],
    ['perfect', 'A 2', '5', 'double'],
    ['wager', 'A 2', '5', 'hit'],
    ['wager', 'A 4', '4', 'hit'],
    ['wager', 'A 3 4', '3', 'stand'],
    ['wager', '10 5 6', '10', 'stand'],
    ['wager', '10 7', 'A', 'noInsurance', { legal: insured }],
    ['wager', '10 7', 'A', null, { legal: ['insurance'] }],
    ['optimal', '4 5', '5', 'double'],
    [{ strategy: 'optimal', doubleMode: '10or11' }, '4 5', '5', 'hit'],
    ['optimal', 'A 5', '6', 'stand', { handCount: 2 }],
    ['1326', '10 6', '10', 'hit'],
    ['oscarsGrind', '10 6', '6', 'stand'],
    ['wizard', '6 5', 'A', 'hit'],
    ['wizard', '6 5', '10', 'double'],
    ['wizard', '6 4', '10', 'hit'],
    ['wizard', 'A 7', '5', 'double'],
    ['wizard', 'A 3 4', '5', 'stand'],
    ['wizard', '9 9', '7', 'stand'],
    ['wizard', '4 4', '5', 'hit'],
    ['wizard', '2 2', '5', 'split'],
    ['bjc-supereasy', '9 9', '6', 'stand'],
    ['bjc-simple', '9 9', '6', 'split'],
    ['easy', '5 4', '2', 'double'],
    ['bjc-great', '5 4', '7', 'hit'],
    ['optimal', '10 7', '6', null, { legal: [] }],
  ];
  for (const [wanted, hand, dealer, action, { handCount = 1, legal = all } = {}] of cases) {
    const settings = {
      strategy: 'perfect',
      doubleMode: 'any',
      chart: DEFAULT_CHART,
      ...(typeof wanted === 'string' ? { strategy: wanted } : wanted),
    } as const;
    const found = decide(settings, { cards: cards(hand), dealer: dealerCard(dealer), handCount, legal });
    assert.equal(found, action, `${settings.strategy}: ${hand} against ${dealer}`);
  }
});

test('a stored chart is only valid if it is complete', () => {
  const stored = () => JSON.parse(JSON.stringify(DEFAULT_CHART)) as Record<string, Record<string, string[]>>;
  assert.ok(validateChart(stored()));
  for (const spoil of [
    (chart) => delete chart.hard!['21'],
    (chart) => chart.soft!['18']!.pop(),
    (chart) => (chart.pairs!.AA![0] = 'p'),
    (chart) => (chart.more = {}),
    (chart) => (chart.soft!['12'] = chart.soft!['13']!),
  ] as ((chart: ReturnType<typeof stored>) => unknown)[]) {
    const chart = stored();
    spoil(chart);
    assert.equal(validateChart(chart), false, String(spoil));
  }
  assert.equal(validateChart(null), false);
});

test('the easier strategies play just what their help says', () => {
  const isWeak = (dealer: number) => dealer >= 2 && dealer <= 6;
  type Rule = (total: number, soft: boolean, pair: number | null, dealer: number) => string | null;
  const superEasy: Rule = (total, soft, pair, dealer) => {
    if (pair === 1 || pair === 8) return 'split';
    if (!soft && (total === 10 || total === 11)) return 'double';
    if (total >= (soft ? 18 : 17) || (!soft && total >= 13 && isWeak(dealer))) return 'stand';
    return 'hit';
  };
  const rules: Partial<Record<BlackjackSettings['strategy'], Rule>> = {
    'bjc-supereasy': superEasy,
    easy: (total, soft, pair, dealer) =>
      !soft && total === 9 && isWeak(dealer) ? 'double' : superEasy(total, soft, pair, dealer),
    'bjc-simple'(total, soft, pair, dealer) {
      if (isWeak(dealer) && [2, 3, 6, 7, 9].includes(pair ?? 0)) return 'split';
      const doubles = soft && !pair ? total >= 16 && total <= 18 : total === 9;
      return isWeak(dealer) && doubles ? 'double' : superEasy(total, soft, pair, dealer);
    },
    'bjc-great'(total, soft, pair, dealer) {
      const upTo = (card: number) => dealer > 1 && dealer <= card;
      const isMiddle = dealer >= 4 && dealer <= 6;
      if (pair === 1 || pair === 8) return 'split';
      if (([2, 3, 7, 9].includes(pair ?? 0) && upTo(8)) || (pair === 6 && upTo(6))) return 'split';
      if (soft) {
        if ((total === 17 || total === 18) && upTo(6)) return 'double';
        if (total >= 14 && total <= 16 && isMiddle) return 'double';
        return total > 18 || (total === 18 && upTo(8)) ? 'stand' : 'hit';
      }
      const doublesUpTo = { 9: 6, 10: 8, 11: 10 }[total];
      if (doublesUpTo) return upTo(doublesUpTo) ? 'double' : 'hit';
      if (total === 12) return isMiddle ? 'stand' : 'hit';
      return total >= 17 || (total >= 13 && upTo(6)) ? 'stand' : 'hit';
    },
  };
  for (const [strategy, rule] of Object.entries(rules)) {
    const settings = { strategy: strategy as 'easy', doubleMode: 'any', chart: DEFAULT_CHART } as const;
    for (let first = 1; first <= 10; first++) {
      for (let second = first; second <= 10; second++) {
        for (let dealer = 1; dealer <= 10; dealer++) {
          const hand = [first, second];
          const { total, soft, pair } = handInfo(hand);
          if (total === 21) continue;
          const found = decide(settings, { cards: hand, dealer, handCount: 1, legal: EVERY_MOVE });
          assert.equal(found, rule(total, soft, pair, dealer), `${strategy}: ${hand} against ${dealer}`);
        }
      }
    }
  }
});
