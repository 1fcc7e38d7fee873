import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import { test } from 'node:test';
import { writeManual } from '../../../common/scripts/manual.ts';
import type { LastBet, ScriptContext } from '../../../common/scripts/records.ts';
import { LIMITS } from './sandbox.ts';
import { contextOf, startEngine } from './test-engine.ts';

/** Evaluates expressions as a script of this game would. Returns the message of an error. */
async function evaluate(game: string, more?: Partial<ScriptContext>) {
  const context = contextOf(game, more);
  const source = `function beforeBet({ code }) {
    try { return { value: (0, eval)(code) }; } catch (error) { return { value: error.message }; }
  }`;
  const run = await startEngine(source, context);
  return (code: string) =>
    (run.invoke('beforeBet', [{ ...context, code }]).decision as { value: unknown }).value;
}

/** Returns the next bet of a script with these lines, or the message of its error. */
async function decide(game: string, lines: string): Promise<unknown> {
  const context = contextOf(game);
  const source = `gameName = '${game}'; bot.onBet(() => {}); bot.onRound(() => {});\n${lines}`;
  try {
    const { decision } = (await startEngine(source, context)).invoke('beforeBet', [context]);
    const { amount, settings } = decision as { amount: unknown; settings: unknown };
    return [amount, settings];
  } catch (error) {
    return (error as Error).message;
  }
}

test('the variables of a script become the next bet, or an error that names the wrong one', async () => {
  const cases: [game: string, lines: string, expected: unknown][] = [
    ['dice', '', [0, { multiplier: 2, condition: 'above' }]],
    ['dice', 'amount = 0.1 + 0.2; betHigh = false', [0.3, { multiplier: 2, condition: 'below' }]],
    ['dice', 'stake = 0.123456789', [0.12345679, { multiplier: 2, condition: 'above' }]],
    ['dice', 'betSize = 0.000000004', 'The bet size is smaller than one wallet unit.'],
    ['dice', 'target = 1.01; betSize = -1', 'amount must be a finite number of at least 0.'],
    ['dice', 'target = 1.01', 'target must be a finite number of at least 1.0102.'],
    ['dice', 'target = 10000', 'target must be at most 9900.'],
    ['dice', 'mode = "turbo"', 'mode must be slow or fast.'],
    ['dice', 'asyncMode = "yes"', 'asyncMode must be true or false.'],
    ['dice', 'readBetId = "yes"', 'readBetId must be true or false.'],
    [
      'dice',
      'PostIDChat = true; Channel = "Nowhere"',
      'Unknown chat channel. Use a name from the Code documentation.',
    ],
    ['limbo', 'extraBet = false', [0, { multiplier: 2, extraBet: false }]],
    ['limbo', 'extraBet = true', [0, { multiplier: 2, extraBet: true, extraMultiplier: 10 }]],
    ['keno', 'numbers = [1, 1]', 'numbers cannot contain duplicate positions.'],
    ['keno', 'numbers = [0]', 'numbers uses the visible board labels from 1 to 40.'],
    ['keno', 'gridSize = 36', 'Keno gridSize must be 40 for this casino.'],
    ['mines', 'mines = 24; fields = [1, 2]', 'fields must contain 1 to 1 visible board positions.'],
    ['mines', 'fields = [25]', [0, { mines: 3, tiles: [25] }]],
    ['pump', 'difficulty = "expert"; rounds = 16', 'rounds must be an integer from 1 to 15.'],
    ['dragontower', 'difficulty = "medium"; tiles = [4]', 'tiles uses the visible board labels from 1 to 3.'],
    ['flip', 'pattern = [" H ", "tails"]', [0, { pattern: ['heads', 'tails'] }]],
    ['rockpaperscissors', 'pattern = [5]', 'pattern choice must be R, P, S, rock, paper or scissors.'],
    ['snake', 'rounds = 3', [0, { difficulty: 'easy', rolls: 3 }]],
    ['tomeoflife', 'bonusBuy = true', 'bonusBuy is not supported for this casino.'],
    ['hilo', 'startCard = { rank: "1", suit: "S" }', /^startCard\.rank must be one of: A, 2,/],
    [
      'baccarat',
      'playerBetSize = 0.02; bankerBetSize = 0.01',
      [
        0.03,
        {
          bets: [
            { value: 'player', weight: 2 },
            { value: 'banker', weight: 1 },
          ],
        },
      ],
    ],
    ['baccarat', '', 'Set a positive stake on at least one table placement.'],
    ['baccarat', 'lucky6BetSize = 0.01', 'lucky6BetSize is not supported for this casino.'],
    ['baccarat', 'playerBetSize = 1e8', 'playerBetSize is too large to allocate exactly.'],
    [
      'roulette',
      'selection = { colorRed: 0.1 + 0.2, number7: 0.1 }',
      [
        0.4,
        {
          bets: [
            { group: 'colors', value: 'colorRed', weight: 3 },
            { group: 'numbers', value: 'number7', weight: 1 },
          ],
        },
      ],
    ],
    ['roulette', 'selection = { toString: 1 }', 'Unsupported Roulette selection: toString'],
    ['slide', 'betSize = 0.5; target = 3', [0.5, { bets: [{ amount: 0.5, multiplier: 3 }] }]],
    ['slide', 'bets = [{ amount: 1, multiplier: 2, x: 1 }]', 'Each Slide bet accepts amount and multiplier.'],
  ];
  for (const [game, lines, expected] of cases) {
    const found = await decide(game, lines);
    if (expected instanceof RegExp) assert.match(String(found), expected);
    else assert.deepEqual(found, expected, `${game}: ${lines}`);
  }
});

