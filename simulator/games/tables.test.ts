/*
 * Checks roulette, baccarat, blackjack and video poker with prepared results and decks. The first
 * two are settled by a single draw and use the shared tables of cases. The other two go on in
 * steps, so `play` places a bet in a new casino, sends the steps in turn and reports the last
 * answer with the gain.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Card, RANKS, SUITS } from '../cards.ts';
import { type Casino, continueBet, openCasino, placeBet } from '../casino.ts';
import type { Fields } from '../game.ts';
import { ROUTES } from '../games.ts';
import { testCases, testRefusals } from '../test-games.ts';
import { worthOf } from './videopoker.ts';

/** Reads cards from a text like "AS 10H". */
const cards = (text: string) =>
  text.split(' ').map((one) => {
    // The suit is the last character and the rank is all before it, so the rank of 10H keeps both
    // digits.
    const [rank, suit] = [one.slice(0, -1), one.slice(-1)];
    return {
      rank: RANKS.find((known) => known === rank),
      suit: SUITS.find((known) => known === suit),
    } as Card;
  });

const slip = {
  numbers: [{ value: 'number5', amount: 1 }],
  colors: [{ value: 'colorRed', amount: 2 }],
  rows: [{ value: 'row2', amount: 0.5 }],
};
// The number 5 is red and in `row2`, so all stakes of `slip` win, and groups without a stake come
// back as empty lists. Multipliers follow the group order of the game: the second case sends
// `colors` first, yet its 36 for `number0` comes before the 0 for black.
testCases([
  ['roulette', slip, 5, [36, 2, 3], { result: 5, ...slip, ranges: [], parities: [] }],
  [
    'roulette',
    { colors: [{ value: 'colorBlack', amount: 1 }], numbers: [{ value: 'number0', amount: 1 }] },
    0,
    [36, 0],
  ],
  ['roulette', { parities: [{ value: 'parityEven', amount: 1 }] }, 0, [0]],
  // The multipliers are in the order tie, player, banker. The cards are dealt to player and banker in turn.
  [
    'baccarat',
    { tie: 0, player: 1, banker: 2 },
    cards('9S 8H KS AH 2C 2C'),
    [9, 1, 1],
    { result: 'tie', tie: 0 },
  ],
  [
    'baccarat',
    { tie: 0, player: 1, banker: 2 },
    cards('2S 3H 3S KH 7C 2C'),
    [0, 0, 1.95],
    { result: 'banker' },
  ],
  ['baccarat', { tie: 0, player: 1, banker: 2 }, cards('6S 2H KS 3H 9C 2C'), [0, 2, 0], { result: 'player' }],
]);
// In turn: no stake at all, an empty group, a place that belongs to another group, and the same
// place twice.
testRefusals([
  ['roulette', {}],
  ['roulette', { numbers: [] }],
  ['roulette', { numbers: [{ value: 'colorRed', amount: 1 }] }],
  [
    'roulette',
    {
      numbers: [
        { value: 'number1', amount: 1 },
        { value: 'number1', amount: 1 },
      ],
    },
  ],
]);

test('each poker hand pays as its table says', () => {
  // Some hands sit on a limit: the ace may be low in A 2 3 4 5, but Q K A 2 3 is no straight, and
  // a pair of jacks pays while a pair of tens does not.
  const hands: [hand: string, pays: number][] = [
    ['10S JS QS KS AS', 800],
    ['AS 2S 3S 4S 5S', 60],
    ['9S 9H 9D 9C 2S', 22],
    ['9S 9H 9D 2C 2S', 9],
    ['2S 9S KS 4S 5S', 6],
    ['AS 2S 3S 4S 5H', 4],
    ['QS KS AS 2S 3H', 0],
    ['9S 9H 9D 3C 2S', 3],
    ['9S 9H 3D 3C 2S', 2],
    ['JS JH 3D 4C 2S', 1],
    ['10S 10H 3D 4C 2S', 0],
  ];
  for (const [hand, pays] of hands) assert.equal(worthOf(cards(hand)), pays, hand);
});

