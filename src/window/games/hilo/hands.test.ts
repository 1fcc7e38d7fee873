import assert from 'node:assert/strict';
import { test } from 'node:test';
import { strictBasics } from '../kit/bet.ts';
import type { PlayingCard, Rank, Suit } from '../kit/cards/card.ts';
import { endedHand, followHand } from './follow.ts';
import type { Guess } from './guesses.ts';
import {
  cardsPlan,
  directionPlan,
  type HiloHand,
  type HiloPlan,
  handText,
  isHit,
  nextGuess,
  openedPlan,
  patternPlan,
  stopRule,
} from './plans.ts';
import { cashOut, guessing, hiloScript, scriptPlan } from './script.ts';

const card = (text: string): PlayingCard => ({
  rank: text.slice(0, -1) as Rank,
  suit: text.slice(-1) as Suit,
});
/** Reads "6S > JH" as a hand of two cards after one right guess. */
function hand(text: string, multiplier = text.includes(' ') ? 2 : 0): HiloHand {
  const words = { '>': 'higher', '<': 'lower', '=': 'equal' } as const;
  const [first = '', ...rest] = text.split(' ');
  return {
    cards: [first, ...rest.filter((_, i) => i % 2 === 1)].map(card),
    guesses: rest.filter((_, i) => i % 2 === 0).map((sign) => words[sign as keyof typeof words]),
    multiplier,
  };
}

const six = card('6S');
const random = () => 0;
const plans = {
  pattern: patternPlan(['5', '4'], six, random),
  cards: cardsPlan(['A', 'K', 'K', '3'], six),
  direction: directionPlan({ direction: 'higherEqual', count: 2, maxCards: 4, isConsecutive: false }, six),
  red: openedPlan({ mode: 'atLeast', count: 3, color: 'red' }, card('6H'), random),
} satisfies Record<string, HiloPlan>;

test('each way of playing knows its next guess, and when to cash out', () => {
  const cases: readonly [keyof typeof plans, string, Guess | null][] = [
    ['pattern', '6S', 'higherEqual'],
    ['pattern', '6S > JH', 'higherEqual'],
    ['pattern', '6S > JH > QH', null],
    ['cards', 'AS', 'higher'],
    ['cards', 'AS > KH', 'equal'],
    ['cards', 'AS > KH = KD', 'lower'],
    ['cards', 'AS > KH = KD < 3C', null],
    ['cards', 'AS > QH', null],
    ['direction', 'AS', 'higher'],
    ['direction', 'AS > QH', 'lowerEqual'],
    ['direction', 'AS > 2H > 5C', null],
    ['red', '6H', 'higherEqual'],
    ['red', '6H > JD', 'lowerEqual'],
    ['red', '6H > JS', null],
    ['red', '6H > JD < 2H', null],
  ];
  for (const [way, text, guess] of cases) {
    assert.equal(nextGuess(plans[way], hand(text), 0, false), guess, `${way}: ${text}`);
  }
  assert.deepEqual(
    Object.values(plans).map(({ startCard }) => startCard.rank + startCard.suit),
    ['6S', 'AS', 'AS', '6H'],
  );
});

test('a hand is a hit if it reaches its goal or the cash-out target, but never if it is lost', () => {
  const cases: readonly [keyof typeof plans, string, number, number, boolean][] = [
    ['pattern', '6S > JH', 2, 2, true],
    ['pattern', '6S > JH > QH', 2, 0, false],
    ['pattern', '6S > JH', 1.9, 2, false],
    // This is 12.87 * 13 / 11 with its rounding error.
    ['pattern', '6S > JH', 15.209999999999999, 15.21, true],
    ['cards', 'AS > KH = KD < 3C', 2, 0, true],
    ['cards', 'AS > QH', 2, 0, false],
    ['direction', 'AS > 2H > 5C', 2, 0, true],
    ['red', '6H > JD < 2H', 2, 0, true],
    ['red', '6H > JD < 2S', 2, 0, false],
    ['red', '6H > JD < QH', 0, 0, false],
  ];
  for (const [way, text, multiplier, cashoutAt, expected] of cases) {
    assert.equal(isHit(plans[way], hand(text, multiplier), cashoutAt), expected, `${way}: ${text}`);
  }
});

