/*
 * Tests the catalog from both sides: what a script hands in, and what it gets back from a reply.
 * Most tests are tables of a game, an input and the expected output, run through one loop.
 * Settings are first checked and completed, then written into request bodies, with stakes split or
 * rounded to the wallet's precision. Later tests cover the actions of a hand, the state that
 * scripts read and the chips on a table. The strict comparisons also fail on a key too many, so an
 * expected body shows what must be absent.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Fields } from '../../json.ts';
import { getScriptGame, validateAction, validateSettings } from './checks.ts';
import { extractResult, projectAction, projectDecision, toPublicState } from './exchange.ts';
import { SCRIPT_GAMES } from './games.ts';

/** Returns the completed settings, or the first thing that is wrong with them. */
function settle(game: string, settings: unknown): unknown {
  // Both outcomes come back as one value, so a table can expect an object for success and a text
  // for refusal.
  const check = validateSettings(game, settings);
  return check.ok ? check.settings : check.error;
}

/**
 * `more` is spread last and can add `nativeAmount` or `precision`. Without them, the amount 5 of
 * the body has to come through unchanged, unless the game replaces it.
 */
function bodyOf(game: string, settings: Fields, more: Fields = {}): Fields {
  return projectDecision({ game, body: { amount: 5, identifier: 'x' }, settings, ...more });
}

test('settings are completed from the starter settings, or refused with their first fault', () => {
  // Many rows depend on the starter settings. For Mines, 23 mines leave 2 of 25 spaces, too few
  // for the three starter tiles. For Primedice, 25 to 25.02 leaves just 25.01 as a winning result,
  // and 25 to 25.01 leaves none. The target 0.29 is there because `0.29 * 100` is slightly below
  // 29 in floating point, so a plain test for whole steps would refuse it.
  const cases: [game: string, settings: unknown, expected: unknown][] = [
    ['DICE', { multiplier: 2 }, { multiplier: 2, condition: 'above' }],
    ['dice', { target: 50 }, { condition: 'above', target: 50 }],
    ['dice', { target: 0.29 }, { condition: 'above', target: 0.29 }],
    ['dice', { target: 50, multiplier: 2 }, 'Give Dice a target or a multiplier, not both.'],
    ['dice', { target: 50.005 }, 'settings.target must be a number in steps of 0.01 from 0.01 to 99.99.'],
    ['dice', { toString: 1 }, 'settings.toString is not supported for Dice.'],
    ['dice', [], 'settings must be an object.'],
    ['coin', {}, 'Unsupported game.'],
    ['flip', { pattern: [' H ', 't'] }, { pattern: ['heads', 'tails'] }],
    ['flip', { pattern: ['x'] }, 'settings.pattern[0] must be one of: heads, tails.'],
    ['limbo', { extraBet: true }, { multiplier: 2, extraBet: true, extraMultiplier: 10 }],
    ['limbo', { extraBet: 'true' }, 'settings.extraBet must be one of: false, true.'],
    ['wheel', { segments: '10' }, 'settings.segments must be one of: 10, 20, 30, 40, 50.'],
    ['keno', { numbers: [1, 1] }, 'settings.numbers cannot contain duplicates.'],
    ['keno', { numbers: [] }, 'settings.numbers must contain 1–10 entries.'],
    ['bars', { difficulty: 'hard' }, { difficulty: 'hard', tiles: [1, 2] }],
    ['mines', { mines: 23 }, 'The selected tiles exceed the number of safe spaces.'],
    ['pump', { difficulty: 'expert', rounds: 16 }, 'The highest round for the difficulty expert is 15.'],
    ['pump', { rounds: 24 }, { difficulty: 'easy', rounds: 24 }],
    [
      'dragon-tower',
      { difficulty: 'hard', columns: [3] },
      'A floor has only 2 columns at the difficulty hard.',
    ],
    [
      'primedice',
      { target2: 25.01 },
      'Primedice boundaries must be ordered with at least one winning result per interval.',
    ],
    ['primedice', { target2: 25.02 }, { condition: 'rollBetween', target1: 25, target2: 25.02 }],
    ['primedice', { target3: 80 }, 'target3 and target4 are only supported in rollBetweenTwo mode.'],
    ['primedice', { condition: 'rollBetweenTwo' }, 'rollBetweenTwo needs target1 to target4.'],
    [
      'roulette',
      { bets: [{ group: 'colors', value: 'number3' }] },
      'A Roulette value does not belong to its group.',
    ],
    [
      'baccarat',
      { bets: [{ value: 'tie' }, { value: 'tie', weight: 2 }] },
      'Table placements cannot be duplicated.',
    ],
    ['baccarat', { bets: [{ weight: 2 }] }, 'settings.bets[0].value is required.'],
    ['scarab', { bonus: 1 }, 'settings.bonus is not supported for Scarab Spin.'],
  ];
  for (const [game, settings, expected] of cases) {
    assert.deepEqual(settle(game, settings), expected, `${game} ${JSON.stringify(settings)}`);
  }
  // Pins the order of the first keys, which a comparison of single entries would not notice.
  assert.deepEqual(Object.keys(SCRIPT_GAMES).slice(0, 3), ['dice', 'primedice', 'diamonds']);
  // Empty settings give the field checks nothing to look at. This shows that the starter settings
  // of each game pass its own `check` and come back unchanged.
  for (const game of Object.keys(SCRIPT_GAMES)) {
    assert.deepEqual(settle(game, {}), getScriptGame(game)!.starterSettings, game);
  }
});

