import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Obstacle } from '../../../casino/traffic.ts';
import type { Frame } from '../desk.ts';
import type { Screen } from '../screen.ts';
import { tellWaits } from './waits.ts';

function setUp() {
  const world = { told: '', obstacle: null as Obstacle | null, answer: new Promise<never>(() => {}) };
  let look = () => {};
  const frame = {
    every: (_: number, tick: () => void) => {
      look = tick;
    },
    whatHoldsBetsUp: () => world.obstacle,
    send: () => world.answer,
    openBets: () => world.answer,
  };
  const screen = {
    runState: () => 'running',
    showBusy() {},
    remark(text: string) {
      world.told = text;
    },
  };
  const { send, openBets } = tellWaits(frame as unknown as Frame, screen as unknown as Screen);
  return { world, send, openBets, look: () => look() };
}

test('a silent casino is reported, with the number of bets that wait for it', () => {
  const { world, send, openBets, look } = setUp();
  const waitLong = () => {
    for (let i = 0; i < 10; i++) look();
  };

  // A window also asks for the open bets before its first bet.
  void openBets('blackjack');
  waitLong();
  assert.equal(world.told, 'The casino does not answer.');
  for (const amount of [1, 2]) void send('blackjack', { amount });
  waitLong();
  assert.equal(world.told, 'The casino does not answer. Bets without an answer: 2');
});

test('on a busy computer, the casino is not blamed for a late answer', async () => {
  const { world, send, look } = setUp();
  void send('dice', { amount: 1 });
  world.answer = Promise.resolve() as Promise<never>;
  for (let i = 0; i < 10; i++) {
    await send('dice', { amount: 1 });
    look();
  }
  assert.equal(world.told, 'The casino does not answer. Bets without an answer: 1');
  world.obstacle = 'computer';
  look();
  assert.equal(world.told, 'The computer is busy. Bets are delayed.');
});