test('a script that cannot start gets an error with the reason and the line', async () => {
  const onBet = 'bot.onBet(() => {});';
  const cases: [game: string, source: string, message: RegExp, line?: number][] = [
    [
      'dice',
      'gameName = "dice"',
      /^Register bot\.onBet\(callback\) before starting\. Write: bot\.onBet\(\(bet\) => \{\}\);$/,
    ],
    ['dice', onBet, /^Set gameName before starting your script\. Write: gameName = 'dice';$/],
    [
      'limbo',
      `${onBet} game = 'dice'`,
      /^This script selects dice\. Open that game before pressing Start\.$/,
    ],
    [
      'blackjack',
      `${onBet} gameName = 'blackjack'`,
      /^Register bot\.onRound\(callback\) for this game\. .* Its answers are BLACKJACK_HIT, /,
    ],
    ['dice', '\ngameName = 5', /^gameName must name a supported Vorn game\.$/, 2],
    ['limbo', '\ngameName = "dice"; function beforeBet() {}', /^This script selects dice\. Open/, 2],
    ['limbo', 'game = "dice"; function beforeBet() {}', /^This script selects dice\. Open/],
    ['dice', '\n\nbot.onBet(5)', /^bot\.onBet requires a function\.$/, 3],
    ['flip', '// mine\nconst pattern = ["h"]', /^"pattern" exists already\. Write "pattern = \.\.\."/, 2],
    ['dice', '\nfunction log() {}', /^"log" exists already\. Choose another name\.$/, 2],
    ['dice', '\nconsole.log(1)', /^Scripts have no console\.log\. Write log\(\.\.\.\) instead\.$/, 2],
    [
      'dice',
      'gameName = dice; // mine',
      /^'dice' is not defined\. If it is a text, write it in quotes: 'dice'\.$/,
      1,
    ],
    ['keno', '\nif (luck > 1) risk = low;', /^'luck' is not defined$/, 2],
    ['dice', '\n  bot.onbet (() => {\n});', /^"bot\.onbet" is not a function\.$/, 2],
    ['dice', `${onBet}\nif (true) {\n\n`, /^The script ends too early: a bracket is not closed\.$/, 4],
    ['dice', '\nwhile (true) {\n  await bet();\n}', /^Only an async function can await\./, 3],
    ['dice', 'throw {}', /^The script threw an error without a message\.$/],
    ['dice', 'throw "long ".repeat(1e6)', /^(long ){100,1000}\w*$/],
  ];
  for (const [game, source, message, line = null] of cases) {
    const context = contextOf(game);
    const start = async () => (await startEngine(source, context)).invoke('beforeBet', [context]);
    await assert.rejects(start, { message, line }, source);
  }
});