test('a plan is written into the request that the window built', () => {
  // The Dice rows fit a winning range of 99 divided by the multiplier. For 2 that is 49.5, so
  // `below` has the target 49.5 and `above` has 100 - 49.5 = 50.5; for 9900 it is the smallest
  // step, 0.01. Positions count from 1 in settings and from 0 in requests, so Keno's 1 and 40
  // become 0 and 39.
  const cases: [game: string, settings: Fields, expected: Fields][] = [
    ['dice', { multiplier: 2 }, { condition: 'above', target: 50.5 }],
    ['dice', { multiplier: 2, condition: 'below' }, { condition: 'below', target: 49.5 }],
    ['dice', { multiplier: 1.0102 }, { condition: 'above', target: 2 }],
    ['dice', { multiplier: 9900, condition: 'below' }, { condition: 'below', target: 0.01 }],
    [
      'primedice',
      {},
      { condition: 'rollBetween', target1: 25, target2: 74.51, target3: null, target4: null },
    ],
    ['keno', { numbers: [1, 40] }, { risk: 'low', numbers: [0, 39] }],
    ['limbo', { extraBet: true }, { multiplierTargets: [2, 10] }],
    ['limbo', { extraBet: false, extraMultiplier: 10 }, { multiplierTarget: 2 }],
    ['mines', {}, { minesCount: 3, fields: [0, 1, 2] }],
    ['dragontower', {}, { difficulty: 'easy', eggs: [0, 0, 0] }],
    ['drill', {}, { pick: 3, target: 2 }],
    ['blackjack', {}, {}],
  ];
  for (const [game, settings, expected] of cases) {
    assert.deepEqual(bodyOf(game, settings), { amount: 5, identifier: 'x', ...expected }, game);
  }
  // The body has leftovers of both forms of the bet. Without an extra bet, the list must disappear
  // and the single target must be overwritten, here by 2.
  const old = { multiplierTargets: [2, 10], multiplierTarget: 3 };
  assert.deepEqual(projectDecision({ game: 'limbo', body: old }), { multiplierTarget: 2 });

  // With a body that has `variables`, the values go in there and the query text stays untouched.
  // The amount turns from text into a number and the currency into lower case.
  const body = { query: 'mutation', variables: { amount: 1, currency: 'x' } };
  assert.deepEqual(
    projectDecision({
      game: 'flip',
      body,
      settings: { pattern: ['t'] },
      nativeAmount: '0.10',
      currency: 'BTC',
    }),
    { query: 'mutation', variables: { amount: 0.1, currency: 'btc', guesses: ['tails'] } },
  );
  // A leading zero, an exponent and a sign are all refused. Null is refused too, instead of
  // counting as a missing amount that leaves the body's own in place.
  for (const amount of ['01', '1e-7', '-1', null]) {
    const message = 'A non-negative resolved native amount is required.';
    assert.throws(() => bodyOf('dice', {}, { nativeAmount: amount }), { message }, String(amount));
  }
});

