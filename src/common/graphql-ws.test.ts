import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ManualClock } from './clock.ts';
import {
  GraphqlSocket,
  type GraphqlSocketEvent,
  type GraphqlSocketOptions,
  type SocketLike,
} from './graphql-ws.ts';

class ScriptedSocket implements SocketLike {
  readyState = 0;
  onopen: SocketLike['onopen'] = null;
  onmessage: SocketLike['onmessage'] = null;
  onerror: SocketLike['onerror'] = null;
  onclose: SocketLike['onclose'] = null;
  readonly sent: unknown[] = [];
  send = (text: string) => void this.sent.push(JSON.parse(text));
  close = (code?: number, reason?: string) => void this.sent.push([code, reason]);

  open(): void {
    this.readyState = 1;
    this.onopen?.({ type: 'open' });
  }

  say(message: object): void {
    this.onmessage?.({ data: JSON.stringify(message) });
  }
}

function connect(
  rules: Pick<GraphqlSocketOptions, 'times' | 'reconnectDelay'> & Partial<GraphqlSocketOptions>,
) {
  const clock = new ManualClock();
  const sockets: ScriptedSocket[] = [];
  const losses: (string | number | null)[][] = [];
  const heard: GraphqlSocketEvent[] = [];
  const live = new GraphqlSocket({
    openSocket: () => sockets[sockets.push(new ScriptedSocket()) - 1]!,
    greeting: () => ({ accessToken: 'token' }),
    subscriptions: () => [['round', { query: 'subscription { crash }' }]],
    subscriptionId: (name) => `vorn-${name}`,
    closeReason: () => 'Reconnecting',
    hear: (event) => {
      if (event.type === 'lost') losses.push([event.loss, event.retryInMs]);
      else if (event.type !== 'received') heard.push(event);
    },
    clock,
    ...rules,
  });
  live.connect();
  return { live, clock, sockets, losses, heard };
}

const ROUNDS = {
  times: { openMs: 10_000, pingMs: 10_000, staleMs: 35_000 },
  reconnectDelay: (attempt: number) => Math.min(2000 * attempt, 30_000),
};
const SPORTS = {
  times: { openMs: 10_000, acknowledgeMs: 10_000, pingMs: 15_000, staleMs: 45_000 },
  reconnectDelay: (attempt: number) => (attempt > 5 ? null : 1000 * 2 ** (attempt - 1)),
};

test('opening and acknowledgement share one time limit, or have one each', async () => {
  for (const [rules, loss, lostAt] of [
    [ROUNDS, 'not opened', 10_000],
    [SPORTS, 'not acknowledged', 16_000],
  ] as const) {
    const { clock, sockets, losses } = connect(rules);
    await clock.pass(6000);
    sockets[0]!.open();
    await clock.pass(lostAt - 6001);
    assert.deepEqual(losses, []);
    await clock.pass(1);
    assert.equal(losses[0]?.[0], loss);
    assert.deepEqual(sockets[0]?.sent, [
      { type: 'connection_init', payload: { accessToken: 'token' } },
      [4000, 'Reconnecting'],
    ]);
  }
});

test('after its last attempt the socket gives up, until it is told to connect again', async () => {
  const { live, clock, sockets, losses } = connect(SPORTS);
  await clock.pass(600_000);
  const delays = [1000, 2000, 4000, 8000, 16_000, null];
  assert.deepEqual(
    losses,
    delays.map((delay) => ['not opened', delay]),
  );
  assert.deepEqual([live.state, sockets.length], ['idle', 6]);
  live.connect();
  await clock.pass(10_000);
  assert.deepEqual(losses.at(-1), ['not opened', 1000]);
  assert.equal(live.state, 'waiting');
});

test('each message is passed on under the name of its subscription', async () => {
  const { live, sockets, heard, clock } = connect(ROUNDS);
  const [socket] = sockets;
  socket!.open();
  await clock.pass(0);
  for (const message of [
    { type: 'connection_ack' },
    { type: 'connection_ack' },
    { type: 'ping' },
    { type: 'next', id: 'vorn-round', payload: { data: 1 } },
    { type: 'next', id: 'older', payload: { data: 2 } },
    { type: 'error', id: 'vorn-round', payload: [{ message: 'No' }] },
  ]) {
    socket!.say(message);
  }
  assert.deepEqual(heard, [
    { type: 'ready' },
    { type: 'next', name: 'round', payload: { data: 1 } },
    { type: 'next', name: undefined, payload: { data: 2 } },
    { type: 'error', name: 'round', payload: [{ message: 'No' }] },
  ]);
  const subscribe = {
    id: 'vorn-round',
    type: 'subscribe',
    payload: { query: 'subscription { crash }', variables: {} },
  };
  assert.deepEqual(socket!.sent.slice(1), [subscribe, { type: 'pong' }]);
  live.reconnect();
  assert.deepEqual(socket!.sent.at(-1), [4000, 'Reconnecting']);
});

test('a socket does not reconnect if its owner closes it when told of the loss', async () => {
  const { clock, sockets, live } = connect({
    ...ROUNDS,
    hear: (event) => event.type === 'lost' && live.close(),
  });
  await clock.pass(600_000);
  assert.deepEqual([sockets.length, live.state], [1, 'idle']);
});

test('a socket that cannot be created is tried again', async () => {
  let attempts = 0;
  const { clock, losses } = connect({
    ...ROUNDS,
    openSocket: () => {
      attempts++;
      throw new Error('No page');
    },
  });
  await clock.pass(2000);
  assert.equal(attempts, 2);
  assert.deepEqual(losses, [
    ['not opened', 2000],
    ['not opened', 4000],
  ]);
});
