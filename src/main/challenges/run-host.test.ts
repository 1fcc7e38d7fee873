import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type ChallengeEnd, meaningOf } from '../../common/challenges/ends.ts';
import type { ChallengeRunStatus } from '../../common/challenges/run.ts';
import { ManualClock } from '../../common/clock.ts';
import type { GameParams } from '../../common/session.ts';
import { ShellDouble, type WindowDouble } from '../../shell/double.ts';
import { Hub } from '../hub.ts';
import { Windows } from '../windows.ts';
import { installChallengesHost } from './run-host.ts';

const RUN = 'challenge-run-1';
const iso = (ms: number) => new Date(ms).toISOString();

const plan = {
  channel: 'News',
  sessionId: 'news:1',
  startMessageAt: iso(0),
  preparedAt: iso(0),
  gameId: 'dice',
  game: { index: 1, game: 'dice' },
  config: { game: 'dice', stop: {} },
  minUSD: 0.1,
  postBetIdChat: true,
};

function setUp() {
  const shell = new ShellDouble();
  const windows = new Windows(shell);
  const clock = new ManualClock();
  const casino = { hasOpenBet: false, asked: 0 };
  installChallengesHost({
    hub: new Hub(shell, () => windows.open),
    windows,
    channel: 'News',
    openGame: (params) => windows.createOriginalsGameWindow(params).window,
    async isSettled() {
      casino.asked += 1;
      return !casino.hasOpenBet;
    },
    clock,
  });
  const openHome = () => windows.createOriginalsWindow() as WindowDouble;
  const home = openHome();
  const params = (challengeRunId = RUN, challengePlan: object | string = plan, userId = 'ada') => ({
    gameId: 'dice',
    userId,
    challengeRunId,
    challengePlan: typeof challengePlan === 'string' ? challengePlan : JSON.stringify(challengePlan),
  });
  const launch = async (...args: Parameters<typeof params>) => {
    const reply = await home.request('originals-challenge-launch', params(...args));
    return reply as { ok: boolean; error?: string; notStarted?: true };
  };
  const open = (gameId: string, gameName: string) =>
    windows.createOriginalsGameWindow({ gameId, gameName } as GameParams).window as WindowDouble;
  const gameWindow = () => shell.windows.at(-1) as WindowDouble;
  const report = (status: string, more: object = {}, window = gameWindow()) =>
    window.notify('originals-challenge-status', { runId: RUN, status, ...more });
  const heard = () =>
    home.received
      .filter(({ channel }) => channel === 'originals-challenge-status')
      .map(({ payload }) => payload as unknown as ChallengeRunStatus);
  return { clock, casino, home, openHome, launch, open, gameWindow, report, heard, shell };
}

test('a run needs verified rules, and starts only if no other run or game is open', async () => {
  const { launch, open, gameWindow, report } = setUp();
  const official = 'Automatic Challenges require verified official settings.';
  for (const wrong of ['{', { ...plan, channel: 'Other' }, { ...plan, config: { game: 'keno' } }, {}]) {
    assert.deepEqual(await launch(RUN, wrong), { ok: false, error: official, notStarted: true });
  }
  assert.equal((await launch('short')).notStarted, true);
  const others = [open('keno', 'Keno'), open('keno', 'Keno'), open('sports', 'Sports')];
  assert.equal(
    (await launch()).error,
    'Close other game windows before starting Challenges. Still open: Keno, Sports.',
  );
  for (const other of others) other.close();
  await Promise.resolve();

  assert.deepEqual(await launch(), { ok: true, runId: RUN });
  assert.match((await launch('challenge-run-2')).error ?? '', /^Wait for the previous/);
  report('drained');
  const again = await launch();
  assert.deepEqual([again.ok, again.notStarted], [false, undefined]);

  // The window of the last run may stay open, but no game may run in it.
  const window = gameWindow();
  window.notify('originals-game-running', { running: true });
  assert.match((await launch('challenge-run-2')).error ?? '', /^Close other game windows/);
  window.notify('originals-game-running', { running: false });
  assert.equal((await launch('challenge-run-2')).ok, true);
});

test('the next run of the same game uses the same window, and another game gets a new one', async () => {
  const { launch, gameWindow, report, shell } = setUp();
  await launch();
  report('running');
  report('drained');
  const own = gameWindow();
  const next = { ...plan, config: { game: 'dice', stop: { hits: 2 } } };
  assert.equal((await launch('challenge-run-2', next)).ok, true);
  assert.deepEqual([shell.windows.length, own.received.at(-1)?.payload], [2, next]);
  const known = await own.request('originals-challenge-state', { runId: 'challenge-run-2' });
  assert.equal((known as { ok: boolean }).ok, true);
  report('drained', { runId: 'challenge-run-2' });
  assert.equal((await launch('challenge-run-3', plan, 'bob')).ok, true);
  assert.equal(shell.windows.length, 3);
  report('drained', { runId: 'challenge-run-3' });
  assert.equal((await launch('challenge-run-4', { ...plan, game: { index: 2, game: 'dice' } })).ok, true);
  assert.equal(shell.windows.length, 4);
});