test('one stake is split over the places of a table without losing a unit', () => {
  // A place without a weight counts as 1, so red gets one third and the number two thirds.
  const bets = [
    { group: 'colors', value: 'colorRed' },
    { group: 'numbers', value: 'number3', weight: 2 },
  ];
  // The stake is 100000001 units of the eighth decimal. Rounded down, the shares are 33333333 and
  // 66666667, which leaves one unit over; red gets it, and the sum is exact again. The `amount` of
  // the body must be gone, because each place now has its own.
  assert.deepEqual(bodyOf('roulette', { bets }, { nativeAmount: '1.00000001' }), {
    identifier: 'x',
    colors: [{ value: 'colorRed', amount: 0.33333334 }],
    numbers: [{ value: 'number3', amount: 0.66666667 }],
  });
  const even = ['player', 'tie', 'banker'].map((value) => ({ value }));
  // Equal weights leave one unit of 100000000 over, and the first place gets it.
  assert.deepEqual(bodyOf('baccarat', { bets: even }, { nativeAmount: 1 }), {
    identifier: 'x',
    player: 0.33333334,
    tie: 0.33333333,
    banker: 0.33333333,
  });
  // Two units cannot cover three places, and a place without a stake is not allowed.
  assert.throws(() => bodyOf('baccarat', { bets: even }, { nativeAmount: '0.00000002' }), /too small/);
  assert.throws(() => bodyOf('roulette', { bets }, { nativeAmount: '0.001', precision: 2 }), /exceeds/);

  // Slide bets have amounts of their own instead of weights.
  const slide = {
    game: 'slide',
    body: { variables: {} },
    settings: { bets: [{ amount: 0.1 + 0.2, multiplier: 2 }] },
  };
  // `0.1 + 0.2` is 0.30000000000000004 in floating point. Such noise must be rounded away, not
  // refused as too many decimals.
  assert.deepEqual(projectDecision(slide), { variables: { bets: [{ amount: 0.3, cashoutAt: 2 }] } });
  // Nine decimals are a real excess at the default precision, so they are refused instead of
  // rounded. The last line accepts the same bet with precision 9.
  const fine = { ...slide, settings: { bets: [{ amount: 0.123456789, multiplier: 2 }] } };
  assert.throws(() => projectDecision(fine), /exceeds the selected wallet precision/);
  assert.ok(projectDecision({ ...fine, precision: 9 }));
});

test('an action is written into the next request of a hand, if the hand offers it', () => {
  const cards = ['2', '3', '4', '5', '6'].map((rank) => ({ rank, suit: 'S' }));
  // Without a round, the key is left out altogether instead of being set to undefined.
  const project = (game: string, decision: unknown, round?: Fields) =>
    projectAction({ game, body: { id: 1 }, decision, ...(round && { round }) });
  assert.deepEqual(project('videopoker', { action: 'draw', hold: [1, 3] }, { cards }), {
    id: 1,
    held: [cards[0], cards[2]],
  });
  // These three calls have no round, so nothing says which actions are offered, and they pass. The
  // first refusal below has `availableActions` and fails.
  assert.deepEqual(project('hilo', { action: 'cashout' }), { id: 1 });
  assert.deepEqual(project('hilo', { action: 'higher' }), { id: 1, guess: 'higher' });
  assert.deepEqual(project('blackjack', { action: 'hit' }), { id: 1, action: 'hit' });

  // A missing `hold` and an empty one are different: the first is a fault of the action, while the
  // second is valid and fails only because the round has no cards. The name `constructor` exists
  // on every plain object, so the row shows that inherited names do not pass as actions.
  const refusals: [game: string, decision: unknown, round: Fields, message: string][] = [
    [
      'hilo',
      { action: 'higher' },
      { availableActions: ['lower'] },
      'That action is not available in the current hand.',
    ],
    ['videopoker', { action: 'draw' }, { cards }, 'action.hold is required.'],
    [
      'videopoker',
      { action: 'draw', hold: [6] },
      { cards },
      'action.hold[0] must be an integer from 1 to 5.',
    ],
    ['videopoker', { action: 'draw', hold: [] }, {}, 'The initial five cards are unavailable.'],
    ['blackjack', { action: 'hit', hold: [] }, {}, 'action.hold is not supported.'],
    ['blackjack', { action: 'constructor' }, {}, 'Unsupported action for this game.'],
    ['dice', { action: 'hit' }, {}, 'Unsupported action for this game.'],
  ];
  for (const [game, decision, round, message] of refusals) {
    assert.throws(() => project(game, decision, round), { message }, message);
  }
  assert.deepEqual(validateAction('hilo', { action: 'skip' }), { ok: true, action: { action: 'skip' } });
});

