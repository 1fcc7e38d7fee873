import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isParallelBetRefusal, isRefused, lacksBalance } from './refusals.ts';
import { findResponse, findResponses, parseAmount, parseSettled, type ReplyInfo } from './replies.ts';

const bet = { id: 'a-1', currency: 'BTC', amount: 2, payout: 3 };

test('a bet is found at any level of a reply, unless there is an error or a second bet', () => {
  const cases: [reply: unknown, info: ReplyInfo, game: string | undefined][] = [
    [{ diceRoll: bet }, {}, 'dice'],
    [{ data: { diceRoll: bet } }, { status: 204 }, 'dice'],
    [{ data: { casino: { minesNext: bet } } }, {}, 'mines'],
    [{ data: { slotsTomeOfLife: { bet } } }, {}, 'tomeoflife'],
    [{ ...bet, game: 'DRAGON_tower' }, {}, 'dragontower'],
    [{ roll: bet }, { game: 'dice' }, 'dice'],
    [{ diceRoll: bet, errors: [] }, {}, 'dice'],
    [{ diceRoll: bet, errors: {} }, {}, undefined],
    [{ diceRoll: bet, data: { errors: ['late'] } }, {}, undefined],
    [{ diceRoll: bet, data: { diceRoll: bet } }, {}, undefined],
    [{ data: { diceRoll: null } }, {}, undefined],
    [{ diceRoll: bet }, { game: 'limbo' }, undefined],
    [{ diceRoll: { ...bet, game: 'limbo' } }, {}, undefined],
    [{ diceRoll: { ...bet, game: 'limbo' } }, { game: 'dice' }, 'dice'],
    [{ diceRoll: { ...bet, game: 'novelty' } }, { game: 'dice' }, 'dice'],
    [{ ...bet, game: 'novelty' }, { game: 'dice' }, undefined],
    [{ diceRoll: bet }, { ok: false }, undefined],
    [{ diceRoll: bet }, { status: 300 }, undefined],
    [{ diceRoll: bet }, { status: '200' as never }, undefined],
    [{ ...bet, game: 'constructor' }, {}, undefined],
    [[{ diceRoll: bet }], {}, undefined],
  ];
  for (const [reply, info, game] of cases) {
    assert.equal(findResponse(reply, info)?.game, game, JSON.stringify([reply, info]));
  }
});

test('a bet is settled if it is over and its amounts make sense', () => {
  const samurai = (nextSpinType: string) => ({ active: false, state: { nextSpinType } });
  const cases: [key: string, changes: object, isSettled: boolean][] = [
    ['diceRoll', {}, true],
    ['diceRoll', { active: true }, false],
    ['diceRoll', { active: 'false' }, false],
    ['blackjackBet', {}, false],
    ['blackjackNext', { active: false }, true],
    ['slotsSamuraiBet', samurai('BONUS'), false],
    ['slotsSamuraiBet', samurai('bonusless'), true],
    ['diceRoll', { id: 'a 1' }, false],
    ['diceRoll', { amount: 0 }, false],
    ['diceRoll', { payout: -1 }, false],
    ['diceRoll', { currency: 'b-tc' }, false],
    ['multiplayerCrashBet', { result: 'busted', payout: 0, payoutMultiplier: 0 }, true],
    ['multiplayerCrashBet', { result: 'busted', payout: 1, payoutMultiplier: 0 }, false],
    ['multiplayerCrashBet', { result: 'cashout' }, true],
    ['multiplayerCrashBet', { result: 'cashout', payout: 1 }, false],
    ['multiplayerCrashBet', { result: 'pending' }, false],
  ];
  for (const [key, changes, isSettled] of cases) {
    const settled = parseSettled({ [key]: { ...bet, ...changes } });
    assert.equal(settled !== null, isSettled, `${key} ${JSON.stringify(changes)}`);
  }
  assert.deepEqual(parseSettled({ diceRoll: bet }, { currency: ' btc ' }), {
    id: 'a-1',
    game: 'dice',
    label: 'Dice',
    currency: 'btc',
    amount: 2,
    payout: 3,
    payoutMultiplier: 1.5,
  });
  assert.equal(parseSettled({ diceRoll: bet }, { currency: 'eth' }), null);
});

test('a Slide batch is only read if all of its bets are valid', () => {
  const placed = { ...bet, slideResult: 'pending', gameId: 'round', cashoutAt: 2 };
  const read = (slideBets: unknown) => findResponses({ data: { slideBets } }, { game: 'slide' }).length;
  assert.equal(read(Array(100).fill(placed)), 100);
  assert.equal(read(Array(101).fill(placed)), 0);
  assert.equal(read([placed, null]), 0);
  assert.equal(read([]), 0);
  const [match] = findResponses({ slideBets: [placed] }, { game: 'slide' });
  assert.equal(match?.bet.active, true);
  assert.deepEqual(match?.bet.state, { cashoutAt: 2, gameId: 'round', status: 'pending' });
});

