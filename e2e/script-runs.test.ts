import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { findGame } from '../simulator/games.ts';
import { isRight, playRun, summarize } from '../simulator/play-run.ts';
import { type Playing, startPlaying } from './application.ts';
import type { PageHandle } from './page-handle.ts';
import { typeAmount } from './sample.ts';
import { SAMPLES } from './samples.ts';

type Values = Readonly<Record<string, unknown>>;

interface ScriptedGame {
  /** What the script sets for the bet with this number; runs in its engine too, and knows nothing but its argument. */
  readonly plan: (bet: number) => Values;
  /** What the casino then gets beside amount, currency and identifier. */
  readonly body: (plan: never) => Values;
  readonly onRound?: string;
}

const roll = (value: number) => Math.round(value * 100) / 100;

const PLANNED: Readonly<Record<string, ScriptedGame>> = {
  dice: {
    plan: (bet) => ({ target: 2 + (bet % 5), betHigh: bet % 2 === 0 }),
    body: ({ target, betHigh }: { target: number; betHigh: boolean }) => ({
      target: roll(betHigh ? 100 - 99 / target : 99 / target),
      condition: betHigh ? 'above' : 'below',
    }),
  },
  primedice: {
    plan: (bet) =>
      bet % 2
        ? { condition: 'rollBetweenTwo', target1: 5 + bet, target2: 60, target3: 70, target4: 90 }
        : { condition: 'rollOutside', target1: 20, target2: 40 + bet },
    body: ({ condition, target1, target2, target3, target4 }) =>
      condition === 'rollBetweenTwo'
        ? { condition, target1, target2, target3, target4 }
        : { condition, target1, target2, target3: null, target4: null },
  },
  keno: {
    plan: (bet) => ({ risk: ['low', 'high'][bet % 2], numbers: [1 + (bet % 9), 20, 40] }),
    body: ({ risk, numbers }: { risk: string; numbers: number[] }) => ({
      risk,
      numbers: numbers.map((number) => number - 1),
    }),
  },
  mines: {
    plan: (bet) => ({ mines: 1 + (bet % 5), fields: [1 + (bet % 9), 25] }),
    body: ({ mines, fields }: { mines: number; fields: number[] }) => ({
      minesCount: mines,
      fields: fields.map((field) => field - 1),
    }),
  },
  dragontower: {
    plan: (bet) => ({ difficulty: ['expert', 'easy'][bet % 2], tiles: [1 + (bet % 3), 3, 1] }),
    body: ({ difficulty, tiles }: { difficulty: string; tiles: number[] }) => ({
      difficulty,
      eggs: tiles.map((tile) => tile - 1),
    }),
  },
  moles: {
    plan: (bet) => ({ molesCount: 1 + (bet % 6), picks: [1 + (bet % 7), 7, 7] }),
    body: ({ molesCount, picks }: { molesCount: number; picks: number[] }) => ({
      molesCount,
      picks: picks.map((pick) => pick - 1),
    }),
  },
  rockpaperscissors: {
    plan: (bet) => ({ pattern: ['rock', ['paper', 'scissors'][bet % 2]] }),
    body: ({ pattern }: { pattern: string[] }) => ({ guesses: pattern }),
  },
  snake: {
    plan: (bet) => ({ difficulty: ['hard', 'master'][bet % 2], rounds: 1 + (bet % 5) }),
    body: ({ difficulty, rounds }: { difficulty: string; rounds: number }) => ({
      difficulty,
      rollCount: rounds,
    }),
  },
  samurai: { plan: () => ({}), body: () => ({}) },
  scarab: { plan: (bet) => ({ lines: 1 + (bet % 20) }), body: (plan: Values) => plan },
  limbo: {
    plan: (bet) => ({ target: 1.5 + bet, extraBet: bet % 3 === 0, extraTarget: 2 }),
    body: ({ target, extraBet }) =>
      extraBet ? { multiplierTargets: [target, 2] } : { multiplierTarget: target },
  },
  wheel: {
    plan: (bet) => ({ risk: ['low', 'high'][bet % 2], segments: [10, 30, 50][bet % 3] }),
    body: (plan) => plan,
  },
  roulette: {
    plan: (bet) => ({ selection: { number0: 0.01, colorBlack: 0.01 * (1 + (bet % 3)) } }),
    body: ({ selection: { colorBlack } }: { selection: { colorBlack: number } }) => ({
      amount: undefined,
      numbers: [{ value: 'number0', amount: 0.01 }],
      colors: [{ value: 'colorBlack', amount: colorBlack }],
    }),
  },
  hilo: {
    plan: (bet) => ({ startCard: { rank: ['2', 'J', 'A', 'K'][bet % 4], suit: 'H' } }),
    body: (plan) => plan,
    // One guess, and out.
    onRound: `({ state: { rounds, startCard } }) =>
      rounds.length ? HILO_CASHOUT : startCard.rank === 'K' || startCard.rank === 'J' ? HILO_BET_LOW : HILO_BET_HIGH`,
  },
};