test('a ticked stop rule without a target does not count, so Mode RH alone can end the run', () => {
  const cases: readonly [keyof typeof plans, string, number, boolean, boolean][] = [
    ['pattern', '6S > JH', 0, true, false],
    ['pattern', '6S > JH', 3, true, true],
    ['pattern', '6S > JH', 3, false, false],
    ['direction', 'AS > QH', 0, true, true],
    ['cards', 'AS > QH', 0, true, true],
    ['cards', 'AS > QH', 0, false, false],
    // The run has found its cards.
    ['cards', 'AS > KH = KD < 3C', 0, false, true],
  ];
  for (const [way, text, cashoutAt, isTicked, expected] of cases) {
    assert.equal(stopRule(plans[way], hand(text), cashoutAt, isTicked).enabled, expected, `${way}: ${text}`);
  }
});

test('after Stop, a pattern is finished, but a goal is given up after the first right guess', () => {
  assert.equal(nextGuess(plans.red, hand('6H > JD'), 0, true), null);
  assert.equal(nextGuess(plans.red, hand('6H'), 0, true), 'higherEqual');
  assert.equal(nextGuess(plans.pattern, hand('6S > JH'), 0, true), 'higherEqual');
});

test('an answer that does not follow from the last hand is refused', () => {
  const before = hand('6S');
  const step = guessing('higher');
  const answer = (text: string, payoutMultiplier: unknown, active: unknown = true) => ({
    active,
    state: { rounds: [{ card: { rank: 'A', suit: 'S' } }, { card: card(text), payoutMultiplier }] },
  });
  assert.deepEqual(followHand(answer('9H', 1.8), six, before, step), hand('6S > 9H', 1.8));
  assert.equal(followHand(answer('2H', 0, false), six, before, step)?.multiplier, 0);
  for (const [why, bet] of Object.entries({
    'a wrong guess ends the hand': answer('2H', 1.8),
    'no such card': answer('1X', 1.8),
    'no multiplier': answer('9H', undefined),
    'open or not': answer('9H', 1.8, null),
    'no rounds': { active: true, state: {} },
  })) {
    assert.equal(followHand(bet, six, before, step), null, why);
  }

  const opened = (rank: string) => ({ active: true, state: { startCard: { rank, suit: 'SPADES' } } });
  assert.deepEqual(followHand(opened('6'), six, null, null), before);
  assert.equal(followHand(opened('7'), six, null, null), null);
  assert.equal(followHand({ active: true }, six, before, cashOut('mine')), null);
});

test('a lost hand is recognised even if the casino only sends its last round', () => {
  const state = {
    startCard: card('6S'),
    rounds: [{ card: card('2H'), guess: 'higher', payoutMultiplier: 0 }],
  };
  const lost = { id: 'one', active: false, state };
  const stake = { amount: 3, currency: 'usdt', identifier: 'mine' };
  const guess = guessing('higher');
  assert.deepEqual(strictBasics(endedHand(lost, 3, guess), stake), {
    id: 'one',
    amount: 3,
    payout: 0,
    multiplier: 0,
    currency: 'usdt',
  });
  assert.equal(
    strictBasics(endedHand({ ...lost, payout: 4, payoutMultiplier: 2 }, 3, guess), stake)?.payout,
    4,
  );
});

test('a cash-out can be read without its stake, but not without its payout', () => {
  const stake = { amount: 3, currency: 'usdt', identifier: 'mine' };
  const read = (bet: object) =>
    strictBasics(endedHand({ id: 'one', active: false, ...bet }, stake.amount, cashOut('mine')), stake);
  assert.equal(read({ payout: 6, payoutMultiplier: 2 })?.amount, 3);
  assert.equal(read({ payoutMultiplier: 2 }), null);
});

test('a script can only choose guesses that the casino accepts for the card', () => {
  const choices = scriptPlan(six, random)!;
  const stake = { amount: 1, currency: 'usdt', identifier: 'mine' };
  const open = (text: string) => ({ id: 'bet', choices, stake, state: hand(text) });
  const played = (text: string, action: string) => hiloScript.step({ action }, open(text));
  assert.deepEqual(played('6S > KH', 'lower'), guessing('lower'));
  assert.deepEqual(played('6S > KH', 'cashout'), cashOut('mine'));
  assert.equal(played('6S > KH', 'lowerEqual'), null);
  assert.equal(played('6S', 'cashout'), null);
  assert.deepEqual(hiloScript.describe(open('AS')).availableActions, ['higher', 'equal', 'skip']);
  assert.equal(scriptPlan({ rank: '1', suit: 'S' }, random), null);
});

test('a result row shows the hand card by card', () => {
  assert.equal(handText(hand('AS > 7H < 3D = 3C')), 'A♠ > 7♥ < 3♦ = 3♣');
});
