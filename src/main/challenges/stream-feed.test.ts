import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ChallengeFeedSnapshot } from '../../common/challenges/feed.ts';
import { ManualClock } from '../../common/clock.ts';
import { createSseParser } from './event-stream.ts';
import { validatePacket } from './packets.ts';
import { centralRetryAfter, connectCentralStream, type StreamHandlers } from './stream-connection.ts';
import { createStreamFeed } from './stream-feed.ts';

const CHANNEL = 'News';
const iso = (ms: number) => new Date(ms).toISOString();
const message = (id: number) => ({ id: `${id}`, channel: CHANNEL, text: `Text ${id}`, publishedAt: iso(0) });

function packet(more: object = {}) {
  return {
    protocolVersion: 1,
    source: 'official',
    channel: CHANNEL,
    instanceId: 'one',
    seq: 1,
    revision: 1,
    serverNow: iso(1000),
    fetchedAt: iso(500),
    error: null,
    ...more,
  };
}
const snapshot = (more: object = {}) => packet({ messages: [message(1)], ...more });

test('events that arrive in pieces are put together', () => {
  const events: string[][] = [];
  const parser = createSseParser((...event) => events.push(event));
  const pieces = [
    ': hello\nevent: snap',
    'shot\r',
    '\ndata: x\r\ndata:  y\r\r',
    '\ndata\n\n',
    'event: none\n\n',
  ];
  for (const piece of pieces) parser.push(piece);
  assert.deepEqual(events, [
    ['snapshot', 'x\n y'],
    ['message', ''],
  ]);
  assert.throws(() => parser.push(`data: ${'x'.repeat(1024 * 1024)}`), { message: 'too_large' });
});

test('a packet with a wrong field is refused', () => {
  assert.equal(validatePacket('heartbeat', packet(), CHANNEL)?.retryAfterMs, 0);
  const many = (count: number) => Array.from({ length: count }, (_, place) => message(place + 1));
  assert.equal(
    validatePacket('snapshot', packet({ messages: many(200) }), CHANNEL)?.content?.messages.length,
    200,
  );
  const session = { sessionId: 'a', startMessageAt: iso(0), games: [] };
  const status = { complete: true, loading: false, from: iso(5000), through: iso(4000) };
  const refused: readonly [type: string, packet: object][] = [
    ['snapshot', packet()],
    ['snapshot', packet({ messages: many(201) })],
    ['snapshot', packet({ messages: [message(1), message(1)] })],
    ['snapshot', packet({ messages: [{ ...message(1), id: '01' }] })],
    ['snapshot', packet({ messages: [{ ...message(1), text: ' ' }] })],
    ['snapshot', packet({ messages: [{ ...message(1), publishedAt: '2026-01-31T12:00:00+00:00' }] })],
    ['snapshot', snapshot({ history: null })],
    ['snapshot', snapshot({ history: [session, session] })],
    ['snapshot', snapshot({ historyStatus: status })],
    ['heartbeat', snapshot()],
    ['heartbeat', packet({ error: undefined })],
    ['heartbeat', packet({ channel: 'news' })],
    ['heartbeat', packet({ statusCode: 600 })],
    ['heartbeat', packet({ retryAfterMs: 2 ** 31 })],
    ['other', packet()],
  ];
  for (const [type, wrong] of refused)
    assert.equal(validatePacket(type, wrong, CHANNEL), null, JSON.stringify(wrong));
});

function startFeed() {
  const clock = new ManualClock();
  const connections: StreamHandlers[] = [];
  const feed = createStreamFeed({
    channel: CHANNEL,
    clock,
    connect(handlers) {
      connections.push(handlers);
      return () => {};
    },
  });
  const told: ChallengeFeedSnapshot[] = [];
  feed.changed.listen((state) => told.push(state));
  const send = (type: string, data: object) =>
    connections.at(-1)?.onData(`event: ${type}\ndata: ${JSON.stringify(data)}\n\n`);
  return { clock, connections, feed, told, send };
}

test('the feed says when its messages were verified, by our own clock', async () => {
  const { clock, feed, told, send } = startFeed();
  const first = feed.get();
  await clock.pass(4000);
  send('snapshot', snapshot());
  assert.deepEqual(await first, told[0]);
  assert.deepEqual([told[0]?.verifiedAtLocal, told[0]?.error], [iso(3500), null]);
  await clock.pass(1000);
  send('heartbeat', packet({ seq: 2, serverNow: iso(2000) }));
  assert.deepEqual([told[1]?.verifiedAtLocal, told[1]?.messages.length], [iso(3500), 1]);
  send('heartbeat', packet({ seq: 3, serverNow: iso(2000), fetchedAt: iso(1800) }));
  assert.equal(told[2]?.verifiedAtLocal, iso(4800));
  send('heartbeat', packet({ seq: 4, serverNow: iso(40_000), fetchedAt: iso(1800) }));
  assert.deepEqual([told[3]?.error, told[3]?.verifiedAtLocal], ['stale', null]);
});

