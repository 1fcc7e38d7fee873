import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { type Playing, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { untilNoneLeft } from '../practice/until.ts';

const WINDOWS = 10;
const BETS = 20;
const RESETS = 3;

let play: Playing;
before(async () => {
  // Each window needs its own process here, so that a crash doesn't affect the others.
  play = await startPlaying({ settings: { browserFlags: [] } });
});
after(() => play.stop());

async function startBetting(page: PageHandle): Promise<void> {
  await page.type('.dice-basic-controls input.number', '0.5');
  await page.type('#betLimitInput', String(BETS));
  await page.click('.dice-start-button');
}

/** Asks for a new seed in this window. Returns the seed state, or why there is none. */
function resetSeed(page: PageHandle) {
  return page.run(() =>
    VornSeedState!.reset().then(
      ({ pending, active }) => ({ pending, active }),
      ({ message }: Error) => message,
    ),
  );
}

test('the seed only changes between the bets of ten running windows, and no bet is lost', async () => {
  const { simulator } = play;
  let open = 0;
  const openAtReset: number[] = [];
  simulator.misbehave({
    on: 'dice',
    times: Infinity,
    async wait() {
      open += 1;
      await pause(30);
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

  const pages = await Promise.all(Array.from({ length: WINDOWS }, () => play.openGame('dice')));
  for (const page of pages) await startBetting(page);
  const reach = (bets: number) =>
    untilNoneLeft(
      () => bets - simulator.ledger.bets.length,
      async () => {
        const said = await Promise.all(pages.map((page) => page.text('.originals-status')));
        return `Only ${simulator.ledger.bets.length} of ${bets} bets are placed. ${said.join(' | ')}`;
      },
    );
  const seeds = new Set([simulator.account.seeds.clientSeed]);
  for (let reset = 0; reset < RESETS; reset++) {
    const booked = simulator.ledger.bets.length;
    // A window that is betting asks for the new seed, as a script may do.
    assert.deepEqual(await resetSeed(pages[reset]!), { pending: 0, active: 0 });
    seeds.add(simulator.account.seeds.clientSeed);
    await reach(Math.min(booked + WINDOWS, BETS * WINDOWS));
  }
  assert.equal(seeds.size, RESETS + 1);
  assert.deepEqual(openAtReset, Array(2 * RESETS).fill(0));

  await reach(BETS * WINDOWS);
  for (const page of pages) {
    await page.waitFor(
      (bets) =>
        document.querySelector('[data-run="idle"]') &&
        document.querySelectorAll('.originals-results-row').length === bets,
      BETS,
    );
  }
  assert.equal(simulator.ledger.bets.length, WINDOWS * BETS);
});

test('a new seed waits for the open bet of a reloaded or crashed window, but not longer', async () => {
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
    // A reset waits up to two minutes for a bet that never ends. This one must not need that long.
    assert.ok(Date.now() - start < 60_000);
    assert.notEqual(simulator.account.seeds.clientSeed, seed);
  }
});
