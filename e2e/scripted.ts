import assert from 'node:assert/strict';
import type { TestContext } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { type Books, isRight, playRun, summarize } from '../practice/play-run.ts';
import { typeAmount } from '../practice/sample.ts';
import { SAMPLES } from '../practice/samples.ts';
import { findGame } from '../simulator/games.ts';

/** Starts the application with the Code tab turned on, at a casino with short rounds. */
export async function startScripting(): Promise<Playing> {
  const play = await startPlaying({
    simulator: { pace: 20 },
    settings: { scripts: { enabled: true, docsUrl: '', communityUrl: '' } },
  });
  await play.signIn();
  return play;
}

/** Opens the Code tab and writes a script there. */
export async function writeScript(page: PageHandle, source: string): Promise<void> {
  await page.click('.originals-tab:nth-child(3)');
  await page.click('.vorn-code-tab');
  await page.type('.vorn-code-source', source);
}

interface ScriptRun {
  readonly source: string;
  readonly bets: number;
  readonly game: string;
  readonly t: TestContext;
  /** Other games are played at the same time. */
  readonly isBeside?: boolean;
}

/** Plays a script to its end. Checks the rows, the statistics and the balance against the casino's books. */
export async function playScript(
  { simulator }: Playing,
  page: PageHandle,
  { source, bets, game, t, isBeside }: ScriptRun,
): Promise<Books> {
  const books = await playRun(page, simulator, {
    bets,
    only: isBeside ? game : undefined,
    amount: '3',
    currency: 'usdt',
    // The controls get other values first, so that the script has to change them.
    begin: async (shown, amount) => {
      await (SAMPLES.get(game)?.begin ?? typeAmount)(shown, amount);
      await writeScript(shown, source);
    },
    start: (shown) => shown.click('.vorn-code-primary'),
    tell: () => {},
    // On a busy machine, several scripts at once are slow.
    patienceMs: 120_000,
  });
  t.diagnostic(summarize(books));
  assert.equal(await page.text('.vorn-code-status'), 'Stopped.');
  assert.ok(isRight(books), summarize(books));
  assert.deepEqual(page.problems, []);
  return books;
}

export type Values = Readonly<Record<string, unknown>>;

export interface ScriptedGame {
  /** Returns what the script sets for a bet. Also runs in the script, so it may only use its argument. */
  readonly plan: (bet: number) => Values;
  /** Returns what the casino must get, besides amount, currency and identifier. */
  readonly body: (plan: never) => Values;
  readonly onRound?: string;
  /** 50 unless given. */
  readonly bets?: number;
}

/** Plays a script that changes stake and settings after each bet, and checks what the casino gets. */
export async function playPlan(
  play: Playing,
  id: string,
  scripted: ScriptedGame,
  { t, isBeside }: Pick<ScriptRun, 't' | 'isBeside'>,
): Promise<void> {
  const { plan, body, onRound, bets = 50 } = scripted;
  const page = await play.openGame(id, { betIntervalMs: 20 });
  const source = `
    gameName = '${id}';
    const plan = ${plan};
    const next = (bet) => Object.assign(globalThis, plan(bet), { amount: 0.01 * (1 + bet % 7) });
    next(0);
    ${onRound ? `bot.onRound(${onRound});` : ''}
    bot.onBet(() => betNumber === ${bets} ? bot.stop() : next(betNumber));`;
  const books = await playScript(play, page, { source, bets, game: id, t, isBeside });
  assert.equal(books.casino.bets, bets);

  const path = `/_api/casino/${findGame(id).path}`;
  const sent = play.simulator.requests
    .filter((request) => request.path === path)
    .map((request) => JSON.parse(request.body))
    .map(({ identifier: _, ...rest }) => rest);
  const planned = Array.from({ length: bets }, (_, bet) => ({
    amount: Number((0.01 * (1 + (bet % 7))).toFixed(2)),
    currency: 'usdt',
    ...body(plan(bet) as never),
  }));
  assert.deepEqual(sent, JSON.parse(JSON.stringify(planned)));
  page.window.close();
}
