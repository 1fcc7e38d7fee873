/*
 * Runs the supervisor against hand-made sockets on a manual clock, so that every wait is exact and
 * no network is needed. `supervise` builds one supervisor per test, whose constructor already
 * opens the first connection at second 0. The tests then play the casino by setting `IsConnected`
 * and calling the handlers that the supervisor registered. They compare the log of socket calls,
 * the number of sockets and what the listeners heard.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ManualClock } from '../../common/clock.ts';
import type { AvailableBalanceUpdate, HouseBetDetail } from './live-feeds.ts';
import { SocketSupervisor } from './socket-supervisor.ts';
import type { WebSocketService } from './web-socket-service.ts';

const BET = { betId: 'a', internalId: 'house:1' } as HouseBetDetail;
const UPDATE: AvailableBalanceUpdate = { amount: 1, identifier: '', balanceAmount: 5, currency: 'btc' };

/** Logs each call to the socket clients, with the second in which it happens. */
function supervise() {
  const clock = new ManualClock();
  const log: string[] = [];
  const heard: unknown[] = [];
  const sockets: { IsConnected: boolean; handlers: Record<string, (detail: unknown) => void> }[] = [];
  const note = (line: string) => log.push(`${clock.now() / 1000} ${line}`);
  const createSocket = () => {
    const own = sockets.length + 1;
    const handlers: Record<string, (detail: unknown) => void> = {};
    const socket = {
      IsConnected: true,
      maxReconnectAttempts: 9,
      handlers,
      // Keeps one handler per name. The tests call these directly, also on a socket that has been
      // replaced.
      on: (name: string, handler: (detail: unknown) => void) => {
        handlers[name] = handler;
      },
      connectAsync: async () => note(`connect ${own}`),
      // Reads the property at the time of the call, so the log proves that it was set to 0 before
      // the disconnect.
      disconnectAsync: async () => note(`disconnect ${own}, ${socket.maxReconnectAttempts} attempts left`),
      subscribeToHouseBets: async () => note('house bets'),
      subscribeToAvailableBalances: async () => note('balances'),
    };
    sockets.push(socket);
    return socket as unknown as WebSocketService;
  };
  const supervisor = new SocketSupervisor({
    createSocket,
    onHouseBet: (bet) => heard.push(bet),
    onBalance: (update) => heard.push(update),
    onGap: () => heard.push('a gap'),
    clock,
  });
  return { clock, log, heard, sockets, supervisor };
}

test('only a silent feed is subscribed again', async () => {
  const { clock, log, sockets } = supervise();
  for (let second = 0; second < 29; second += 1) {
    await clock.pass(1000);
    sockets[0]!.handlers.availableBalance!(UPDATE);
  }
  // At 20 s the silence of the bets equals the limit, which isn't enough, so the check at 25 s is
  // the first to act.
  assert.deepEqual(log, ['0 connect 1', '0 house bets', '0 balances', '25 house bets']);
});

test('a lost connection is replaced, but not within its first seconds', async () => {
  const { clock, log, sockets } = supervise();
  sockets[0]!.IsConnected = false;
  await clock.pass(14_000);
  // The check at 12 s is the first outside the grace time, and it plans the replacement 500 ms
  // later.
  assert.deepEqual(log.slice(3), [
    '12.5 disconnect 1, 0 attempts left',
    '12.5 connect 2',
    '12.5 house bets',
    '12.5 balances',
  ]);
});

test('a connection that breaks after a while is replaced at once, and again only if that fails', async () => {
  for (const isBack of [true, false]) {
    const { clock, log, sockets } = supervise();
    const lose = () => {
      sockets[0]!.IsConnected = false;
      sockets[0]!.handlers.connectionLost!(null);
    };
    await clock.pass(11_000);
    // After 11 s the connection hasn't stood for 12 s, so this loss only restarts that count.
    lose();
    sockets[0]!.IsConnected = true;
    await clock.pass(12_000);
    lose();
    // Comes from a socket that is no longer the current one, and must not open another.
    lose();
    // The regular check is at 24 s, and plans to replace the connection.
    sockets[1]!.IsConnected = false;
    await clock.pass(1200);
    // The replacement planned for 24.5 s looks at the state again and does nothing if the
    // connection is back.
    sockets[1]!.IsConnected = isBack;
    await clock.pass(500);
    const calls = log.filter((line) => line.includes(' connect'));
    assert.deepEqual(calls, ['0 connect 1', '23 connect 2', ...(isBack ? [] : ['24.5 connect 3'])]);
  }
});

test('a lost connection is replaced in time, even if the clock is set back by hours', async () => {
  const { clock, sockets } = supervise();
  clock.setBack(3 * 3_600_000);
  sockets[0]!.IsConnected = false;
  await clock.pass(14_000);
  assert.equal(sockets.length, 2);
});

test('each event arrives once and unchanged, and none arrives after the supervisor has stopped', async () => {
  const { clock, log, heard, sockets, supervisor } = supervise();
  const { handlers } = sockets[0]!;
  handlers.houseBet!(BET);
  handlers.availableBalance!(UPDATE);
  handlers.availableBalance!({ ...UPDATE, currency: '' });
  assert.deepEqual(heard, [BET, UPDATE]);
  assert.equal(heard[0], BET);

  // Long enough that a loss would open a new connection at once if the supervisor weren't stopped.
  await clock.pass(12_000);
  supervisor.stop();
  handlers.houseBet!(BET);
  handlers.connectionLost!(null);
  await clock.pass(100_000);
  assert.equal(heard.length, 2);
  const begun = ['0 connect 1', '0 house bets', '0 balances'];
  assert.deepEqual(log, [...begun, '12 disconnect 1, 0 attempts left']);
});