test('a script gets the bet of a reply, with positions counted from 1', () => {
  // The bet is found with or without the `data` wrapper, and also under the name of a later step,
  // such as `hiloCashout`.
  assert.deepEqual(extractResult('dice', { data: { diceRoll: { id: 'x' } } }), { id: 'x' });
  assert.deepEqual(extractResult('hilo', { hiloCashout: { id: 'y' } }), { id: 'y' });
  // An array is not a bet, so the result is null and not an empty list.
  assert.equal(extractResult('dice', { diceRoll: [] }), null);

  // The second Keno row contains 40, which cannot be a position counted from 0 on a board of 40.
  // The whole list then stays as it is, even its 0. The rows for Mines and Moles show that
  // positions inside `rounds` are moved as well.
  const cases: [game: string, state: unknown, expected: unknown][] = [
    ['keno', { drawnNumbers: [0, 39], risk: 'low' }, { drawnNumbers: [1, 40], risk: 'low' }],
    ['keno', { drawnNumbers: [0, 40] }, { drawnNumbers: [0, 40] }],
    ['mines', { mines: [0, 24], rounds: [{ field: 3 }] }, { mines: [1, 25], rounds: [{ field: 4 }] }],
    ['moles', { rounds: [{ pick: 0, molePositions: [6] }] }, { rounds: [{ pick: 1, molePositions: [7] }] }],
    [
      'dragontower',
      { difficulty: 'hard', tilesSelected: [0, 1] },
      { difficulty: 'hard', tilesSelected: [1, 2] },
    ],
    ['diamonds', { hand: ['Orange', 'red'] }, { hand: ['pink', 'red'] }],
    ['dice', null, {}],
  ];
  for (const [game, state, expected] of cases) assert.deepEqual(toPublicState(game, state), expected, game);
});

test('the chips of a script are worth its stake in US dollars, within the limits of the table', () => {
  // Each weight gets a number of its own, so the placements are never duplicates.
  const chipsOf = (amount: string, usdRate: number, ...weights: number[]) => {
    const bets = weights.map((weight, i) => ({ group: 'numbers', value: `number${i}`, weight }));
    return getScriptGame('roulette')!.controls!({ bets } as never, { amount, precision: 8, usdRate }).chips;
  };
  // 0.3 at a rate of 64,000 is worth 19,200 US dollars, which the weights 1 and 2 split into 6400
  // and 12,800.
  assert.deepEqual(chipsOf('0.3', 64_000, 1, 2), [
    { group: 'numbers', value: 'number0', usd: 6400 },
    { group: 'numbers', value: 'number1', usd: 12_800 },
  ]);
  // Both limits themselves are still accepted; the refusals below lie just outside them.
  assert.ok(chipsOf('0.00011', 1, 1));
  assert.ok(chipsOf('10000000', 1, 1));
  // The last row puts 6,000,000 on each of two places. Each is within the limit for one placement,
  // so only the limit for the total can refuse it.
  const refused: [amount: string, usdRate: number, weights: number[], why: RegExp][] = [
    ['1', 0, [1], /no USD rate/],
    ['0.000109', 1, [1], /0.00011 USD or more/],
    ['10000001', 1, [1], /A script placement exceeds/],
    ['12000000', 1, [1, 1], /The total script stake exceeds/],
  ];
  for (const [amount, usdRate, weights, why] of refused) {
    assert.throws(() => chipsOf(amount, usdRate, ...weights), why);
  }
});