test('a wrong packet ends the connection, and the messages are kept', async () => {
  const wrong: readonly [error: string, type: string, packet: object][] = [
    ['protocol', 'heartbeat', packet({ seq: 0 })],
    ['protocol', 'heartbeat', packet({ fetchedAt: null })],
    ['unavailable', 'heartbeat', packet({ revision: 2 })],
    ['unavailable', 'snapshot', snapshot({ messages: [message(2)] })],
    ['unavailable', 'snapshot', { not: 'a packet' }],
  ];
  for (const [error, type, data] of wrong) {
    const { feed, told, send } = startFeed();
    void feed.get();
    send('snapshot', snapshot());
    send(type, data);
    assert.deepEqual([told.at(-1)?.error, told.at(-1)?.messages.length], [error, 1], JSON.stringify(data));
  }
  const { feed, told, send } = startFeed();
  void feed.get();
  send('snapshot', snapshot({ seq: 9 }));
  send('snapshot', snapshot({ instanceId: 'two', seq: 1 }));
  assert.equal(told.at(-1)?.error, null);
  send('snapshot', snapshot({ seq: 10 }));
  assert.equal(told.at(-1)?.error, 'unavailable');
});

test('a lost connection is opened again after 1, 2, 4, 8, 16 and then 30 seconds', async () => {
  const { clock, connections, feed } = startFeed();
  void feed.get();
  const openedAt: number[] = [];
  for (let count = 1; count <= 7; count++) {
    connections.at(-1)?.onEnd('network', 0);
    const failedAt = clock.now();
    while (connections.length === count) await clock.pass(1000);
    openedAt.push((clock.now() - failedAt) / 1000);
  }
  assert.deepEqual(openedAt, [1, 2, 4, 8, 16, 30, 30]);
  feed.rest();
  connections.at(-1)?.onEnd('network', 0);
  await clock.pass(100_000);
  assert.equal(connections.length, 8);
});

test('a lost connection is opened again soon, though the clock is set back by hours', async () => {
  const { clock, connections, feed } = startFeed();
  void feed.get();
  connections[0]!.onEnd('network', 0);
  clock.setBack(3 * 3_600_000);
  await clock.pass(1000);
  assert.equal(connections.length, 2);
});

test('a silent connection is replaced, and a request without an answer times out', async () => {
  const { clock, connections, feed, told, send } = startFeed();
  const question = feed.get();
  await clock.pass(8000);
  assert.equal((await question).error, 'timeout');
  // The limit for silence begins with the first answer of the service.
  assert.equal(connections.length, 1);
  connections[0]?.onOpen();
  await clock.pass(4000);
  send('snapshot', snapshot());
  assert.equal(told.at(-1)?.error, null);
  await clock.pass(6000);
  assert.equal(told.at(-1)?.error, 'silence');
  const count = connections.length;
  await clock.pass(1000);
  assert.equal(connections.length, count + 1);
});

test('the service decides how long to wait before the next attempt', async () => {
  const cases: readonly [value: string | null, status: number, ms: number][] = [
    ['120', 503, 120_000],
    ['0', 503, 1000],
    ['Thu, 01 Jan 1970 00:01:00 GMT', 503, 60_000],
    [null, 429, 30_000],
    ['soon', 404, 60_000],
    [null, 500, 0],
  ];
  for (const [value, status, ms] of cases) assert.equal(centralRetryAfter(value, status, 0), ms);

  const clock = new ManualClock();
  const ends: unknown[] = [];
  const connect = (answer: () => Promise<Response>) =>
    connectCentralStream(
      answer as never,
      'https://a.test',
      clock,
    )({
      onOpen: () => ends.push('open'),
      onData: (text) => ends.push(text),
      onEnd: (...end) => ends.push(end),
    });
  connect(async () => new Response('', { status: 503, headers: { 'retry-after': '120' } }));
  connect(async () => new Response('', { headers: { 'content-type': 'text/html' } }));
  await clock.pass(0);
  connect(() => new Promise(() => {}));
  connect(async () => new Response('', { status: 500 }))();
  await clock.pass(8000);
  assert.deepEqual(ends, [
    ['http', 120_000],
    ['invalid_page', 0],
    ['timeout', 0],
  ]);
});