/** Plays a bet of 1 USDT with its steps. Returns the last answer and the change of the balance. */
function play(id: string, path: string, deck: string, steps: readonly Fields[]) {
  const casino: Casino = openCasino([{ balances: { usdt: 10 } }], 'tables');
  const account = casino.accounts[0]!;
  const step = ROUTES.get(path)?.step;
  assert.ok(step);
  // Video poker is not `identified`, so its bet is placed without an identifier.
  const fields = { amount: 1, currency: 'usdt', ...(id === 'videopoker' ? {} : { identifier: 'bet' }) };
  // The whole deck goes in with the bet. The steps bring no cards and draw on from what the deal
  // has left.
  const told = [placeBet(casino, account, id, fields, cards(deck))];
  for (const [place, more] of steps.entries()) {
    told.push(continueBet(casino, account, id, step, { identifier: `step-${place}`, ...more }));
  }
  return { last: told.at(-1)!, gain: Number(account.balanceText('usdt')) - 10 };
}

// The first four cards go to player, dealer, player, dealer. The others are drawn in this order.
const rounds: [deck: string, actions: string[], stakes: number, gain: number][] = [
  ['10S 6H 9S 10D 5C', ['stand'], 1, -1],
  ['AS 6H KS 10D', [], 1, 1.5],
  ['AS KH KS AD', [], 1, 0],
  ['10S KH KS AD', [], 1, -1],
  ['10S AH KS KD', ['insurance'], 1.5, 0],
  ['10S AH KS 7D', ['insurance', 'stand'], 1.5, 0.5],
  ['AS AH KS 7D', ['noInsurance'], 1, 1.5],
  ['6S 6H 5S 10D 10C 10H', ['double'], 2, 2],
  ['10S 6H 6S 10D 8C', ['hit'], 1, -1],
  ['8S 6H 8D 10D 3C 10S 10C 10H', ['split', 'double', 'stand'], 3, 3],
  ['AS 6H AD 10D KC 5S 10H', ['split', 'stand'], 2, 2],
];
// In the case with insurance and then stand, the stake is 1 + 0.5. The player's 20 beats the
// dealer's 18 and wins 1, the insurance loses 0.5, and the gain is 0.5. With split, double and
// stand, two hands hold 2 + 1 at stake, and both win when the dealer goes over 21.
for (const [deck, actions, stakes, gain] of rounds) {
  test(`blackjack with ${deck}: ${actions.join(', ') || 'nothing to do'} brings ${gain}`, () => {
    const steps = actions.map((action) => ({ action }));
    const { last, gain: gained } = play('blackjack', 'blackjack/next', deck, steps);
    assert.deepEqual(
      [last.active, last.entry.amountMultiplier, last.entry.amount],
      [false, stakes, `${stakes}`],
    );
    // Rounding keeps binary remainders of the subtraction in `play` out of the strict comparison.
    assert.equal(Number(gained.toFixed(9)), gain);
  });
}

test('an open blackjack hand shows one card of the dealer, and refuses illegal actions', () => {
  // The dealer also holds 9D, but the state must show the ace alone, with its value of 11.
  const { last } = play('blackjack', 'blackjack/next', '8S AH 8D 9D', [{ action: 'noInsurance' }]);
  assert.deepEqual(last.entry.state, {
    player: [{ value: 16, actions: ['noInsurance'], cards: cards('8S 8D') }],
    dealer: [{ value: 11, actions: [], cards: cards('AH') }],
  });
  // In turn: the dealer's ace still waits for an answer about insurance, 8 and 9 are no pair, and
  // the dealer shows no ace.
  const wrong = [
    ['8S AH 8D 9D', 'hit'],
    ['8S 5H 9D 9D', 'split'],
    ['8S 5H 9D 9D', 'insurance'],
  ] as const;
  for (const [deck, action] of wrong) {
    assert.throws(() => play('blackjack', 'blackjack/next', deck, [{ action }]), {
      errorType: 'invalidInput',
    });
  }
});

test('video poker keeps the held cards in their places and deals no card twice', () => {
  const held = cards('KS KD');
  // After the first five cards, 2H and KS are passed over because they were dealt before. KC, KH
  // and 3D then fill the free places from left to right.
  const deck = 'KS 2H KD 5C 7C 2H KS KC KH 3D';
  const { last, gain } = play('videopoker', 'video-poker/next', deck, [{ held }]);
  assert.deepEqual(last.entry.state, {
    initialHand: cards('KS 2H KD 5C 7C'),
    playerHand: cards('KS KC KD KH 3D'),
  });
  // Four kings pay 22, less the stake of 1.
  assert.equal(gain, 21);
  assert.throws(() => play('videopoker', 'video-poker/next', deck, [{ held: cards('AS') }]), {
    errorType: 'invalidInput',
  });
});
