import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ChallengeFeedSnapshot } from '../../common/challenges/feed.ts';
import { ManualClock } from '../../common/clock.ts';
import { createPageFeed } from '../../main/challenges/page-feed.ts';
import { createMonitor, type MonitorState } from './monitor.ts';

const iso = (ms: number) => new Date(ms).toISOString();
const start = 'Let the Originals Challenge begin! Min bet $1\nGame 1: Dice\nWin the bet';

function snapshot(verifiedAt: number, more: Partial<ChallengeFeedSnapshot> = {}): ChallengeFeedSnapshot {
  return {
    channel: 'News',
    messages: [{ id: '7', channel: 'News', text: start, publishedAt: iso(0) }],
    fetchedAt: iso(verifiedAt),
    verifiedAtLocal: iso(verifiedAt),
    history: [],
    historyStatus: null,
    error: null,
    retryAfterMs: 0,
    ...more,
  };
}

function startMonitor(answer: (now: number) => Promise<ChallengeFeedSnapshot> | ChallengeFeedSnapshot) {
  const clock = new ManualClock();
  const askedAt: number[] = [];
  const states: MonitorState[] = [];
  let push = (_: ChallengeFeedSnapshot) => {};
  const monitor = createMonitor({
    channel: 'News',
    clock,
    async request() {
      askedAt.push(clock.now() / 1000);
      return answer(clock.now());
    },
    subscribe(listener) {
      push = listener;
      return () => {};
    },
    onChange: (state) => states.push(state),
  });
  return { clock, askedAt, states, monitor, push: (told: ChallengeFeedSnapshot) => push(told) };
}

test('the feed is requested once a second, and less often while it fails', async () => {
  const good = startMonitor((now) => snapshot(now));
  await good.clock.pass(3000);
  assert.deepEqual(good.askedAt, [0, 1, 2, 3]);
  const failing = startMonitor((now) => snapshot(now, { error: 'network' }));
  await failing.clock.pass(200_000);
  assert.deepEqual(failing.askedAt, [0, 1, 3, 7, 15, 31, 63, 123, 183]);
  const patient = startMonitor((now) => snapshot(now, { error: 'http', retryAfterMs: 90_000 }));
  await patient.clock.pass(90_000);
  assert.deepEqual(patient.askedAt, [0, 90]);
  patient.monitor.close();
  await patient.clock.pass(1_000_000);
  assert.equal(patient.askedAt.length, 2);
});

test('one request without an answer does not count as a lost feed', async () => {
  const clock = new ManualClock();
  const page = '<html><body><div class="tgme_channel_info">News</div></body></html>';
  let asked = 0;
  const fetch = (async (_: URL, { signal }: RequestInit) => {
    asked += 1;
    if (asked !== 2) return new Response(page, { headers: { 'content-type': 'text/html' } });
    return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
  }) as typeof globalThis.fetch;
  const feed = createPageFeed({ channel: 'News', channelPage: 'https://t.test/s/', fetch, clock });
  const ages: number[] = [];
  const monitor = createMonitor({
    channel: 'News',
    clock,
    request: feed.get,
    subscribe: () => () => {},
    onChange: ({ updatedAt }) => updatedAt && ages.push(clock.now() - Date.parse(updatedAt)),
  });
  await clock.pass(60_000);
  assert.equal(monitor.getState().error, null);
  assert.ok(Math.max(...ages) < 25_000, String(Math.max(...ages)));
});

test('a feed that cannot be verified leaves the last good state, and adds an error', async () => {
  let answer = (now: number) => snapshot(now);
  const { clock, monitor } = startMonitor((now) => answer(now));
  await clock.pass(0);
  assert.deepEqual([monitor.getState().phase, monitor.getState().error], ['active', null]);
  const wrong: readonly Partial<ChallengeFeedSnapshot>[] = [
    { error: 'stale', verifiedAtLocal: null },
    { verifiedAtLocal: null },
    { channel: 'Other' },
  ];
  for (const more of wrong) {
    answer = (now) => snapshot(now, more);
    await clock.pass(64_000);
    const { phase, error } = monitor.getState();
    assert.deepEqual([phase, error !== null], ['active', true], JSON.stringify(more));
    assert.equal(monitor.planFor(1), null);
  }
  answer = (now) => snapshot(now - 30_000);
  await clock.pass(64_000);
  assert.equal(monitor.getState().error, null);
});

test('the feed is still requested and read after the clock is set back by hours', async () => {
  const { clock, askedAt, monitor } = startMonitor(async (now) => {
    if (askedAt.length === 3) clock.setBack(3 * 3_600_000);
    return snapshot(now);
  });
  await clock.pass(10_000);
  assert.deepEqual(
    [askedAt.length, monitor.getState().updatedAt, monitor.getState().error],
    [11, iso(clock.now()), null],
  );
});

test('an older answer that arrives late does not replace a newer push', async () => {
  let release = (_: ChallengeFeedSnapshot) => {};
  const { clock, monitor, push } = startMonitor(() => new Promise((resolve) => (release = resolve)));
  await clock.pass(500);
  push(snapshot(400));
  release(snapshot(300, { messages: [] }));
  await clock.pass(0);
  assert.deepEqual([monitor.getState().phase, monitor.getState().updatedAt], ['active', iso(400)]);
});

test('a plan can only be prepared for the current game', async () => {
  const { clock, monitor } = startMonitor((now) => snapshot(now));
  assert.equal(monitor.planFor(1), null);
  await clock.pass(5000);
  assert.equal(monitor.planFor(2), null);
  const plan = monitor.planFor(1);
  assert.deepEqual(
    [plan?.sessionId, plan?.gameId, plan?.minUSD, plan?.preparedAt],
    ['news:7', 'dice', 1, iso(5000)],
  );
});
