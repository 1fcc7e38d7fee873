import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Frame } from '../desk.ts';
import type { Screen } from '../screen.ts';
import { tellWaits } from './waits.ts';

test('a silent casino is reported, with the number of bets that wait for it', () => {
  let look = () => {};
  let told = '';
  const silence = () => new Promise<never>(() => {});
  const frame = {
    every: (_: number, tick: () => void) => {
      look = tick;
    },
    whatHoldsBetsUp: () => null,
    send: silence,
    openBets: silence,
  };
  const screen = {
    runState: () => 'idle',
    showBusy() {},
    remark(text: string) {
      told = text;
    },
  };
  const { send, openBets } = tellWaits(frame as unknown as Frame, screen as unknown as Screen);
  const waitLong = () => {
    for (let i = 0; i < 10; i++) look();
  };

  // A window also asks for the open bets before its first bet.
  void openBets('blackjack');
  waitLong();
  assert.equal(told, 'The casino does not answer.');
  for (const amount of [1, 2]) void send('blackjack', { amount });
  waitLong();
  assert.equal(told, 'The casino does not answer. Bets without an answer: 2');
});
