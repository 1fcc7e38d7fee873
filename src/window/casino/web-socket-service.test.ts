/*
 * Drives the real service through a scripted bridge, with the test in the role of the casino.
 * `openService` records which sockets are opened and what is sent; `tell` and `say` push events
 * back, and `look` sums up and clears what was sent. Time moves only through the manual clock, so
 * delays can be checked to the millisecond. Each test has to call `connectAsync` before it can
 * tell anything, because events go to the newest socket by default.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { BridgeSocketEvent } from '../../common/bridge.ts';
import { ManualClock } from '../../common/clock.ts';
import { isRecord } from '../../common/json.ts';
import { scriptBridge } from './test-bridge.ts';
import { WebSocketService } from './web-socket-service.ts';

const HOUSE_BET = { id: 'a', iid: 'house:17', bet: { currency: 'BTC', amount: 2 } };
const SECONDS = 1000;

/** Returns a service and the controls of its casino, which does only what the test says. */
function openService() {
  const clock = new ManualClock();
  const sockets: string[] = [];
  const sent: string[] = [];
  const { push } = scriptBridge({
    'get-window-settings': () => ({ lockdownToken: 'lock' }),
    'stake-ws-open': ({ clientId }) => sockets.push(clientId) > 0,
    'stake-ws-send': ({ data }) => sent.push(data) > 0,
    'stake-ws-close': ({ code, reason }) => sent.push(`close ${code} ${reason}`) > 0,
  });
  const service = new WebSocketService('token', '', '', 'https://stake.test/_api/graphql', clock);
  const told: string[] = [];
  service.on('systemMessage', (line) => told.push(line));
  const bets: string[] = [];
  service.on('houseBet', ({ betIdNumber }) => bets.push(betIdNumber));

  // One entry per event type, without the `clientId`, which `tell` adds itself.
  type News = { [T in BridgeSocketEvent['type']]: Omit<Extract<BridgeSocketEvent, { type: T }>, 'clientId'> };
  const tell = async (event: News[keyof News], clientId = sockets.at(-1)!) => {
    push('stake-ws-event', { clientId, ...event } as BridgeSocketEvent);
    // Moves no time, but lets pending promises run, such as the request for the window settings
    // that precedes the greeting.
    await clock.pass(0);
  };
  const say = (message: object, clientId?: string) =>
    tell({ type: 'message', data: JSON.stringify(message) }, clientId);
  /** Returns what was sent since the last call: the type and, for a subscription, its subject. */
  const look = () =>
    sent.splice(0).map((data) => {
      // A recorded close is plain text and not JSON, so it must not be parsed.
      const message: unknown = data.startsWith('close') ? data : JSON.parse(data);
      if (!isRecord(message)) return data;
      const query = isRecord(message.payload) ? String(message.payload.query) : '';
      // A message without a subscription query keeps only its type: `ping` stays "ping", while a
      // subscribe message becomes "subscribe HouseBets".
      return [message.type, /^subscription (\w+)/.exec(query)?.[1]].filter(Boolean).join(' ');
    });
  // Takes a new socket to the state in which subscriptions are sent.
  const welcome = async () => {
    await tell({ type: 'open' });
    await say({ type: 'connection_ack' });
  };
  return { clock, service, sockets, sent, told, bets, tell, say, look, welcome };
}

test('subscriptions are sent right after the acknowledgement, on every connection', async () => {
  const { service, sent, say, tell, look, clock, welcome } = openService();
  await service.connectAsync('main', 'subscription Chat($chatId: String!) { chatMessages }', true);
  await service.subscribeToAvailableBalances();
  await tell({ type: 'open' });
  const greeting = { accessToken: 'token', language: 'en', lockdownToken: 'lock' };
  assert.deepEqual(JSON.parse(sent[0]!), { type: 'connection_init', payload: greeting });
  // Still before the acknowledgement, so this is held back like the one made before the socket
  // opened.
  await service.subscribeToHouseBets();
  assert.deepEqual(look(), ['connection_init']);
  assert.equal(service.IsConnected, false);

  await say({ type: 'connection_ack' });
  assert.equal(service.IsConnected, true);
  // The chat comes first, then the feeds in the order in which they were asked for.
  assert.deepEqual(look(), ['subscribe Chat', 'subscribe AvailableBalances', 'subscribe HouseBets']);

  await service.subscribeToHouseBets();
  // A renewal ends the old subscription before it begins the new one.
  assert.deepEqual(look(), ['complete', 'subscribe HouseBets']);

  await tell({ type: 'close' });
  assert.equal(service.IsConnected, false);
  await clock.pass(5 * SECONDS);
  await welcome();
  // The first entry is the greeting of the new connection. Nobody has asked for the feeds again:
  // the service remembers them.
  assert.deepEqual(look().slice(1), ['subscribe Chat', 'subscribe AvailableBalances', 'subscribe HouseBets']);
});

test('reconnection waits 5 s longer each time, up to 30 s, until the casino acknowledges', async () => {
  const { service, sockets, clock, tell, welcome } = openService();
  await service.connectAsync('main', '', true);
  // The seventh delay would be 35 s without the upper limit.
  for (const seconds of [5, 10, 15, 20, 25, 30, 30]) {
    const before = sockets.length;
    // The casino opens the connection but closes it without acknowledging it.
    await tell({ type: 'open' });
    await tell({ type: 'close' });
    // One millisecond short of the delay, to show that the attempt doesn't come early.
    await clock.pass(seconds * SECONDS - 1);
    assert.equal(sockets.length, before, `before ${seconds} s have passed`);
    await clock.pass(1);
    assert.equal(sockets.length, before + 1, `after ${seconds} s`);
  }
  // The acknowledgement resets the count, so the next delay is 5 s again. The sockets are then the
  // first one, seven from the loop and this one.
  await welcome();
  await tell({ type: 'close' });
  await clock.pass(5 * SECONDS);
  assert.equal(sockets.length, 9);

  // Takes effect on a service that is already running, because the limit is read at each loss.
  service.maxReconnectAttempts = 0;
  await tell({ type: 'close' });
  await clock.pass(600 * SECONDS);
  assert.equal(sockets.length, 9);
});