let play: Playing;
before(async () => {
  play = await startPlaying({
    simulator: { pace: 20 },
    settings: { scripts: { enabled: true, docsUrl: '', communityUrl: '' } },
  });
  await play.signIn();
});
after(() => play.stop());

async function write(page: PageHandle, source: string): Promise<void> {
  await page.click('.originals-tab:nth-child(3)');
  await page.click('.vorn-code-tab');
  await page.type('.vorn-code-source', source);
}

const start = (page: PageHandle) => page.click('.vorn-code-primary');

const BETS = 50;
const amountOf = (bet: number) => Number((0.01 * (1 + (bet % 7))).toFixed(2));

for (const [id, { plan, body, onRound }] of Object.entries(PLANNED)) {
  test(`${id}: each of ${BETS} bets is the one that the script has planned, and all books agree`, async (t) => {
    const { simulator } = play;
    const page = await play.openGame(id, { betIntervalMs: 20 });
    const source = `
      gameName = '${id}';
      const plan = ${plan};
      const next = (bet) => Object.assign(globalThis, plan(bet), { amount: 0.01 * (1 + bet % 7) });
      next(0);
      ${onRound ? `bot.onRound(${onRound});` : ''}
      bot.onBet(() => betNumber === ${BETS} ? bot.stop() : next(betNumber));`;
    const books = await playRun(page, simulator, {
      bets: BETS,
      amount: '3',
      currency: 'usdt',
      // The page shows something else before.
      begin: async (shown, amount) => {
        await (SAMPLES.get(id)?.begin ?? typeAmount)(shown, amount);
        await write(shown, source);
      },
      start,
      tell: () => {},
    });
    t.diagnostic(summarize(books));
    assert.equal(await page.text('.vorn-code-status'), 'Stopped.');
    assert.ok(isRight(books), summarize(books));
    assert.equal(books.casino.bets, BETS);

    const path = `/_api/casino/${findGame(id).path}`;
    const sent = simulator.requests
      .filter((request) => request.path === path)
      .map((request) => JSON.parse(request.body))
      .map(({ identifier: _, ...rest }) => rest);
    const planned = Array.from({ length: BETS }, (_, bet) => ({
      amount: amountOf(bet),
      currency: 'usdt',
      ...body(plan(bet) as never),
    }));
    assert.deepEqual(sent, JSON.parse(JSON.stringify(planned)));
    assert.deepEqual(page.problems, []);
    page.window.close();
  });
}

test('slide: ten rounds of five bets each, as the script has planned them', async (t) => {
  const { simulator } = play;
  const page = await play.openGame('slide', { betIntervalMs: 20 });
  // Equal bets among them, and amounts that floating point writes with a tail.
  const source = `gameName = 'slide';
    const next = (round) => {
      bets = [0.1, 0.1, 0.3, 0.1 + 0.2, 0.01 * (round + 1)].map((amount, i) => ({ amount, multiplier: 1.5 + (i >> 1) }));
    };
    next(0);
    bot.onBet(() => betNumber === 50 ? bot.stop() : next(Math.floor(betNumber / 5)));`;
  const books = await playRun(page, simulator, {
    bets: 50,
    amount: '3',
    currency: 'usdt',
    begin: (shown) => write(shown, source),
    start,
    tell: () => {},
  });
  t.diagnostic(summarize(books));
  assert.equal(await page.text('.vorn-code-status'), 'Stopped.');
  assert.ok(isRight(books) && books.casino.bets === 50, summarize(books));
  const booked = simulator.ledger.bets.filter(({ game }) => game === 'slide');
  const told = booked.map(({ amount, state }) => `${amount}@${state.cashoutAt}`);
  for (let round = 0; round < 10; round++) {
    const planned = ['0.1@1.5', '0.1@1.5', '0.3@2.5', '0.3@2.5', `${amountOf(0) * (round + 1)}@3.5`];
    assert.deepEqual(told.slice(round * 5, round * 5 + 5).sort(), planned.sort());
  }
  page.window.close();
});

