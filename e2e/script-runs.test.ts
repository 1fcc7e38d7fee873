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

const GAMES: Readonly<Record<string, ScriptedGame>> = {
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
};

let play: Playing;
before(async () => {
  play = await startPlaying({ settings: { scripts: { enabled: true, docsUrl: '', communityUrl: '' } } });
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

for (const [id, { plan, body, onRound }] of Object.entries(GAMES)) {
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
      ...body(plan(bet) as never),
      amount: amountOf(bet),
      currency: 'usdt',
    }));
    assert.deepEqual(sent, planned);
    assert.deepEqual(page.problems, []);
    page.window.close();
  });
}