test('a silent connection is given up after 35 s, and one without an acknowledgement after 10 s', async () => {
  const { service, clock, look, say, tell, welcome, sockets } = openService();
  await service.connectAsync('main', '', true);
  await welcome();
  await clock.pass(25 * SECONDS);
  // The last message of the casino, at 25 s. The silence is counted from here, and the ping must
  // be answered by a pong.
  await say({ type: 'ping', payload: { at: 1 } });
  assert.deepEqual(look(), ['connection_init', 'ping', 'ping', 'pong']);
  await clock.pass(35 * SECONDS);
  // At 60 s the silence is exactly 35 s, which is still tolerated. The close follows within the
  // next 10 s.
  assert.equal(service.IsConnected, true);
  await clock.pass(10 * SECONDS);
  assert.deepEqual(look(), ['ping', 'ping', 'ping', 'ping', 'close 4000 Sin mensajes']);

  await clock.pass(5 * SECONDS);
  assert.equal(sockets.length, 2);
  await tell({ type: 'open' });
  await clock.pass(10 * SECONDS);
  assert.deepEqual(look(), ['connection_init', 'close 4000 Sin connection_ack']);
});

test('events of a replaced socket are ignored', async () => {
  const { service, sockets, bets, tell, say, welcome, clock } = openService();
  await service.connectAsync('main', '', true);
  await welcome();
  await service.connectAsync('main', '', true);
  await welcome();
  // Addressed to the first socket, although the second is in use.
  await say({ type: 'next', payload: { data: { houseBets: HOUSE_BET } } }, sockets[0]);
  await tell({ type: 'close' }, sockets[0]);
  // A close that was wrongly obeyed would open a third socket after 5 s. The wait stays under the
  // 35 s after which silence itself ends the connection.
  await clock.pass(30 * SECONDS);
  assert.equal(service.IsConnected, true);
  assert.deepEqual([sockets.length, bets], [2, []]);
});

test('errors are reported as system messages, and a stopped service does not reconnect', async () => {
  const { service, told, tell, say, clock, sockets, look } = openService();
  await service.connectAsync('main', '');
  await tell({ type: 'error', message: 'No line' });
  await tell({ type: 'open' });
  await tell({ type: 'message', data: 'no JSON' });
  // A bet without its other fields adds no system message, as the list below shows.
  await say({ type: 'next', payload: { data: { houseBets: { id: 'b' } } } });
  await tell({ type: 'close' });
  // Lets the second socket open, so that the disconnect has something to close and to report.
  await clock.pass(5 * SECONDS);
  await service.disconnectAsync();
  await clock.pass(600 * SECONDS);
  assert.equal(sockets.length, 2);
  assert.equal(look().at(-1), 'close 1000 Desconectado por la aplicación');
  assert.match(told[1]!, /^Mensaje ilegible: /);
  // The second line is left out because it contains the JSON parser's own wording, which depends
  // on the engine.
  assert.deepEqual(told.toSpliced(1, 1), [
    'Error de conexión: No line',
    'Conexión cerrada: Sin razón proporcionada',
    'WebSocket desconectado',
  ]);
  // The wider type lets wrong arguments compile. `call` is needed because the method, once taken
  // off the service, has lost its `this`.
  const on = service.on as (name: string, callback: unknown) => void;
  assert.throws(() => on.call(service, 'houseBet', 1), /^Error: El callback debe ser una función$/);
  // `toString` is inherited by every plain object, so this shows that only the service's own event
  // names count.
  assert.throws(() => on.call(service, 'toString', () => {}), /^Error: Evento no reconocido: toString$/);
});

test('a chat message that arrives twice is reported once', async () => {
  const { service, say } = openService();
  const heard: unknown[] = [];
  service.on('textMessage', (message) => heard.push(message));
  service.on('rainMessage', (rain) => heard.push(rain));
  await service.connectAsync('main', '', true);
  // The second role has no name and is dropped from the reported message.
  const roles = [{ name: 'vip', message: '' }, { message: 'x' }];
  const data = { __typename: 'ChatMessageDataText', message: '<b>Hi</b>' };
  const text = { id: '1', data, user: { name: 'Ann', roles } };
  // Four users share 10, so each gets 2.5. Three have no name: they count for the share but aren't
  // listed.
  const rain = { amount: 10, currency: ' BTC ', rainUsers: [{ user: { name: 'Bob' } }, {}, {}, {}] };
  const rainOf = (id: string, given: object) => ({
    id,
    data: { __typename: 'ChatMessageDataRain', rain: given },
  });
  // The last rain has no receivers and is not reported.
  for (const chatMessages of [text, text, rainOf('2', rain), rainOf('3', { ...rain, rainUsers: [] })]) {
    await say({ type: 'next', payload: { data: { chatMessages } } });
  }
  assert.deepEqual(heard, [
    { userName: 'Ann', message: '<b>Hi</b>', roles: [{ name: 'vip', message: '' }] },
    {
      giverName: '',
      currency: 'btc',
      amount: 10,
      userCount: 4,
      individualAmount: 2.5,
      receiverNames: ['Bob'],
    },
  ]);
});
