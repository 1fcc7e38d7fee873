import assert from 'node:assert/strict';
import { test } from 'node:test';
import { CATEGORIES, cardId, evaluateHand, RANKS } from './hand.ts';
import { bestExpectedHold, bestHold, clearCache, prepare } from './planner.ts';
import { matchesTarget, normalizeTarget } from './target.ts';

const cards = (text: string) =>
  text.split(' ').map((card) => ({ rank: card.slice(0, -1), suit: card.slice(-1) }));

test('each hand gets its best category', () => {
  for (const [hand, expected] of [
    ['AS 2D 3C 4H 5S', { category: 'straight', straightHigh: '5', multiplier: 4 }],
    ['10H JH QH KH AH', { category: 'royalFlush', suit: 'H', multiplier: 800 }],
    ['9H 10H JH QH KH', { category: 'straightFlush', straightHigh: 'K' }],
    ['QH KH AH 2H 3H', { category: 'flush', straightHigh: null }],
    ['JC JD 3S 7H 9C', { category: 'jacksOrBetter', rank: 'J', multiplier: 1 }],
    ['10C 10D 3S 7H 9C', { category: 'none', rank: '10', multiplier: 0 }],
    ['KS KH KD 2C 2S', { category: 'fullHouse', tripleRank: 'K', pairRanks: ['2'], rankPattern: '22KKK' }],
    ['KS 9H KD 9C 2S', { category: 'twoPair', rank: null, pairRanks: ['9', 'K'] }],
    ['AS AH AD AC 2S', { category: 'fourOfAKind', rank: 'A' }],
  ] as const) {
    const evaluation = evaluateHand(cards(hand));
    for (const [field, value] of Object.entries(expected)) {
      assert.deepEqual(evaluation[field as keyof typeof evaluation], value, `${hand}: ${field}`);
    }
  }
  assert.throws(() => evaluateHand(cards('AS AS 2D 3D 4D')), /duplicate card/);
  assert.throws(() => evaluateHand(cards('1S AS 2D 3D 4D')), /Invalid card rank/);
});

test('a target can be written in several ways, and an invalid one is refused with a reason', () => {
  for (const [input, expected] of [
    [
      { category: 'any', pattern: 'aakkq' },
      { category: 'pattern', pattern: 'QKKAA' },
    ],
    [
      { category: 'pattern', pattern: ['T', 10, 'j', 'Q', 'K'] },
      { category: 'pattern', pattern: '1010JQK' },
    ],
    [
      { pattern: 'A-K Q,J|9', suit: ' s', rank: 'ANY', category: 'flush' },
      { category: 'flush', suit: 'S', pattern: '9JQKA' },
    ],
    [
      { category: 'fullHouse', fullHouseRanks: ['K', 2] },
      { category: 'fullHouse', fullHouseRanks: ['2', 'K'] },
    ],
  ]) {
    const target = normalizeTarget(input);
    assert.equal(JSON.stringify(target), JSON.stringify(expected));
    assert.equal(JSON.stringify(normalizeTarget(target)), JSON.stringify(target));
  }
  for (const [input, message] of [
    [null, 'Choose a target hand.'],
    [{ category: 'toString' }, 'Invalid target hand.'],
    [{ category: 'pattern', pattern: 'KKKQ' }, 'The rank pattern must contain exactly five cards.'],
    [{ category: 'pattern', pattern: 'AAAAA' }, 'A rank pattern cannot contain five cards of the same rank.'],
    [{ category: 'pattern', pattern: 'KKKQX' }, 'Invalid rank pattern. Example: KKKQQ or 10JQKA.'],
    [{ category: 'pattern' }, 'Enter the five ranks for the target pattern.'],
    [{ category: 'twoPair', straightHigh: 'K' }, 'The straight range only applies to a straight.'],
    [{ category: 'straight', straightHigh: '4' }, 'A straight must end between 5 and A.'],
    [{ category: 'fullHouse', tripleRanksAny: ['', 'K'] }, 'Invalid card rank. Use 2-10, J, Q, K or A.'],
    [{ category: 'fullHouse', fullHouseRanks: ['K', 'K'] }, 'Full house cannot contain duplicate ranks.'],
    [
      { category: 'fullHouse', tripleRank: 'K', tripleRanksAny: ['K', 'Q'] },
      'Choose either one triple rank or alternative triple ranks.',
    ],
  ] as const) {
    assert.throws(() => normalizeTarget(input), { message }, JSON.stringify(input));
  }
});