test('before the first bet, the console warns once about variables and calls without effect', async () => {
  const cases: [game: string, lines: string, remarks: string[]][] = [
    [
      'dice',
      'amout = 0.01; traget = 10; targets = [2, 3]; count = 1;',
      [
        'This game does not read "amout". Did you mean "amount"?',
        'This game does not read "traget". Did you mean "target"?',
        'No amount is set, so the bet is placed with 0.',
      ],
    ],
    [
      'crash',
      'amount = 1; CashoutAt = 3; target = 3;',
      [
        'This game does not read "CashoutAt". Did you mean "cashoutAt"?',
        'This game does not read "target". It reads cashoutAt.',
      ],
    ],
    [
      'dice',
      'amount = 1; multiplier = 3;',
      ['This game does not read "multiplier". It reads target, betHigh.'],
    ],
    ['snake', 'amount = 1; rolls = 3;', ['This game does not read "rolls". Did you mean "rounds"?']],
    ['dice', 'amount = 1,5; // euros', ['Line 1: "1,5" counts as 1. Write 1.5 with a point.']],
    [
      'dice',
      `amount = 1; // bot.stop
      function afterbet() {
        if (profit < -1) bot.stop;
      }`,
      [
        'Line 2: The window does not call "afterbet". Did you mean "afterBet"?',
        'Line 3: "bot.stop" does nothing without brackets. Write bot.stop().',
      ],
    ],
    [
      'dice',
      'amount = 1; wins = 0; currency = "BTC";',
      ['"wins" can only be read. Setting it changes nothing.'],
    ],
    [
      'dice',
      'amount = 1; bot.onBet(() => bot.stop());',
      ['bot.onBet is set twice. Only the last function is called.'],
    ],
    ['baccarat', 'playerBetSize = 1;', []],
    [
      'blackjack',
      'amount = 1; blackjackInsurance = true; bot.onRound(() => {});',
      ['Insurance is always declined.'],
    ],
    ['slide', 'bets = [{ amount: 1, multiplier: 2 }];', []],
  ];
  for (const [game, lines, remarks] of cases) {
    const context = contextOf(game);
    const run = await startEngine(`${lines}\ngameName = '${game}'; bot.onBet(() => {});`, context);
    const { logs } = run.invoke('beforeBet', [context]);
    assert.deepEqual(
      logs.map(({ args }) => args?.[0]),
      remarks,
    );
    assert.deepEqual(run.invoke('beforeBet', [context]).logs, []);
  }
  const context = contextOf('dice');
  const run = await startEngine('gameName = "dice"; amount = 0.5.toFixed(2); bot.onBet(() => {});', context);
  assert.throws(() => run.invoke('beforeBet', [context]), {
    logs: [{ level: 'info', args: ['amount is the text "0.50". Write Number(...) to make it a number.'] }],
  });
  await assert.rejects(startEngine('currency = "usdt";', contextOf('dice')), {
    message: 'This script plays with usdt. Choose that currency before pressing Start.',
    line: 1,
  });
});

test('after a bet, the console warns about changes and functions without effect', async () => {
  const onBet = (lines: string) => `bot.onBet((bet) => { ${lines} });`;
  const cases: [game: string, source: string, remarks: string[]][] = [
    [
      'roulette',
      `selection = { colorRed: amount }; ${onBet('amount *= 2;')}`,
      ['This bet does not read "amount". It reads selection.'],
    ],
    [
      'roulette',
      `selection = { colorRed: amount }; ${onBet('amount *= 2; selection = { colorRed: amount };')}`,
      [],
    ],
    [
      'slide',
      `bets = [{ amount, multiplier: 2 }]; ${onBet('amount *= 2;')}`,
      ['This bet does not read "amount". It reads target, bets.'],
    ],
    ['slide', onBet('amount *= 2;'), []],
    ['dice', onBet('rows = 9;'), ['This game does not read "rows". It reads target, betHigh.']],
    [
      'dice',
      onBet('return { stop: profit < -1 };'),
      ['What bot.onBet returns changes nothing. Write bot.stop() to end the run.'],
    ],
    ['dice', `function afterBet() {} ${onBet('')}`, ['The window calls bot.onBet, but not "afterBet".']],
    ['dice', 'const afterBet = () => {}; bot.onBet(afterBet);', []],
    [
      'dice',
      'function beforeBet() { return { amount }; } bot.onStop(() => {});',
      ['The window calls "stopped", but not bot.onStop.'],
    ],
  ];
  for (const [game, source, remarks] of cases) {
    const settled = {
      id: 'a',
      active: false,
      game,
      currency: 'btc',
      amount: 1,
      payout: 0,
      payoutMultiplier: 0,
    };
    const bet: LastBet = { ...settled, active: false, profit: -1, outcome: 'loss' };
    const context = contextOf(game, { run: { ...contextOf(game).run, bets: 5 } });
    const run = await startEngine(`gameName = '${game}'; amount = 0.1; ${source}`, context);
    const logs = [run.invoke('beforeBet', [context]), run.invoke('afterBet', [context, bet])].flatMap(
      (reply) => reply.logs,
    );
    assert.deepEqual(
      logs.map(({ args }) => args?.[0]),
      remarks,
      source,
    );
  }
});

