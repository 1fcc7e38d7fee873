import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ManualClock } from '../../common/clock.ts';
import { scriptBridge } from '../casino/test-bridge.ts';
import { followCasinoFeeds } from './relay.ts';

const ada = {
  apiUrl: 'https://stake.test/_api/graphql',
  accessToken: 'ada-token',
  cookieHeader: '',
  userAgent: '',
  userName: 'Ada',
};

function follow() {
  const { push, asked } = scriptBridge({ 'stake-ws-open': () => true, 'get-window-settings': () => ({}) });
  const clock = new ManualClock();
  const heard: unknown[] = [];
  const end = followCasinoFeeds(
    ada,
    { onHouseBet: (bet) => heard.push(bet), onBalance: (update) => heard.push(update), onGap() {} },
    clock,
  );
  return { push, asked, clock, heard, end };
}

test("a window follows only its own player's balances, and opens its own feed if home sends none", async () => {
  const { push, asked, clock, heard, end } = follow();
  const tell = (player: string) => {
    push('originals-wss-event', { type: 'availableBalance', player, payload: `balance of ${player}` });
    push('originals-wss-event', { type: 'houseBet', player, payload: `bet told to ${player}` });
  };
  for (let second = 0; second < 20; second++) {
    tell('ada');
    await clock.pass(1000);
  }
  for (let second = 0; second < 20; second += 4) {
    push('originals-wss-event', { type: 'alive', player: 'ada', payload: null });
    await clock.pass(4000);
  }
  assert.equal(asked.length, 0);
  assert.deepEqual(new Set(heard.splice(0)), new Set(['balance of ada', 'bet told to ada']));

  // Another player signs in at home. The window still gets the public bets, but not the balances.
  for (let second = 0; second < 20; second++) {
    tell('bob');
    await clock.pass(1000);
  }
  assert.deepEqual(new Set(heard), new Set(['bet told to bob']));
  assert.ok(asked.length > 0);
  end();
});

test('a window opens its own feed at once when the home window has closed', async () => {
  const { push, asked, clock, end } = follow();
  push('originals-wss-event', { type: 'alive', player: 'ada', payload: null });
  push('originals-wss-event', { type: 'ended', player: 'bob', payload: null });
  await clock.pass(0);
  assert.equal(asked.length, 0);
  push('originals-wss-event', { type: 'ended', player: 'ada', payload: null });
  await clock.pass(0);
  assert.ok(asked.some(({ channel }) => channel === 'stake-ws-open'));
  end();
});