test('a run that is stopped before its first bet closes its window', async () => {
  const { home, launch, gameWindow, report } = setUp();
  await launch();
  const window = gameWindow();
  await home.request('originals-challenge-stop', { runId: RUN, reason: 'challenge-changed' });
  assert.equal(window.isClosed, false);
  report('drained', { reason: 'challenge-changed' });
  assert.equal(window.isClosed, true);
});

test('the first reason to stop a run counts, and only its game window reports its status', async (t) => {
  t.mock.method(console, 'error', () => {});
  const { home, openHome, launch, gameWindow, report, heard } = setUp();
  const otherHome = openHome();
  await launch();
  const window = gameWindow();
  const refused = await otherHome.request('originals-challenge-stop', { runId: RUN, reason: 'manual-stop' });
  assert.equal((refused as { ok: boolean }).ok, false);
  const confirm = () => window.request('originals-challenge-state', { runId: RUN });
  assert.deepEqual(await confirm(), { ok: true, state: null, stopReason: '', postEnabled: true });
  await home.request('originals-challenge-post-enabled', { runId: RUN, enabled: false });
  for (const reason of ['paused', 'challenge-changed']) {
    const reply = await home.request('originals-challenge-stop', { runId: RUN, reason });
    assert.deepEqual(reply, { ok: true, drained: false });
  }
  assert.deepEqual(await confirm(), { ok: true, state: null, stopReason: 'paused', postEnabled: false });

  report('running', { reason: 'x'.repeat(500) });
  report('drained', {}, home);
  report('drained', { reason: 'paused' });
  report('running');
  assert.deepEqual(
    heard().map(({ status, reason }) => [status, reason?.length]),
    [
      ['running', 400],
      ['drained', 6],
    ],
  );
  assert.deepEqual(await home.request('originals-challenge-stop', { runId: RUN, reason: '' }), {
    ok: true,
    drained: true,
  });
  assert.equal(((await confirm()) as { ok: boolean }).ok, false);
});

test('after an uncertain bet, the next run can start when the casino lists no open bet', async () => {
  const { clock, casino, launch, gameWindow, report, heard } = setUp();
  casino.hasOpenBet = true;
  await launch();
  report('review', { reason: 'outcome-unconfirmed' });
  await clock.pass(10_000);
  gameWindow().close();
  await clock.pass(1000);
  assert.equal(heard().at(-1)?.status, 'closed');
  assert.match((await launch('challenge-run-2')).error ?? '', /^Wait for the previous/);
  casino.hasOpenBet = false;
  await clock.pass(15_000);
  assert.deepEqual(heard().at(-1), { runId: RUN, status: 'drained', reason: 'outcome-unconfirmed' });
  assert.equal((await launch('challenge-run-2')).ok, true);
});

test('after an uncertain bet, the home window still hears what became of a hit', async () => {
  const doubt: ChallengeEnd = { reason: 'outcome-unconfirmed' };
  const hit = { publicBetId: 'casino:7' };
  const refused: ChallengeEnd = { ...hit, reason: 'post-rejected', error: 'You are muted.' };
  const cases: readonly [first: ChallengeEnd, status: string, told: ChallengeEnd, end: ChallengeEnd][] = [
    [{ reason: 'goal-reached' }, 'post', refused, refused],
    [{ reason: 'goal-reached' }, 'post', { ...hit, reason: 'posted' }, { ...hit, reason: 'goal-reached' }],
    [doubt, 'stopping', { ...doubt, ...hit }, { ...doubt, ...hit }],
    // The page is still posting the number.
    [doubt, 'stopping', { reason: 'goal-reached', ...hit }, { reason: 'post-unconfirmed' }],
  ];
  for (const [first, status, told, end] of cases) {
    const { clock, launch, report, heard } = setUp();
    await launch();
    report('stopping', first);
    report('review', doubt);
    report(status, told);
    await clock.pass(2000);
    assert.deepEqual(heard().at(-1), { runId: RUN, status: 'drained', ...end });
  }
});