test('a script can log any value without an error', async () => {
  const source = `const ring = {};
    ring.ring = ring;
    log('text', 1.5, undefined, null, [1], { a: 1 }, 10n, new TypeError('no'), ring);`;
  const run = await startEngine(source, contextOf('dice'));
  assert.deepEqual(run.invoke('stopped', [{}, contextOf('dice')]).logs[0]?.args, [
    'text',
    1.5,
    'undefined',
    null,
    '[1]',
    '{"a":1}',
    '10',
    'TypeError: no',
    '(This value cannot be shown.)',
  ]);
});

test('the error of a script includes what the script has logged before', async () => {
  const written = { logs: [{ level: 'info', args: ['so far'] }] };
  const context = contextOf('dice');
  await assert.rejects(startEngine('log("so far"); missing();', context), written);
  await assert.rejects(startEngine('log("so far"); while (true) {}', context), written);
  const run = await startEngine('function beforeBet() { log("so far"); missing(); }', context);
  assert.throws(() => run.invoke('beforeBet', [context]), written);
  assert.deepEqual(run.invoke('stopped', [{}, context]).logs, [], 'only once');
});

const OUTCOMES = { win: 2, loss: 0, tie: 1 } as const;

/** Settles bets of 1 one after another, and returns the script's answers. */
async function follow(source: string, outcomes: readonly (keyof typeof OUTCOMES | number)[]) {
  const run = await startEngine(`gameName = 'dice';\n${source}`, contextOf('dice'));
  const counters = { ...contextOf('dice').run };
  return outcomes.map((outcome, index) => {
    const payout = typeof outcome === 'number' ? outcome : OUTCOMES[outcome];
    const bet: LastBet = {
      id: `bet ${index}`,
      active: false,
      game: 'dice',
      currency: 'btc',
      amount: 1,
      payout,
      payoutMultiplier: payout,
      profit: payout - 1,
      outcome: payout > 1 ? 'win' : payout < 1 ? 'loss' : 'tie',
    };
    const sums = {
      wagered: counters.wagered + 1,
      payout: counters.payout + payout,
      profit: counters.profit + bet.profit,
    };
    Object.assign(counters, sums, { bets: counters.bets + 1, wins: counters.wins + Number(payout > 1) });
    return run.invoke('afterBet', [contextOf('dice', { run: { ...counters } }), bet]);
  });
}

test('the streaks, profit and drawdown follow the run until the script resets them', async () => {
  const replies = await follow(
    `bot.onBet((bet) => {
      if (betNumber === 7) resetStats();
      log([streak, bestWinStreaks, worstLossStreaks, bet.b2bMultiplier, profit, maxDrawdown, betNumber]);
    });`,
    ['win', 3, 'loss', 'tie', 'loss', 'win', 'win', 'loss'],
  );
  const seen = replies.map(({ logs }) => JSON.parse(String(logs[0]?.args?.[0])));
  assert.deepEqual(seen, [
    [1, [1], [], 0, 1, 0, 1],
    [2, [2], [], 6, 3, 0, 2],
    [-1, [2], [-1], 0, 2, 1, 3],
    [-1, [2], [-1], 0, 2, 1, 4],
    [-2, [2], [-2], 0, 1, 2, 5],
    [1, [2, 1], [-2], 0, 2, 2, 6],
    [0, [], [], 4, 0, 0, 1],
    [-1, [], [-1], 0, -1, 1, 1],
  ]);
});

test('the profit and drawdown have no rounding errors', async () => {
  const replies = await follow('bot.onBet(() => log([profit, drawdown]))', [1.1, 1.2, 0.8]);
  const seen = replies.map(({ logs }) => logs[0]?.args?.[0]);
  assert.deepEqual(seen, ['[0.1,0]', '[0.3,0]', '[0.1,0.2]']);
});