test('in fast mode bets overlap, and each is still booked and heard of once', async (t) => {
  const { simulator } = play;
  const page = await play.openGame('dice', { betIntervalMs: 10 });
  simulator.misbehave({ on: 'dice', delayMs: 150, times: Number.POSITIVE_INFINITY });
  const source = `gameName = 'dice'; amount = 0.01; mode = 'fast'; target = 3;
    const heard = [];
    bot.onBet((bet) => {
      heard.push(bet.id);
      amount = bet.win ? 0.01 : 0.02;
      if (betNumber >= 100) bot.stop();
    });
    bot.onStop(() => log(new Set(heard).size, 'of', betNumber));`;
  const begun = Date.now();
  const books = await playRun(page, simulator, {
    bets: 100,
    amount: '3',
    currency: 'usdt',
    begin: (shown) => write(shown, source),
    start,
    tell: () => {},
  });
  simulator.behave();
  t.diagnostic(`${summarize(books)} ${Date.now() - begun} ms`);
  assert.ok(isRight(books), summarize(books));
  assert.ok(Date.now() - begun < books.casino.bets * 150, 'They came one after another.');
  await page.waitFor(
    (text) => document.querySelector('.vorn-code-console')?.textContent?.includes(text),
    `${books.casino.bets} of ${books.casino.bets}`,
  );
  page.window.close();
});

test('blackjack: a script plays 200 rounds by its own matrix', async (t) => {
  const { simulator } = play;
  const page = await play.openGame('blackjack', { betIntervalMs: 10 });
  // Nobody else plays like this: he stands from 14 on, doubles on 9, and splits nothing.
  const source = `
    gameName = 'blackjack';
    amount = 0.01;
    const row = (code) => Array(10).fill(code);
    const table = (doubled) => Object.fromEntries([...Array(18)].map((_, i) => i + 4)
      .map((total) => [total, row(total === doubled ? 'D' : total < 14 ? 'H' : 'S')]));
    const matrix = { hard: table(9), soft: table(), splits: {} };
    bot.onRound((bet, hand) => blackJackBetMatrixNextAction(bet, hand, matrix));
    bot.onBet(() => { if (betNumber === 200) bot.stop(); });`;
  const books = await playRun(page, simulator, {
    bets: 200,
    amount: '3',
    currency: 'usdt',
    begin: (shown) => write(shown, source),
    start,
    tell: () => {},
  });
  t.diagnostic(summarize(books));
  assert.ok(isRight(books) && books.casino.bets === 200, summarize(books));
  assert.equal(await page.text('.vorn-code-status'), 'Stopped.');

  const worthOf = ({ rank }: { rank: string }) => (rank === 'A' ? 1 : Number(rank) || 10);
  const totalOf = (cards: readonly { rank: string }[]) => {
    const low = cards.reduce((sum, card) => sum + worthOf(card), 0);
    return { total: low <= 11 && cards.some(({ rank }) => rank === 'A') ? low + 10 : low, low };
  };
  const rounds = simulator.ledger.bets.filter(({ game }) => game === 'blackjack');
  for (const { state } of rounds) {
    const [hand, ...others] = state.player as { actions: string[]; cards: { rank: string }[] }[];
    assert.equal(others.length, 0);
    const asked = hand!.actions.filter((action) => /^(hit|stand|double|split)$/.test(action));
    for (const [i, action] of asked.entries()) {
      const { total, low } = totalOf(hand!.cards.slice(0, 2 + i));
      const isHardNine = total === 9 && low === 9 && i === 0;
      assert.equal(action, isHardNine ? 'double' : total < 14 ? 'hit' : 'stand');
    }
  }
  page.window.close();
});