test('a run ends when its page reloads, crashes or closes, and keeps the reason that was known', async () => {
  const reload = (window: WindowDouble): void => {
    window.request('originals-challenge-state', { runId: RUN });
  };
  const crash = (window: WindowDouble) => window.crashed.emit();
  const close = (window: WindowDouble) => window.close();
  const limit: ChallengeEnd = { reason: 'other', error: 'Your limit is $1.' };
  const cases: readonly [leave: typeof reload, told: ChallengeEnd, end: ChallengeEnd, isClosed: boolean][] = [
    [reload, {}, { reason: 'window-reloaded' }, false],
    [crash, {}, { reason: 'window-crashed' }, true],
    [close, {}, { reason: 'game-disposed' }, true],
    [reload, { reason: 'manual-stop' }, { reason: 'manual-stop' }, false],
    [reload, { reason: 'goal-reached' }, { reason: 'post-unconfirmed' }, false],
    [close, limit, limit, true],
  ];
  for (const [leave, told, end, isClosed] of cases) {
    const { clock, casino, launch, gameWindow, report, heard, shell } = setUp();
    await launch();
    const window = gameWindow();
    window.notify('originals-game-running', { running: true });
    report('running');
    if (told.reason) report('stopping', told);
    casino.hasOpenBet = true;
    leave(window);
    await clock.pass(2000);
    assert.deepEqual(heard().at(-1), { runId: RUN, status: 'review', reason: 'bet-open' });
    assert.match((await launch('challenge-run-2')).error ?? '', /^Wait for the previous/);
    casino.hasOpenBet = false;
    await clock.pass(15_000);
    assert.deepEqual(heard().at(-1), { runId: RUN, status: 'drained', ...end });
    // The next run uses the same window, if it is still open.
    assert.equal((await launch('challenge-run-2')).ok, true);
    assert.deepEqual([window.isClosed, shell.windows.length], [isClosed, 2]);
  }
});

test('a reloaded page gets back a run that has not begun, but not one that it has missed', async () => {
  const { launch, gameWindow, report, heard } = setUp();
  await launch();
  const window = gameWindow();
  const ask = async () => {
    const reply = await window.request('originals-challenge-state', { runId: RUN });
    return (reply as { ok: boolean }).ok;
  };
  assert.deepEqual([await ask(), await ask()], [true, true]);
  report('running');
  report('drained', { reason: 'paused' });
  assert.equal(await ask(), false);
  // The next run starts while the page is reloading, so the page misses it.
  await launch('challenge-run-2');
  assert.equal(await ask(), false);
  assert.deepEqual(heard().at(-1), {
    runId: 'challenge-run-2',
    status: 'drained',
    reason: 'window-reloaded',
  });
});

test('a run stops when its home page closes, crashes or reloads', async () => {
  const leaves: readonly ((home: WindowDouble) => void)[] = [
    (home) => home.close(),
    (home) => home.crashed.emit(),
    (home) => home.navigated.emit(home.url),
  ];
  for (const leave of leaves) {
    const { home, launch, gameWindow, report } = setUp();
    await launch();
    report('running');
    leave(home);
    const { channel, payload } = gameWindow().received.at(-1)!;
    assert.equal(channel, 'originals-challenge-stop');
    const { text = '' } = meaningOf(payload as ChallengeEnd);
    assert.match(text, /The home window (was closed|has crashed|was reloaded)/);
  }
});

test('after the last window has closed, the casino is no longer asked about an open bet', async () => {
  const { clock, casino, home, launch, gameWindow, report } = setUp();
  casino.hasOpenBet = true;
  await launch();
  report('review', { reason: 'outcome-unconfirmed' });
  await clock.pass(2000);
  home.close();
  gameWindow().close();
  await clock.pass(60_000);
  assert.equal(casino.asked, 1);
});

test('a finished run keeps its window until its game is over for everybody', async () => {
  const won = { index: 1, game: 'dice', finished: true, winners: 5, capacity: 5 };
  const over = { phase: 'ended' };
  const cases: readonly [closes: boolean, state: object][] = [
    [false, {}],
    [false, { ...over, error: 'stale' }],
    [false, { ...over, sessionId: 'news:2' }],
    [false, { ...over, updatedAt: iso(-30_001) }],
    [false, { games: [{ ...won, winners: 4 }] }],
    [true, over],
    [true, { games: [won] }],
  ];
  for (const [closes, more] of cases) {
    const { home, launch, gameWindow, report } = setUp();
    await launch();
    const state = { ...plan, updatedAt: iso(0), error: null, phase: 'active', games: [], ...more };
    home.notify('originals-challenge-update', { runId: RUN, state });
    const window = gameWindow();
    window.notify('originals-game-running', { running: true });
    report('drained');
    assert.equal(window.isClosed, false);
    window.notify('originals-game-running', { running: false });
    assert.equal(window.isClosed, closes, JSON.stringify(more));
  }
});