test('the planner finds all hands of the deck that meet a target', () => {
  for (const [category, { maxCandidates, multiplier }] of Object.entries(CATEGORIES)) {
    if (multiplier) assert.equal(prepare({ category }).candidateCount, maxCandidates, category);
  }
  for (const [target, count] of [
    [{ category: 'royalFlush', suit: 'H' }, 1],
    [{ category: 'royalFlush', straightHigh: 'K' }, 0],
    [{ category: 'twoPair', pairRank: 'K', secondPairRank: 'K' }, 0],
    [{ category: 'pattern', pattern: 'KKKQQ', suit: 'S' }, 0],
    [{ category: 'pattern', pattern: '10JQKA' }, 1024],
    [{ category: 'fullHouse', fullHouseRanks: ['K', '2'] }, 48],
  ] as const) {
    assert.equal(prepare(target).candidateCount, count, JSON.stringify(target));
  }
});

test('the hold has the best chance of the target', () => {
  const choice = bestHold(cards('KS KH KD 2C 7H'), { category: 'fullHouse' });
  assert.deepEqual(choice.heldIndices, [0, 1, 2, 3]);
  assert.deepEqual([choice.mask, choice.winningOutcomes, choice.totalOutcomes], [15, 3, 47]);
  const impossible = bestHold(cards('KS KH KD 2C 7H'), { category: 'royalFlush', straightHigh: 'K' });
  assert.deepEqual([impossible.possible, impossible.mask, impossible.totalOutcomes], [false, 0, 1533939]);
  assert.deepEqual(bestHold(cards('KS KH KD 2C 2H'), { category: 'fullHouse' }).probability, 1);
  // With four kings, the fifth card doesn't matter. If two holds are equal, the one with more cards is taken.
  assert.deepEqual(bestHold(cards('KS KH KD KC 7H'), { category: 'fourOfAKind' }).mask, 31);
});

test('the chances of a hold are the same as when every possible draw is tried', () => {
  const deck = RANKS.flatMap((rank) => ['S', 'H', 'D', 'C'].map((suit) => ({ rank, suit })));
  for (const [hand, target] of [
    ['10H JH QH 4C 4D', { category: 'straight' }],
    ['9S 9H KD KC 2S', { category: 'fullHouse', tripleRanksAny: ['9', 'A'] }],
    ['AS 3S 8S JS 2D', { category: 'flush' }],
  ] as const) {
    const dealt = cards(hand);
    const rest = deck.filter(
      ({ rank, suit }) => !dealt.some((card) => card.rank === rank && card.suit === suit),
    );
    assert.equal(rest.length, 47);
    const { outcomesByMask } = bestHold(dealt, target);
    for (const mask of [15, 7, 27, 13]) {
      const held = dealt.filter((_, place) => mask & (1 << place));
      const draws = rest.flatMap((one, i) =>
        held.length === 4 ? [[one]] : rest.slice(i + 1).map((two) => [one, two]),
      );
      const hits = draws.filter((drawn) => matchesTarget([...held, ...drawn], target)).length;
      assert.equal(outcomesByMask[mask], hits, `${hand}, mask ${mask}`);
    }
  }
  assert.equal(cardId({ rank: 'A', suit: 'C' }), 51);
});

test('the best expected hold has the highest average payout', () => {
  const jacks = bestExpectedHold(cards('JS JH 3C 7D 9S'));
  assert.deepEqual([jacks.mask, jacks.payoutSum, jacks.totalOutcomes], [3, 24780, 16215]);
  assert.equal(jacks.expectedValuesByMask[0]?.toFixed(4), '0.3323');
  clearCache();
  const royal = bestExpectedHold(cards('10H JH QH KH AH'));
  assert.deepEqual([royal.mask, royal.expectedValue], [31, 800]);
});