test('the streaks, profit and bot.stop work the same in scripts with hook functions', async () => {
  const conditions = ['streak === -2', 'maxDrawdown === 2', 'lastBet.betNumber === 3', 'profit === -1'];
  for (const condition of conditions) {
    const stop = `if (${condition}) bot.stop();`;
    for (const source of [
      `amount = 1; bot.onBet(() => { ${stop} });`,
      `amount = 1; function beforeBet() { return { amount }; }; function afterBet() { ${stop} amount *= 2; }`,
    ]) {
      const replies = await follow(source, ['win', 'loss', 'loss', 'loss']);
      const stops = replies.map(({ decision }) => (decision as { stop?: boolean } | null)?.stop === true);
      assert.deepEqual(stops, [false, false, true, true], source);
    }
  }
});

test('a script that selects another game during its run is ended', async () => {
  const other = { message: 'This script selects limbo. Open that game before pressing Start.' };
  await assert.rejects(follow('bot.onBet(() => { gameName = "limbo"; });', ['win']), other);
});

test('a callback can request up to 32 actions of the window, and they are returned with the next bet', async () => {
  const effectsOf = async (onBet: string) => {
    const [reply] = await follow(`bot.onBet((bet) => { ${onBet} });`, ['win']);
    return [reply!.decision, reply!.effects];
  };
  const bet = {
    amount: 0,
    settings: { multiplier: 2, condition: 'above' },
    mode: 'slow',
    lookupBetIds: false,
  };
  const cases: [onBet: string, decision: unknown, effects: unknown[]][] = [
    ['resetSeed(); resetSeed(); bot.start()', bet, [{ type: 'resetSeed', args: [] }]],
    ['notification("Hit", "success")', bet, [{ type: 'notification', args: ['Hit', 'success'] }]],
    [
      'PostIDChat = true; Channel = " challenges "; bot.stop()',
      { stop: true },
      [{ type: 'postBetId', args: [{ id: 'bet 0', channel: 'Challenges' }] }],
    ],
  ];
  for (const [onBet, ...expected] of cases) assert.deepEqual(await effectsOf(onBet), expected, onBet);
  await assert.rejects(effectsOf('for (let i = 0; i < 33; i++) playHitSound()'), {
    message: 'A callback may request at most 32 UI actions.',
  });
  await assert.rejects(effectsOf('notification("x", "debug")'), { message: 'Unknown notification type.' });
});

test('a script that fills its memory gets a memory error, even if no memory is left to create it', async () => {
  const limits = { ...LIMITS, milliseconds: 60_000, memoryPages: 256 };
  for (const [thing, line] of [
    ["'x'.repeat(1e5) + hoard.length", 2],
    ['{}', null],
  ]) {
    const source = `const hoard = [];\nwhile (true) hoard.push(${thing});`;
    await assert.rejects(startEngine(source, contextOf('dice'), limits), { code: 'script-memory', line });
  }
});

test('an async callback is awaited, and only bot.onStop can restart the script', async () => {
  const source =
    'bot.onBet(async () => { await null; await null; betSize = 2; }); bot.onStop(() => bot.start());';
  const [reply] = await follow(source, ['loss']);
  assert.equal((reply!.decision as { amount: number }).amount, 2);
  const run = await startEngine(`gameName = 'dice'; ${source}`, contextOf('dice'));
  const { effects } = run.invoke('stopped', [{ manual: true, error: null }, contextOf('dice')]);
  assert.deepEqual(effects, [{ type: 'start', args: [] }]);
});

