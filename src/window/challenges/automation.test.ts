/*
 * Drives the automation through whole runs with a manual clock and a fake launcher, so no window
 * opens and nothing is bet. A test changes the answers of the fakes, passes on a new feed state
 * with `update` and compares the short status text that comes back. Time moves only when a test
 * moves it, which makes the limits for retries and for a lost feed exact to the millisecond.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { derive } from '../../common/challenges/derive.ts';
import type { EndReason } from '../../common/challenges/ends.ts';
import type { ChallengeLedgerEntry } from '../../common/challenges/post-ledger.ts';
import type { ChallengePlan, ChallengeRunClosed, ChallengeRunStatus } from '../../common/challenges/run.ts';
import { getConfig } from '../../common/challenges/target.ts';
import { ManualClock } from '../../common/clock.ts';
import { createAutomation, NotStartedError } from './automation.ts';
import type { MonitorState } from './monitor.ts';
import { describeAutomation } from './texts.ts';

const iso = (ms: number) => new Date(ms).toISOString();

function setUp() {
  const clock = new ManualClock();
  const plans: ChallengePlan[] = [];
  const stops: string[] = [];
  const posts: boolean[] = [];
  // The fakes read this object at each call, so a test can change an answer in the middle of a
  // run.
  const world = {
    refusal: null as string | null,
    claim: undefined as ChallengeLedgerEntry | undefined,
    isUsedUp: false,
    lookError: null as Error | null,
    launchError: null as Error | null,
    stopError: null as Error | null,
  };
  let hear = (_: ChallengeRunStatus | ChallengeRunClosed) => {};
  let finish = (_: ChallengeRunStatus) => {};
  let text = 'Hit at least 2x';
  let minimum = '$1';

  // Text and minimum are read at each call, so `changeRules` and `setMinimum` take effect with the
  // next `update`.
  const state = (more: Partial<MonitorState> = {}): MonitorState => {
    const start = `Let the Originals Challenge begin! Min bet ${minimum}\nGame 1: Plinko\n${text}`;
    const messages = [{ id: '7', channel: 'news', text: start, publishedAt: iso(0) }];
    return {
      ...derive(messages, 'news', clock.now()),
      updatedAt: iso(clock.now()),
      error: null,
      isLoading: false,
      history: [],
      historyStatus: null,
      ...more,
    };
  };
  const automation = createAutomation({
    clock,
    // Built from the same message as the state, because `start` reports `plan-unconfirmed` if the
    // two configs differ as JSON.
    planFor: (index) => ({ config: getConfig(state().activeGame), game: { index } }) as ChallengePlan,
    async launch(plan, listener) {
      // Added before the error is thrown, so `plans` counts failed launches too.
      plans.push(plan);
      if (world.launchError) throw world.launchError;
      hear = listener;
      return {
        done: new Promise((resolve) => (finish = resolve)),
        // Leaves `done` pending: the automation keeps the run as `stopping` until the test calls
        // `end`.
        async stop(reason) {
          stops.push(reason);
          if (world.stopError) throw world.stopError;
        },
        update() {},
        setPostEnabled: async (enabled) => void posts.push(enabled),
      };
    },
    async refusalOf() {
      if (world.lookError) throw world.lookError;
      return world.refusal;
    },
    claimOf: () => world.claim,
    isCountUsedUp: () => world.isUsedUp,
    maxBetUsd: 1,
    newRunId: () => `run-${plans.length + 1}`,
    onStatus() {},
  });
  // Passing zero time lets the pending promises of `start` settle before the status is read. For
  // the reason `other`, the error text takes its place, as in `waiting busy`.
  const update = async (more?: Partial<MonitorState>) => {
    automation.update(state(more));
    await clock.pass(0);
    const { status, reason, error } = automation.status;
    return reason ? `${status} ${reason === 'other' ? error : reason}` : status;
  };
  return {
    clock,
    automation,
    plans,
    stops,
    posts,
    world,
    update,
    setMinimum: (price: string) => {
      minimum = price;
    },
    changeRules: () => {
      text = 'Hit at least 3x';
    },
    hear: (status: Omit<ChallengeRunStatus, 'runId'> | Omit<ChallengeRunClosed, 'runId'>) =>
      hear({ runId: 'run-1', ...status }),
    async end(reason: EndReason, publicBetId?: string) {
      finish({ runId: 'run-1', status: 'drained', reason, ...(publicBetId && { publicBetId }) });
      await clock.pass(0);
    },
  };
}

// The first `update` after turning it on arrives while the game is still being looked at.
// `isLooking`, and later `run`, keep `act` from launching twice.
test('nothing is played until the player turns it on, and only one run plays at a time', async () => {
  const { automation, plans, posts, update } = setUp();
  assert.equal(await update(), 'paused');
  automation.setPostEnabled(true);
  automation.setEnabled(true);
  assert.equal(await update(), 'playing');
  await update();
  assert.deepEqual([plans.length, plans[0]?.challengeRunId, plans[0]?.postBetIdChat], [1, 'run-1', true]);
  automation.setPostEnabled(false);
  assert.deepEqual(posts, [true, false]);
});

test('a game that could not start is tried again soon, even if the clock is set back', async () => {
  const { clock, automation, world, update } = setUp();
  await clock.pass(3_600_000);
  automation.setEnabled(true);
  world.lookError = new Error('The script of the game did not load.');
  assert.equal(await update(), 'waiting launch-retry');
  world.lookError = null;
  world.launchError = new NotStartedError('busy');
  await clock.pass(5000);
  assert.equal(await update(), 'waiting busy');
  world.launchError = null;
  // The pause now begins in the future. A plain subtraction would give a negative age, which is
  // below 5000, and the game would wait until the clock had caught up.
  clock.setBack(1_800_000);
  assert.equal(await update(), 'playing');
});

test('a run stops if the rules change or the feed is lost for long, but not after a short loss', async () => {
  const { clock, automation, stops, update, changeRules, end } = setUp();
  automation.setEnabled(true);
  await update();
  // Stays fixed while the clock moves on, so the last good state ages: 30,000 ms are accepted,
  // 31,000 ms are not.
  const verifiedAt = iso(clock.now());
  await clock.pass(30_000);
  assert.equal(await update({ error: 'lost', updatedAt: verifiedAt }), 'playing');
  await clock.pass(1000);
  assert.equal(await update({ error: 'lost', updatedAt: verifiedAt }), 'stopping feed-lost');
  // This end leaves a pause of 5000 ms but no block, so the game starts again without the player.
  await end('feed-lost');
  assert.equal(await update(), 'waiting launch-retry');
  await clock.pass(5000);
  assert.equal(await update(), 'playing');
  changeRules();
  assert.equal(await update(), 'stopping challenge-changed');
  // The run is stopping already, so `stop` returns early and `paused` is not added to the list.
  automation.setEnabled(false);
  assert.deepEqual(stops, ['feed-lost', 'challenge-changed']);
});

test('a run goes on after a reload, ends when the account is switched, and reports a failed stop', async () => {
  const { clock, automation, stops, update, end } = setUp();
  automation.setEnabled(true);
  await update();
  // This reason sets no pause, so the next run begins though the clock has not moved.
  await end('window-reloaded');
  assert.equal(await update(), 'playing');
  automation.close();
  assert.deepEqual(stops, ['automation-closed']);

  const other = setUp();
  other.automation.setEnabled(true);
  await other.update();
  // The automation catches this error and shows its message as `review`. It keeps the run, so no
  // other one can start.
  other.world.stopError = new Error('Settlement is not confirmed.');
  other.automation.setEnabled(false);
  await clock.pass(0);
  assert.equal(other.automation.status.error, 'Settlement is not confirmed.');
});

test('a game counts as played only when its bet ID is in the chat', async () => {
  const { automation, plans, world, update, end } = setUp();
  automation.setEnabled(true);
  await update();
  await end('native-stop');
  assert.equal(await update(), 'review native-stop');
  automation.setEnabled(false);
  assert.equal(await update(), 'paused');
  automation.setEnabled(true);
  assert.equal(await update(), 'playing');
  // The home window may not see the game window's latest entry in the ledger yet.
  world.claim = { key: 'bet', at: 0, publicBetId: 'casino:7' };
  // The run reports the same bet ID as the ledger entry, so its report outranks the entry, which
  // has no `isTaken` yet.
  await end('goal-reached', 'casino:7');
  assert.equal(await update(), 'waiting already-played');
  assert.equal(automation.status.publicBetId, 'casino:7');
  // Drops the run's report. From here the ledger entry alone decides, and without `isTaken` it
  // reads as `post-unconfirmed`.
  automation.setEnabled(true);
  assert.equal(await update(), 'review post-unconfirmed');
  world.claim = { ...world.claim, isTaken: true };
  assert.equal(await update(), 'waiting already-played');
  assert.equal(plans.length, 2);

  // If the window closes while the number is being posted, it can't report the result.
  world.claim = undefined;
  assert.equal(await update(), 'playing');
  world.claim = { key: 'bet', at: 0, publicBetId: 'casino:8' };
  // The run reports no bet ID this time, so the ledger entry outranks its reason.
  await end('game-disposed');
  assert.equal(await update(), 'review post-unconfirmed');
});

test("a game whose minimum bet is above the player's limit is not played until its minimum falls", async () => {
  const { clock, automation, plans, stops, update, end, setMinimum } = setUp();
  automation.setEnabled(true);
  assert.equal(await update(), 'playing');
  setMinimum('$1 000');
  assert.equal(await update(), 'stopping challenge-changed');
  await end('challenge-changed');
  // The player's limit is checked before the pause, so the message doesn't depend on this wait.
  // The launch at $0.5 does, since no more time passes before it.
  await clock.pass(5000);
  assert.match(await update(), /^review .*\$1,000 a bet.*\$1\. /);
  setMinimum('$0.5');
  assert.equal(await update(), 'playing');
  assert.deepEqual([plans.map(({ config }) => config.minUSD), stops], [[1, 0.5], ['challenge-changed']]);
});

test('a game that could not be played is not tried again until the cause has changed', async () => {
  const { clock, automation, world, update, end, changeRules } = setUp();
  automation.setEnabled(true);
  world.refusal = 'Plinko has no such risk.';
  assert.equal(await update(), 'review Plinko has no such risk.');
  world.refusal = null;
  // The refusal was stored together with the rules, so the game isn't asked again while they stay
  // the same.
  assert.equal(await update(), 'review Plinko has no such risk.');
  changeRules();
  assert.equal(await update(), 'playing');
  world.isUsedUp = true;
  await end('count-used-up');
  assert.equal(await update(), 'review count-used-up');
  await clock.pass(5000);
  // This block is checked against the current count at each decision, so it lifts without the
  // player.
  world.isUsedUp = false;
  assert.equal(await update(), 'playing');
  await end('manual-stop');
  // The pause is over now. What still holds the game is the block, which lasts until the
  // automation is turned on again.
  await clock.pass(5000);
  assert.equal(await update(), 'review manual-stop');
});

test('after an uncertain bet, the player must check it, and no other run starts', async () => {
  const { automation, plans, update, hear, end } = setUp();
  automation.setEnabled(true);
  await update();
  // Puts the run in doubt without ending it. While `run` is set, `act` only guides it and can't
  // start another.
  hear({ status: 'review', reason: 'outcome-unconfirmed' });
  assert.equal(await update(), 'review outcome-unconfirmed');
  hear({ status: 'closed', reason: 'Challenge window closed.' });
  assert.equal(await update(), 'review Challenge window closed.');
  await end('outcome-unconfirmed');
  assert.equal(await update(), 'review outcome-unconfirmed');
  assert.equal(plans.length, 1);
});

test('a game is not played again after a run has ended for an unknown reason', async () => {
  const { clock, automation, plans, update, end } = setUp();
  automation.setEnabled(true);
  await update();
  // A reason that the type doesn't know is not taken as harmless: it blocks the game instead of
  // just pausing it.
  await end('of-a-newer-version' as EndReason);
  await clock.pass(5000);
  assert.equal(await update(), 'review of-a-newer-version');
  assert.equal(plans.length, 1);
  assert.deepEqual(describeAutomation(automation.status, 'Plinko'), [
    'Your turn',
    'The game has stopped. Look at its window.',
  ]);
});

test('no window opens for rules that the game cannot use, and a refused launch is tried again', async () => {
  const { clock, automation, plans, world, update } = setUp();
  world.refusal = 'Plinko has no such risk.';
  automation.setEnabled(true);
  assert.equal(await update(), 'review Plinko has no such risk.');
  assert.equal(plans.length, 0);

  world.refusal = null;
  world.launchError = new NotStartedError('Close other game windows.');
  automation.setEnabled(true);
  assert.equal(await update(), 'waiting Close other game windows.');
  // The automation sets no timer. It tries again with the first `update` after the full 5000 ms,
  // so 4999 are not enough.
  await clock.pass(4999);
  await update();
  assert.equal(plans.length, 1);
  await clock.pass(1);
  // Unlike `NotStartedError`, this leaves open whether something was bet, so the game is blocked
  // and even a minute later there is no third launch.
  world.launchError = new Error('no reply');
  assert.equal(await update(), 'review launch-unconfirmed');
  await clock.pass(60_000);
  await update();
  assert.equal(plans.length, 2);
});
