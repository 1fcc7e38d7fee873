import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ManualClock } from '../../common/clock.ts';
import type { SocketLike } from '../../common/graphql-ws.ts';
import { LiveBets } from './live-bets.ts';

function follow() {
  const clock = new ManualClock();
  const opened: number[] = [];
  const heard: string[] = [];
  const bets: string[] = [];
  let socket: SocketLike & { readyState: number };
  const live = new LiveBets({
    openSocket() {
      opened.push(clock.now() / 1000);
      socket = {
        readyState: 0,
        onopen: null,
        onmessage: null,
        onerror: null,
        onclose: null,
        send: (text) => sent.push(JSON.parse(text).type),
        close: () => {},
      };
      return socket;
    },
    accessToken: 'token',
    clock,
    onBet: ({ iid }) => bets.push(iid),
    onConnection: (connection) => heard.push(connection),
    onTrouble: (message) => heard.push(message),
  });
  const sent: string[] = [];
  const say = (message: object) => socket.onmessage?.({ data: JSON.stringify(message) });
  const greet = async () => {
    socket.readyState = 1;
    socket.onopen?.({ type: 'open' });
    await clock.pass(0);
    say({ type: 'connection_ack' });
  };
  live.connect();
  return { live, clock, opened, heard, bets, sent, say, greet };
}

test('a connection that does not open is tried again after 1, 2, 4, 8 and 16 s, then given up', async () => {
  const { live, clock, opened, heard } = follow();
  await clock.pass(600_000);
  // Each attempt fails after ten seconds.
  assert.deepEqual(opened, [0, 11, 23, 37, 55, 81]);
  assert.deepEqual(heard.slice(-2), [
    'Sports live connection stopped after repeated connection failures.',
    'offline',
  ]);
  live.connect();
  assert.deepEqual([opened.length, heard.at(-1)], [7, 'connecting']);
});

test('a connection gets a ping every 15 s, and counts as lost after 45 s of silence', async () => {
  const { live, clock, heard, sent, greet } = follow();
  await greet();
  assert.equal(live.connection, 'connected');
  await clock.pass(45_000);
  assert.deepEqual(sent, ['connection_init', 'subscribe', 'ping', 'ping', 'ping']);
  await clock.pass(15_000);
  assert.deepEqual(heard.slice(-2), ['Sports live connection timed out.', 'reconnecting']);
});

test('each bet of the feed is reported once', async () => {
  const { bets, greet, say, heard } = follow();
  await greet();
  const bet = (place: number) => ({
    iid: `sport:${place}`,
    bet: { __typename: 'SportBet', id: `${place}`, outcomes: [{ id: 'x', odds: 2 }] },
  });
  const tell = (allSportBets: unknown) =>
    say({ type: 'next', id: 'vorn-sports-bets', payload: { data: { allSportBets } } });
  tell(bet(1));
  tell([bet(1), null, { iid: 'sport:2' }, bet(3)]);
  assert.deepEqual(bets, ['sport:1', 'sport:3']);
  tell(Array.from({ length: 150 }, (_, place) => bet(100 + place)));
  assert.equal(bets.length, 102);
  say({ type: 'next', id: 'vorn-sports-bets', payload: { errors: [{ message: 'Slow' }] } });
  assert.deepEqual(heard.at(-1), 'Slow');
});