test('an amount is a number that is not negative, or its plain text', () => {
  const cases: [value: unknown, expected: number][] = [
    ['1e-8', 1e-8],
    ['.5', 0.5],
    [0, 0],
    ['-1', Number.NaN],
    [' 1', Number.NaN],
    ['1,000', Number.NaN],
    ['0x10', Number.NaN],
    ['.', Number.NaN],
    ['1'.repeat(65), Number.NaN],
    [-1, Number.NaN],
    [null, Number.NaN],
  ];
  for (const [value, expected] of cases) assert.equal(parseAmount(value), expected, String(value));
});

test('a reply is a refusal only if it proves that nothing was placed', () => {
  const balance = { errorType: 'insufficientBalance', message: 'No.' };
  const unknown = { message: 'Something went wrong.' };
  const cases: [reply: unknown, status: number | undefined, expected: boolean][] = [
    [undefined, 429, true],
    [undefined, 411, true],
    [{ errors: [unknown] }, 502, false],
    [{ slideBets: [bet] }, 400, false],
    [undefined, 500, false],
    [{}, 200, false],
    [{ errors: [unknown], data: { diceRoll: bet } }, 200, false],
    [{ errors: [{ errorType: 'duplicateIdentifier', message: 'Already placed.' }] }, 400, false],
    [{ errors: [{ errorType: 'invalidIdentifier', message: 'No.' }] }, 400, true],
    [{ errors: [balance] }, 200, true],
    [{ errors: [balance, unknown] }, 200, false],
    [{ errors: [balance], data: { slideBets: [bet] } }, 200, false],
    [{ error: 'Variable "$bets" of type is required' }, 200, true],
  ];
  for (const [reply, status, expected] of cases) {
    assert.equal(isRefused(reply, status), expected, JSON.stringify([reply, status]));
  }
});

test('an error with status 200 is a refusal only if it occurs before the bet is placed', () => {
  const refusals: object[] = [
    { errorType: 'parallelCasinoBet' },
    { errorType: 'insufficientBalance' },
    { errorType: 'bettingSuspended' },
    { errorType: 'minimumBet' },
    { errorType: 'invalidInput' },
    { errorType: 'notAuthenticated' },
    { errorType: 'notFound' },
    { extensions: { code: 'BAD_USER_INPUT' } },
    { message: 'You do not have enough balance to do that.' },
    { message: 'Not enough funds.' },
    { message: 'Please slow down!' },
    { errorType: 'other', message: 'The amount must be above 0.' },
    { errorType: 'other', message: 'The maximum is 100 USD.' },
    { message: 'Invalid multiplier.' },
    { message: 'Daily limit reached. Try again at a later date.' },
    { message: 'The maximum is one bet at a time.' },
    { errorType: 'insufficientBalance', path: ['casino', 'diceRoll'] },
  ];
  const failures: object[] = [
    { message: 'Internal server error' },
    { errorType: 'internal', message: 'Invalid time value' },
    { message: 'Invalid time value' },
    { extensions: { code: 'INTERNAL_SERVER_ERROR' }, message: 'Your balance is below its minimum.' },
    { message: 'Time limit exceeded' },
    { message: 'Maximum execution time of 30 seconds exceeded' },
    { message: 'Maximum call stack size exceeded' },
    { message: 'Not enough replicas have written the entry' },
    { message: 'Insufficient resources' },
    { message: 'Invalid response from the game server' },
    { errorType: 'notFound', path: ['plinkoBet', 'user'] },
    { errorType: 'notFound', path: ['slideBets', 0] },
    {},
  ];
  for (const error of [...refusals, ...failures]) {
    const reply = { errors: [error], data: null };
    assert.equal(isRefused(reply, 200), refusals.includes(error), JSON.stringify(error));
  }
});

test('a bet came too early only if every error is parallelCasinoBet', () => {
  const early = { errorType: 'parallelCasinoBet', message: 'Wait.' };
  assert.equal(isParallelBetRefusal({ errors: [early, early] }), true);
  assert.equal(isParallelBetRefusal({ errors: [early, { message: 'No funds.' }] }), false);
  assert.equal(isParallelBetRefusal({ errors: [early], data: { diceRoll: bet } }), false);
  assert.equal(isParallelBetRefusal({}), false);
});

test('a lack of balance is recognised by the type or the message of the error', () => {
  for (const [error, lacks] of [
    [{ errorType: 'insufficientBalance' }, true],
    [{ extensions: { code: 'BALANCE_TOO_LOW' } }, true],
    [{ errorType: 'insufficient-funds' }, true],
    [{ message: 'You do not have enough balance to do that.' }, true],
    [{ errorType: 'bettingSuspended', message: 'Your balance is locked.' }, false],
  ] as const) {
    assert.equal(lacksBalance({ errors: [error] }), lacks, JSON.stringify(error));
  }
});
