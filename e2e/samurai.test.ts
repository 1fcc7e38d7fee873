import assert from 'node:assert/strict';
import { after, afterEach, before, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { holdAnswers, typeAmount } from '../practice/sample.ts';

const BET = '/_api/casino/slots-samurai/bet';
const NEXT = '/_api/casino/slots-samurai/next';

let play: Playing;
before(async () => {
  play = await startPlaying();
  await play.signIn();
});
afterEach(() => play.simulator.behave());
after(() => play.stop());

/** Opens the game. Each of its bets will get this many free spins, and each spin pays half the stake. */
async function openWith(spins: number, bets: number): Promise<PageHandle> {
  const { simulator } = play;
  const spin = { regular: 0, free: 0.5, opens: { type: 'special', spins } };
  simulator.misbehave({ on: BET, drawn: Array(spins + 1).fill(spin), times: bets });
  const page = await play.openGame('samurai', { betIntervalMs: 10 });
  await typeAmount(page, '1');
  await page.type('#betLimitInput', String(bets));
  return page;
}

const count = (path: string, from: number) =>
  play.simulator.requests.slice(from).filter((request) => request.path === path).length;
const isIdle = () => document.querySelector('[data-run="idle"]');
const rows = (page: PageHandle, wanted: number) =>
  page.waitFor((n) => document.querySelectorAll('.originals-results-row').length === n, wanted);

test('twelve bets play their free spins at the same time, and the thirteenth waits for its turn', async () => {
  const { simulator } = play;
  const page = await openWith(1, 13);
  const from = simulator.requests.length;
  const answers = holdAnswers(simulator, NEXT, 13);
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelectorAll('.slot-spin').length === 13);
  await answers.gather(12);
  assert.deepEqual([count(BET, from), count(NEXT, from)], [13, 12]);
  assert.equal(await page.run(() => document.querySelectorAll('.slot-spin.lit').length), 12);
  answers.release(1);
  await rows(page, 1);
  await answers.gather(12);
  assert.equal(count(NEXT, from), 13);
  answers.release();
  await page.waitFor(isIdle);
  await rows(page, 13);
  assert.equal(count(BET, from), 13);
  assert.deepEqual(page.problems, []);
});

test('a bet plays at most forty free spins, and its row says if it is still open', async () => {
  const { simulator } = play;
  const page = await openWith(41, 1);
  const from = simulator.requests.length;
  await page.click('.dice-start-button');
  await page.waitFor(isIdle);
  await rows(page, 1);
  assert.deepEqual([count(BET, from), count(NEXT, from)], [1, 40]);
  // The casino still owes a spin, and the row says so.
  assert.match(await page.text('.originals-results-row'), /040020\.00x, open/);
  assert.match(await page.text('.originals-status'), /^Bet count used up\. Not all free spins/);

  // If a window is closed during free spins, they are also left at the casino.
  page.window.close();
  const next = await play.openGame('samurai');
  await next.waitFor(() => document.querySelector('.originals-status')!.textContent);
  assert.match(await next.text('.originals-status'), /^You still have free spins in this game/);
  assert.match(
    await next.run(() => VornSeedState!.reset().then(String, String)),
    /Finish the active hand on Stake .+ Open: Samurai\.$/,
  );
  for (const { entry } of simulator.account.openBets) simulator.account.keepOpen(entry.id, null);
});

test('after Stop, the open bets still play all their free spins', async () => {
  const { simulator } = play;
  const booked = simulator.ledger.bets.length;
  const page = await openWith(3, 5);
  const from = simulator.requests.length;
  const answers = holdAnswers(simulator, NEXT, 5);
  await page.click('.dice-start-button');
  await answers.gather(5);
  await page.click('.dice-start-button');
  answers.release();
  await page.waitFor(isIdle);
  assert.deepEqual([count(BET, from), count(NEXT, from)], [5, 15]);
  const bets = simulator.ledger.bets.slice(booked);
  assert.deepEqual(
    bets.map(({ payout }) => Number(payout)),
    Array(5).fill(1.5),
  );
  await rows(page, 5);
});

test('free spins that the casino refuses for a moment are requested again', async () => {
  const { simulator } = play;
  const booked = simulator.ledger.bets.length;
  const page = await openWith(2, 3);
  simulator.misbehave({ on: NEXT, answer: 429, times: 4 });
  await page.click('.dice-start-button');
  await page.waitFor(isIdle);
  await rows(page, 3);
  const bets = simulator.ledger.bets.slice(booked);
  assert.deepEqual(
    bets.map(({ payout }) => Number(payout)),
    [1, 1, 1],
  );
});
