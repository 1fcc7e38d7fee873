import assert from 'node:assert/strict';
import { test } from 'node:test';
import { deriveLegalActions, getActiveHandIndex } from './legal-actions.ts';
import { type BlackjackAction, readRound } from './round.ts';
import { checkOpening, checkTransition } from './transition.ts';

const TENS = ['10', 'J', 'Q', 'K'];

/** Reads "AS 6D hit" as two cards with the action "hit". Default `value`: the total of the cards. */
function hand(text: string, value?: number) {
  const words = text.split(' ').filter(Boolean);
  const cards = words.filter((word) => /^(\d+|[AJQK])[SHDC]$/.test(word));
  const low = cards.reduce((sum, card) => {
    const rank = card.slice(0, -1);
    return sum + (rank === 'A' ? 1 : TENS.includes(rank) ? 10 : Number(rank));
  }, 0);
  const isSoft = low <= 11 && cards.some((card) => card.startsWith('A'));
  return {
    value: value ?? low + (isSoft ? 10 : 0),
    actions: words.filter((word) => !cards.includes(word)),
    cards: cards.map((card) => ({ rank: card.slice(0, -1), suit: card.slice(-1) })),
  };
}

/** Returns a casino answer about a bet of 0.5. "9S 7D hit / ..." lists the player's hands. */
function answer(player: string, dealer: string, more: Record<string, unknown> = {}) {
  const amountMultiplier = (more.amountMultiplier as number) ?? 1;
  return {
    id: 'round',
    active: true,
    currency: 'usdt',
    amount: 0.5 * amountMultiplier,
    amountMultiplier,
    payout: 0,
    payoutMultiplier: 0,
    state: { player: player.split('/').map((one) => hand(one)), dealer: [hand(dealer)] },
    ...more,
  };
}
const round = (...args: Parameters<typeof answer>) => readRound(answer(...args))!;

test('the legal actions follow from the cards, or from the actions that the casino lists', () => {
  const cases: [Parameters<typeof answer>, number, readonly BlackjackAction[]][] = [
    [['9S 7D', '6S'], 0, ['hit', 'stand', 'double']],
    [['8S 8D', '6S'], 0, ['hit', 'stand', 'double', 'split']],
    [['9S 7D', 'AS'], 0, ['noInsurance', 'insurance']],
    [['9S 7D noInsurance', 'AS'], 0, ['hit', 'stand', 'double']],
    [['9S 2D 5H hit', '6S'], 0, ['hit', 'stand']],
    [['AS 5D split / AD 9S split', '6S'], 0, ['stand']],
    [['8S 5D split / 8D 9S split', '6S'], 0, ['hit', 'stand', 'double']],
    [['8S 8D split / 8D 9S split', '6S', { availableActions: ['HIT', 'Split', 'surrender'] }], 0, ['hit']],
    [['8S KD 3H split hit / 8D 9S split', '6S'], 1, ['hit', 'stand', 'double']],
    [['8S 5D split stand / 8D 9S split stand', '6S'], -1, []],
    [['8S 5D', '6S', { active: false }], -1, []],
  ];
  for (const [args, index, actions] of cases) {
    const read = round(...args);
    assert.equal(getActiveHandIndex(read), index, args[0]);
    assert.deepEqual(deriveLegalActions(read), actions, args[0]);
  }
});

test('a round with a missing or invalid part is refused', () => {
  const good = answer('AS 6D', '9S');
  const withPlayer = (player: unknown) => ({ ...good, state: { ...good.state, player } });
  const { amountMultiplier: _, ...bare } = good;
  assert.equal(readRound(bare)?.amountMultiplier, 1);
  assert.equal(readRound({ ...good, amountMultiplier: 1.5 })?.amountMultiplier, 1.5);
  for (const [what, wrong] of Object.entries({
    'no id': { ...good, id: '' },
    'an amount in a text': { ...good, amount: '0.5' },
    'no stake at all': { ...good, amountMultiplier: 0 },
    'a currency in capitals': { ...good, currency: 'USDT' },
    'an ace counted as 1': withPlayer([hand('AS 6D', 7)]),
    'five hands': withPlayer(Array(5).fill(hand('9S 7D'))),
    'no hand': withPlayer([]),
    'two dealers': { ...good, state: { ...good.state, dealer: [hand('9S'), hand('9S')] } },
    'a strange card': withPlayer([{ ...hand('9S'), cards: [{ rank: '9', suit: 'X' }] }]),
    'a strange history': withPlayer([hand('9S 7D 2x')]),
  })) {
    assert.equal(readRound(wrong), null, what);
  }
});

test('an answer that cannot follow from the last action is refused with a code', () => {
  const ended = { active: false };
  type Args = Parameters<typeof answer>;
  const cases: [Args, BlackjackAction, Args, string | null][] = [
    [['9S 7D', '6S'], 'hit', ['9S 7D 2H hit', '6S'], null],
    [['9S 7D', '6S'], 'stand', ['9S 7D stand', '6S KD 9D', ended], null],
    [['9S 2D', '6S'], 'double', ['9S 2D 7H double', '6S KD 9D', { ...ended, amountMultiplier: 2 }], null],
    [['8S 8D', '6S'], 'split', ['8S 3D split / 8D KH split', '6S', { amountMultiplier: 2 }], null],
    [['9S 7D', 'AS'], 'noInsurance', ['9S 7D noInsurance', 'AS'], null],
    [['AS KD blackjack', 'AH'], 'noInsurance', ['AS KD noInsurance blackjack', 'AH KS', ended], null],
    [['9S 2D', '6S'], 'double', ['9S 2D 7H double', '6S KD 9D', ended], 'amount'],
    [['9S 7D', '6S'], 'stand', ['9S 7D 2H stand', '6S KD 9D', ended], 'cards'],
    [['9S 7D', '6S'], 'hit', ['9S 7D 2H hit', '5S'], 'dealer'],
    [['9S 7D', '6S'], 'hit', ['9S 7D', '6S'], 'unchanged'],
    [['9S 7D', '6S'], 'hit', ['9S 7D 2H stand', '6S'], 'action'],
    [['9S 7D', '6S'], 'hit', ['9S 2H hit / 7D KS', '6S'], 'hands'],
    [['8S 8D', '6S'], 'split', ['8D 3D split / 8S KH split', '6S', { amountMultiplier: 2 }], 'split_card'],
    [
      ['8S 3D split / 8D KH split', '6S', { amountMultiplier: 2 }],
      'stand',
      ['8S 3D split stand / 8D 2H split', '6S', { amountMultiplier: 2 }],
      'other_hand',
    ],
    [['9S 7D stand', '6S'], 'hit', ['9S 7D 2H stand hit', '6S'], 'active_hand'],
  ];
  for (const [before, action, after, fault] of cases) {
    const found = checkTransition(round(...after), round(...before), action, 0.5);
    assert.equal(found, fault, `${before[0]} against ${before[1]}: ${action}`);
  }
  assert.equal(checkOpening(round('9S 7D', '6S'), 0.5), null);
  assert.equal(checkOpening(round('9S 7D', '6S'), 0.25), 'amount');
  assert.equal(checkOpening(round('9S 7D / 8S 8D', '6S'), 0.5), 'hands');
});