test('helper functions use the units of the wallet, and say why they have no result', async () => {
  const value = await evaluate('dice');
  const cases: [code: string, expected: unknown][] = [
    ['fiatToAmount(1)', 0.00001667],
    ['fiatToBetSize(0.07, "BTC")', 0.07],
    ['exchangeRate("btc", "usd")', 60000],
    ['exchangeRate("btc", "eur")', 'No conversion rate is available for BTC/EUR.'],
    ['chanceToMultiplier(49.5)', 2],
    ['chanceToMultiplier(100)', 'Win chance must be between 0 and 100.'],
    ['shuffle([1, 2, 3]).sort().join()', '1,2,3'],
    ['depositToVault()', 'depositToVault is not available in this stage of Vorn Code mode.'],
    ['[balance, casino, username, isZeroBettingAllowed].join()', '2.5,STAKE,tester,true'],
    ['money.fiat(1.50).value', '1.5'],
    ['rouletteNumberColor(0) + rouletteNumberColor(10) + rouletteNumberColor(19)', 'greenblackred'],
    ['rouletteNumberColor(37)', 'Roulette number must be an integer from 0 to 36.'],
    ['resetSeed("mine")', 'resetSeed() generates a random client seed and accepts no arguments.'],
    ['postBetId()', 'postBetId requires a completed bet.'],
  ];
  for (const [code, expected] of cases) assert.deepEqual(value(code), expected, code);
});

const cards = (text: string) =>
  text.split(' ').map((card) => ({ rank: card.slice(0, -1), suit: card.slice(-1) }));

test('the blackjack helpers only choose actions that the hand allows', async () => {
  const value = await evaluate('blackjack');
  const advise = (player: string, dealer: string, call: string, availableActions?: string[]) => {
    const state = { player: [{ cards: cards(player) }], dealer: [{ cards: cards(dealer) }] };
    return value(`globalThis.hand = ${JSON.stringify({ state, availableActions })}; ${call}`);
  };
  const matrix = (table: object) => `blackJackBetMatrixNextAction(hand, 0, ${JSON.stringify(table)})`;
  const perfect = 'blackJackPerfectNextAction(hand, 0, "advanced")';
  const row = (...codes: string[]) => codes;
  const cases: [player: string, dealer: string, call: string, expected: string, legal?: string[]][] = [
    ['10S 6H', '10D', perfect, 'hit'],
    ['8S 8H', '10D', perfect, 'split'],
    ['6S 5H', '6D', perfect, 'double'],
    ['6S 5H', '6D', perfect, 'hit', ['hit', 'stand']],
    [
      '8S 8H',
      'AD',
      matrix({ pairs: { 88: row('S', 'S', 'S', 'S', 'S', 'S', 'S', 'S', 'S', 'P') } }),
      'split',
    ],
    ['8S 8H', '2D', matrix({ pairs: {}, hard: { 16: { 2: 'DS' } } }), 'double'],
    ['8S 8H', '2D', matrix({ hard: { 16: { 2: 'DS' } } }), 'stand', ['hit', 'stand']],
    ['AS 6H', '2D', matrix({ soft: { 17: ['D'] } }), 'hit', ['hit', 'stand']],
    ['AS 6H KS', '2D', matrix({ hard: { 17: ['S'] }, soft: {} }), 'stand'],
    [
      'AS 6H',
      '2D',
      matrix({ soft: { 17: ['X'] } }),
      'betMatrix has no valid action for this player total and dealer card.',
    ],
    [
      'AS 6H',
      '2D',
      'blackJackPerfectNextAction(hand, 1)',
      'The Blackjack strategy needs the current player and dealer cards.',
    ],
  ];
  for (const [player, dealer, call, expected, legal] of cases) {
    assert.equal(advise(player, dealer, call, legal), expected, `${player} against ${dealer}: ${call}`);
  }
});

/** Returns the action that the callback chooses in an open hand, or the message of its error. */
async function act(game: string, onRound: string, round: object): Promise<unknown> {
  const source = `gameName = '${game}'; bot.onBet(() => {}); bot.onRound(${onRound});`;
  const context = contextOf(game, { round: { id: 'r', active: true, ...round } });
  const run = await startEngine(source, context);
  try {
    return run.invoke('decideAction', [context]).decision;
  } catch (error) {
    return (error as Error).message;
  }
}

