import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ShellDouble, type WindowDouble } from '../../shell/double.ts';
import { startApplication } from '../application.ts';
import { readStart } from '../settings.ts';

/** A socket in the casino page. The test plays the casino. */
class SocketDouble {
  onopen = () => {};
  onmessage = (_event: { data: unknown }) => {};
  onerror = () => {};
  onclose = (_event: { code: number; reason: string; wasClean: boolean }) => {};
  readonly sent: string[] = [];
  readonly closes: [code: number, reason: string][] = [];
  readonly url: string;
  readonly protocol: string;

  constructor(url: string, protocol: string) {
    this.url = url;
    this.protocol = protocol;
  }

  send(data: string): void {
    this.sent.push(data);
  }

  close(code: number, reason: string): void {
    this.closes.push([code, reason]);
  }
}

const SERVER = 'WSS://stake.test/_api/websockets';

async function begin() {
  const sockets: SocketDouble[] = [];
  class WebSocket extends SocketDouble {
    constructor(url: string, protocol: string) {
      super(url, protocol);
      sockets.push(this);
    }
  }
  const asked: (string | undefined)[] = [];
  const fetch = async (_url: string, { method }: RequestInit) => {
    asked.push(method);
    return new Response('');
  };
  const shell = new ShellDouble(() => ({ WebSocket, fetch }));
  const start = readStart({ VORN_PROFILE: '/nowhere' });
  const settings = {
    ...start.settings,
    casinoUrl: 'https://stake.test',
    mirrors: ['stake.test', 'mirror.test'],
  };
  const { bridge } = startApplication(shell, { ...start, settings });
  const home = shell.windows[0]!;
  home.notify('open-originals-window');
  await settle();
  return { shell, bridge, home, other: shell.windows[1]!, casino: shell.hiddenPages[0]!, sockets, asked };
}

const settle = async () => {
  for (let turn = 0; turn < 10; turn++) await new Promise(setImmediate);
};
const open = (window: WindowDouble, clientId: string, more = {}) =>
  window.request('stake-ws-open', { clientId, serverUri: SERVER, ...more });
const heard = (window: WindowDouble) =>
  window.received.filter(({ channel }) => channel === 'stake-ws-event').map(({ payload }) => payload);

test('only the window that opened a socket can use it and hear its events', async () => {
  const { home, other, casino, sockets } = await begin();
  assert.equal(await open(home, 'a'), true);
  const [socket] = sockets as [SocketDouble];
  assert.deepEqual([socket.url, socket.protocol], [SERVER, 'graphql-transport-ws']);
  assert.deepEqual(casino.navigations, ['https://stake.test/']);

  socket.onopen();
  socket.onmessage({ data: new TextEncoder().encode('1 €').buffer });
  socket.onmessage({ data: '2' });
  socket.onerror();
  assert.deepEqual(
    await Promise.all([
      home.request('stake-ws-send', { clientId: 'a', data: 'hello' }),
      other.request('stake-ws-send', { clientId: 'a', data: 'not mine' }),
      other.request('stake-ws-close', { clientId: 'a' }),
      home.request('stake-ws-close', { clientId: 'a', code: 0 }),
      home.request('stake-ws-close', { clientId: 'a', code: 4000, reason: 'Stale' }),
    ]),
    [true, false, false, true, true],
  );
  assert.deepEqual(socket.sent, ['hello']);
  assert.deepEqual(socket.closes, [
    [1000, ''],
    [4000, 'Stale'],
  ]);

  socket.onclose({ code: 4000, reason: 'Stale', wasClean: true });
  socket.onmessage({ data: 'late' });
  assert.deepEqual(heard(home), [
    { clientId: 'a', type: 'open' },
    { clientId: 'a', type: 'message', data: '1 €' },
    { clientId: 'a', type: 'message', data: '2' },
    { clientId: 'a', type: 'error', message: 'WebSocket error' },
    { clientId: 'a', type: 'close', code: 4000, reason: 'Stale', wasClean: true },
  ]);
  assert.deepEqual(heard(other), []);
});

test('when the casino page is gone, each open socket reports one close', async () => {
  const cases = [
    ['Stake page navigated', ({ casino }) => casino.show('https://stake.test/en')],
    ['Stake page crashed', ({ casino }) => casino.crash()],
    ['Stake page closed', ({ casino }) => casino.close()],
    ['Stake page reset', ({ bridge }) => bridge.reset()],
  ] as [reason: string, go: (desk: Awaited<ReturnType<typeof begin>>) => void][];
  for (const [reason, go] of cases) {
    const desk = await begin();
    const { home, other, sockets } = desk;
    await Promise.all([open(home, 'a'), open(home, 'b'), open(other, 'c')]);
    other.end();
    go(desk);
    sockets[0]?.onclose({ code: 1001, reason: '', wasClean: true });
    const close = { type: 'close', code: 1006, reason, wasClean: false };
    assert.deepEqual(heard(home), [
      { clientId: 'a', ...close },
      { clientId: 'b', ...close },
    ]);
    assert.deepEqual(heard(other), []);
  }
});

test('no socket is created if it or its window is closed while the casino page loads', async () => {
  const { shell, home, other, sockets } = await begin();
  shell.onNavigate = () => {};
  const pageUrl = 'https://mirror.test/';
  const opening = [open(home, 'a', { pageUrl }), open(other, 'b', { pageUrl }), open(home, 'c', { pageUrl })];
  await settle();
  assert.equal(await home.request('stake-ws-close', { clientId: 'a' }), true);
  other.end();
  shell.hiddenPages[1]!.arrive(pageUrl);
  assert.deepEqual(await Promise.all(opening), [false, false, true]);
  assert.equal(sockets.length, 1);
});

test('a socket with the same id replaces the old one, whose close is not reported', async () => {
  const { home, sockets } = await begin();
  await open(home, 'a');
  await open(home, 'a');
  const [old, fresh] = sockets as [SocketDouble, SocketDouble];
  assert.deepEqual(old.closes, [[1000, 'Replaced']]);
  old.onclose({ code: 1000, reason: 'Replaced', wasClean: true });
  fresh.onopen();
  assert.deepEqual(heard(home), [{ clientId: 'a', type: 'open' }]);
});

test('when a window closes or reloads, its sockets are closed, and no others', async () => {
  for (const leave of [
    (window: WindowDouble) => window.end(),
    (window: WindowDouble) => window.navigate(window.url),
  ]) {
    const { home, other, sockets } = await begin();
    await open(home, 'a');
    await open(other, 'b');
    leave(other);
    await settle();
    assert.deepEqual(
      sockets.map(({ closes }) => closes),
      [[], [[1000, 'Window closed']]],
    );
  }
});

test('a socket without an id or an address is refused', async () => {
  const { home } = await begin();
  for (const missing of [{ clientId: '' }, { serverUri: undefined }]) {
    await assert.rejects(open(home, 'a', missing), { message: 'Missing Stake WebSocket connection data' });
  }
});

test('after a lost socket, the connection to the casino is checked before the next bet', async () => {
  for (const wasClean of [true, false]) {
    const { home, sockets, asked } = await begin();
    const bet = () =>
      home.request('stake-request', { apiUrl: 'https://stake.test/bet', options: { method: 'POST' } });
    await bet();
    await open(home, 'a');
    sockets[0]!.onclose({ code: 1006, reason: '', wasClean });
    await bet();
    assert.deepEqual(asked, wasClean ? ['POST', 'POST'] : ['POST', 'HEAD', 'POST']);
  }
});
