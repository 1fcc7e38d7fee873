import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { type Playing, startPlaying } from './application.ts';
import type { PageHandle } from './page-handle.ts';

const BETS = 20;
const RESETS = 3;

let play: Playing;
before(async () => {
  play = await startPlaying();
});
after(() => play.stop());

async function startBetting(page: PageHandle): Promise<void> {
  await page.type('.dice-basic-controls input.number', '0.5');
  await page.type('#betLimitInput', String(BETS));
  await page.click('.dice-start-button');
}

/** The reset of a window beside the one that bets; gives the seed state, or the failure's code. */
function resetSeed(page: PageHandle) {
  return page.run(() =>
    VornSeedState!.reset().then(
      ({ pending, active }) => ({ pending, active }),
      ({ code }) => code as string,
    ),
  );
}

test('a new seed comes between two bets of a running game, never during one', async () => {
  const { simulator } = play;
  let open = 0;
  const openAtReset: number[] = [];
  simulator.misbehave({
    on: 'dice',
    times: Infinity,
    async wait() {
      open += 1;
      await pause(80);
      open -= 1;
    },
  });
  simulator.misbehave({
    on: 'RotateSeedPair',
    times: Infinity,
    async wait() {
      openAtReset.push(open);
      await pause(80);
      openAtReset.push(open);
    },
  });

  const dice = await play.openGame('dice');
  const beside = await play.openGame('limbo');
  await startBetting(dice);
  await dice.waitFor(() => VornSeedState!.get().pending > 0);
  const seeds = new Set([simulator.account.seeds.clientSeed]);
  for (let reset = 0; reset < RESETS; reset++) {
    assert.deepEqual(await resetSeed(beside), { pending: 0, active: 0 });
    seeds.add(simulator.account.seeds.clientSeed);
  }
  assert.equal(seeds.size, RESETS + 1);
  assert.deepEqual(openAtReset, Array(2 * RESETS).fill(0));

  await dice.waitFor(() => document.querySelector('[data-run]')?.getAttribute('data-run') === 'idle');
  assert.ok(simulator.ledger.totals({ currency: 'usdt' }).bets >= BETS);
  await dice.waitFor(() => VornSeedState!.get().pending === 0);
});

test('the bet of a window that was reloaded or has crashed ends all the same, and a reset waits for it alone', async () => {
  const { simulator } = play;
  simulator.behave();
  const beside = await play.openGame('limbo');
  for (const leave of [
    (page: PageHandle) => page.run(() => location.reload()),
    (page: PageHandle) => page.window.navigate('chrome://crash'),
  ]) {
    simulator.misbehave({ on: 'dice', times: Infinity, delayMs: 500 });
    const dice = await play.openGame('dice');
    await startBetting(dice);
    await beside.waitFor(() => VornSeedState!.get().pending > 0);
    const seed = simulator.account.seeds.clientSeed;
    // The page may be gone before it can answer.
    await leave(dice).catch(() => {});
    const start = Date.now();
    assert.deepEqual(await resetSeed(beside), { pending: 0, active: 0 });
    assert.ok(Date.now() - start < 5000);
    assert.notEqual(simulator.account.seeds.clientSeed, seed);
  }
});