test('bot.onRound chooses the next step of a hand, and a step that the hand does not allow is refused', async () => {
  const hand = cards('2S 2H 9D 10C KS');
  const atAce = { state: { startCard: { rank: 'A', suit: 'S' }, rounds: [] } };
  const cases: [game: string, onRound: string, round: object, expected: unknown][] = [
    ['blackjack', '() => BLACKJACK_DOUBLE', {}, { action: 'double' }],
    ['blackjack', '() => "surrender"', {}, 'bot.onRound action must be one of: hit, stand, double, split.'],
    [
      'blackjack',
      '() => "double"',
      { availableActions: ['hit', 'stand'] },
      'That action is not available in this hand: double',
    ],
    [
      'blackjack',
      'async (bet, index) => (index === 1 ? "hit" : "stand")',
      { activeHandIndex: 1 },
      { action: 'hit' },
    ],
    ['hilo', '() => HILO_BET_HIGH_EQUAL', atAce, { action: 'higher' }],
    ['hilo', '() => "lowerEqual"', atAce, { action: 'equal' }],
    ['hilo', '() => "higherEqual"', { currentCard: { rank: 'K', suit: 'S' } }, { action: 'equal' }],
    [
      'videopoker',
      '(bet) => bet.state.initialHand.slice(0, 2)',
      { state: { initialHand: hand } },
      { action: 'draw', hold: [1, 2] },
    ],
    ['videopoker', '() => []', { cards: hand }, { action: 'draw', hold: [] }],
    [
      'videopoker',
      '() => [2]',
      { cards: hand },
      'Return card objects from the initial hand, not card positions.',
    ],
    [
      'videopoker',
      '({ state }) => [state.initialHand[0], state.initialHand[0]]',
      { state: { initialHand: hand } },
      'A held card is not in the initial hand, or was held twice.',
    ],
    [
      'videopoker',
      '({ state }) => videoPokerGetOptimalHold(state.initialHand)',
      { state: { initialHand: hand }, optimalHold: { initialHand: hand, heldIndices: [0, 4] } },
      { action: 'draw', hold: [1, 5] },
    ],
    [
      'videopoker',
      '({ state }) => videoPokerGetOptimalHold(state.initialHand)',
      { state: { initialHand: hand } },
      'The optimal hold is available only for the current Video Poker initial hand.',
    ],
  ];
  for (const [game, onRound, round, expected] of cases) {
    assert.deepEqual(await act(game, onRound, round), expected, `${game}: ${onRound}`);
  }
});

test("positions in the casino's state are converted to board labels only once", async () => {
  const read = async (game: string, bet: object) => {
    const context = contextOf(game);
    const source = `gameName = '${game}'; ${game === 'baccarat' ? '' : ''} bot.onBet((bet) => log(bet.state));`;
    const run = await startEngine(source, context);
    const settled = {
      id: 'x',
      active: false,
      game,
      amount: 1,
      payout: 0,
      payoutMultiplier: 0,
      profit: -1,
      ...bet,
    };
    return JSON.parse(String(run.invoke('afterBet', [context, settled]).logs[0]?.args?.[0]));
  };
  assert.deepEqual(await read('mines', { rawState: { mines: [0, 24] }, state: { mines: [1, 25] } }), {
    mines: [1, 25],
  });
  assert.deepEqual(await read('mines', { state: { mines: [1, 24] } }), { mines: [1, 24] });
  assert.deepEqual(await read('flip', { rawState: { flips: ['HEADS', 't', 3] } }), { flips: ['h', 't', 3] });
});

test('SCRIPTS.md and GAMES.md describe every global name of a script, and their examples run', async () => {
  const read = (page: string) => readFile(new URL(`../../../../${page}`, import.meta.url), 'utf8');
  const [page, games] = await Promise.all(['SCRIPTS.md', 'GAMES.md'].map(read));
  assert.equal(games, writeManual(), 'The catalog has changed: "npm run format" writes the page anew.');
  const value = await evaluate('dice');
  const names = String(value('Object.keys(globalThis).join()')).split(',');
  assert.ok(names.includes('rouletteNumberColor'));
  const told = new Set(`${page} ${games}`.match(/\w+/g));
  assert.deepEqual(
    names.filter((name) => !told.has(name)),
    [],
  );
  const examples = [...page!.matchAll(/```js\n(.+?)```/gs)].map(([, source = '']) => source);
  assert.equal(examples.length, 2);
  for (const source of examples) {
    const context = contextOf(/gameName = '(\w+)'/.exec(source)?.[1] ?? 'dice');
    const bet = {
      id: 'x',
      active: false,
      amount: 1,
      payout: 2,
      payoutMultiplier: 2,
      profit: 1,
      outcome: 'win',
    };
    const run = await startEngine(source, context);
    assert.ok(run.invoke('beforeBet', [context]).decision);
    assert.ok(run.invoke('afterBet', [context, bet]).decision);
  }
});
