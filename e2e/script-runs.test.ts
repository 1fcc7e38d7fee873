import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import type { Playing } from '../practice/application.ts';
import { until } from '../practice/until.ts';
import {
  playPlan,
  playScript,
  type ScriptedGame,
  startScripting,
  type Values,
  writeScript,
} from './scripted.ts';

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
};

let play: Playing;
before(async () => {
  play = await startScripting();
});
after(() => play.stop());

test('the 50 bets of each script are sent as planned, and the window, statistics and casino agree', {
  concurrency: 4,
}, async (games) => {
  const run = ([id, scripted]: [string, ScriptedGame]) =>
    games.test(id, (t) => playPlan(play, id, scripted, { t, isBeside: true }));
  await Promise.all(Object.entries(PLANNED).map(run));
});

test('in fast mode, bets overlap, and the script still hears of each bet once', async (t) => {
  const { simulator } = play;
  const page = await play.openGame('dice', { betIntervalMs: 10 });
  let open = 0;
  let haveOverlapped = false;
  // The first answer waits for the next bet. A busy computer may send that one only after the answer.
  const wait = async () => {
    open += 1;
    await until(() => (haveOverlapped ||= open > 1), '', 1000).catch(() => {});
    open -= 1;
  };
  simulator.misbehave({ on: 'dice', delayMs: 150, wait, times: Number.POSITIVE_INFINITY });
  const source = `gameName = 'dice'; amount = 0.01; mode = 'fast'; target = 3;
    const heard = [];
    bot.onBet((bet) => {
      heard.push(bet.id);
      amount = bet.win ? 0.01 : 0.02;
      if (betNumber >= 100) bot.stop();
    });
    bot.onStop(() => log(new Set(heard).size, 'of', betNumber));`;
  const books = await playScript(play, page, { source, bets: 100, game: 'dice', t });
  simulator.behave();
  assert.ok(haveOverlapped, 'They came one after another.');
  await page.waitFor(
    (text) => document.querySelector('.vorn-code-console')?.textContent?.includes(text),
    `${books.casino.bets} of ${books.casino.bets}`,
  );
  page.window.close();
});

const SLOW_DOWN = { errorType: 'rateLimit', message: 'Please slow down!', status: 429 };
/** Each bet gets two free spins. */
const SPINS = Array(3).fill({ regular: 0, free: 0.5, opens: { type: 'special', spins: 2 } });
/** One game of each kind, with its settings. In Samurai, the casino refuses free spins instead of bets. */
const HURRIED: Readonly<Record<string, string>> = {
  dice: '{}',
  wheel: '{}',
  crash: '{ cashoutAt: 1.01 }',
  slide: '{ bets: [{ amount: 0.01 * count, multiplier: 2 }] }',
  blackjack: '{}',
  samurai: '{}',
};

test('if the casino asks to slow down, the script sends the same bet again and goes on', {
  concurrency: true,
}, async (t) => {
  const { simulator } = play;
  // Each game has to pause several times, so they all play at the same time.
  const games = Object.entries(HURRIED).map(([game, settings]) =>
    t.test(game, async () => {
      const page = await play.openGame(game);
      const before = simulator.ledger.bets.length;
      let refusals = 0;
      const wait = async () => {
        refusals += 1;
      };
      const isSamurai = game === 'samurai';
      const on = isSamurai ? '/_api/casino/slots-samurai/next' : game;
      // The casino refuses once with a message, and once with the status alone.
      simulator.misbehave({ on, answer: 429, times: 2, wait });
      simulator.misbehave({ on, answer: SLOW_DOWN });
      if (isSamurai) simulator.misbehave({ on: '/_api/casino/slots-samurai/bet', drawn: SPINS, times: 3 });
      // The script counts its calls. If it is asked twice for the same bet, a stake is missing in the books.
      await writeScript(
        page,
        `let count = 0;
        const beforeBet = () => { count += 1; return { amount: 0.01 * count, settings: ${settings} }; };
        const afterBet = (context) => ({ stop: context.run.bets === 3 });`,
      );
      await page.click('.vorn-code-primary');
      const status = () => page.text('.vorn-code-status');
      await until(async () => (await status()) === 'Stopped.', status, 120_000);
      const bets = simulator.ledger.bets.slice(before).filter((bet) => bet.game === game);
      const booked = bets.map(({ amount }) => Number(amount));
      assert.deepEqual([refusals, ...booked], [2, 0.01, 0.02, 0.03]);
      page.window.close();
    }),
  );
  await Promise.all(games);
});
