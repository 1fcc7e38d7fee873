import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ManualClock } from '../../../common/clock.ts';
import { HttpError } from '../../../common/fate.ts';
import type { Fields } from '../../../common/json.ts';
import { createChains, isSamuraiBetOpen, type SamuraiChain } from './chains.ts';

const bet = (nextSpinType: unknown, active = true): Fields => ({ active, state: { nextSpinType } });

test('a bet is open while it has free spins left, even if the casino calls it inactive', () => {
  const cases: readonly [bet: Fields, isOpen: boolean][] = [
    [bet('bonus', false), true],
    [bet('SPECIAL', false), true],
    [bet('complete', true), false],
    [bet('Complete', false), false],
    [bet(undefined, true), true],
    [bet('regular', false), false],
    [{}, false],
  ];
  for (const [one, isOpen] of cases) assert.equal(isSamuraiBetOpen(one), isOpen, JSON.stringify(one));
});

function sit() {
  const clock = new ManualClock();
  const asked: { identifier: string; answer: (bet: Fields) => void; fail: (error: Error) => void }[] = [];
  let open: readonly SamuraiChain[] = [];
  const play = createChains({
    clock,
    next: (identifier) =>
      new Promise((answer, fail) => {
        asked.push({ identifier, answer, fail });
      }),
    changed: (now) => {
      open = now;
    },
  });
  return { clock, asked, play, waiting: () => open.filter(({ isWaiting }) => isWaiting).length };
}

test('free spins without an answer do not hold back other bets, and a late answer still counts', async () => {
  const { clock, asked, play, waiting } = sit();
  const chains = Array.from({ length: 13 }, (_, i) => play(bet('bonus'), String(i)));
  await clock.pass(6999);
  assert.deepEqual([asked.length, waiting()], [12, 1]);
  await clock.pass(1);
  assert.deepEqual([asked.length, waiting()], [13, 0]);
  const last = bet('complete', false);
  for (const { answer } of asked) answer(last);
  assert.ok((await Promise.all(chains)).every((end) => end === last));
});

test('a refused spin is requested five times, or without a limit if the casino asks to slow down', async (t) => {
  t.mock.method(console, 'error', () => {});
  for (const [status, isGivenUp] of [
    [403, true],
    [429, false],
  ] as const) {
    const { clock, asked, play } = sit();
    const first = bet('bonus');
    const end = play(first, '0');
    for (let tries = 1; tries <= 5; tries++) {
      await clock.pass(1000);
      assert.equal(asked.length, tries);
      asked.at(-1)!.fail(new HttpError(status, 'No.'));
    }
    await clock.pass(10_000);
    assert.equal(asked.length, isGivenUp ? 5 : 6);
    if (isGivenUp) assert.equal(await end, first);
  }
});

test('an uncertain spin is not requested again, and the next bet gets its free spins', async (t) => {
  t.mock.method(console, 'error', () => {});
  const { clock, asked, play } = sit();
  const [first] = Array.from({ length: 13 }, (_, i) => play(bet('bonus'), String(i)));
  await clock.pass(0);
  const second = bet('bonus');
  asked[0]!.answer(second);
  await clock.pass(0);
  assert.deepEqual([asked.length, asked[12]?.identifier], [13, '0']);
  asked[12]!.fail(new Error('lost'));
  assert.equal(await first, second);
  await clock.pass(0);
  assert.deepEqual([asked.length, asked[13]?.identifier], [14, '12']);
});
