import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import type { Playing } from '../practice/application.ts';
import type { Misbehaviour } from '../simulator/misbehaviour.ts';
import { playScript, startScripting, writeScript } from './scripted.ts';

let play: Playing;
before(async () => {
  play = await startScripting();
});
after(() => play.stop());

test('slide: ten rounds of five bets each are placed as the script has planned them', async (t) => {
  const { simulator } = play;
  const page = await play.openGame('slide', { betIntervalMs: 20 });
  // Some bets are equal, and some amounts have a rounding error, like 0.1 + 0.2.
  const source = `gameName = 'slide';
    const next = (round) => {
      bets = [0.1, 0.1, 0.3, 0.1 + 0.2, 0.01 * (round + 1)].map((amount, i) => ({ amount, multiplier: 1.5 + (i >> 1) }));
    };
    next(0);
    bot.onBet(({ result, win }) => {
      if (result !== (win ? 'autocashout' : 'busted')) throw new Error(JSON.stringify(result));
      return betNumber === 50 ? bot.stop() : next(Math.floor(betNumber / 5));
    });`;
  const books = await playScript(play, page, { source, bets: 50, game: 'slide', t });
  assert.equal(books.casino.bets, 50);
  const booked = simulator.ledger.bets.filter(({ game }) => game === 'slide');
  const told = booked.map(({ amount, state }) => `${amount}@${state.cashoutAt}`);
  for (let round = 0; round < 10; round++) {
    const planned = ['0.1@1.5', '0.1@1.5', '0.3@2.5', '0.3@2.5', `${0.01 * (round + 1)}@3.5`];
    assert.deepEqual(told.slice(round * 5, round * 5 + 5).sort(), planned.sort());
  }
  page.window.close();
});

test("slide: after a script, the player's own bets are restored, converted into the current currency", async () => {
  const { home } = play;
  const choose = (currency: string) =>
    home.run((code) => document.querySelector<HTMLElement>(`[data-currency="${code}"]`)!.click(), currency);
  await choose('doge');
  const page = await play.openGame('slide', { betIntervalMs: 20 });
  await page.type('#slideBet1Amount', '100');
  await page.click('#slideAddBet');
  // This target is too low for a bet.
  await page.type('#slideBet2Target', '1');
  const bets = () =>
    page.run(() =>
      [...document.querySelectorAll<HTMLInputElement>('#slideSlots input')].map(({ value }) => value),
    );
  for (const [during, then, amount] of [
    ['usdt', 'usdt', '12.5'],
    ['usdt', 'doge', '100'],
  ] as const) {
    await writeScript(
      page,
      "gameName = 'slide'; bets = [{ amount: 1, multiplier: 3 }]; bot.onBet(() => {});",
    );
    await page.click('.vorn-code-primary');
    await page.waitFor(() => document.querySelector('.round-standing[data-tone="in"]'));
    await choose(during);
    if (during === then) await page.waitFor(() => /currency has changed/.test(document.body.textContent!));
    else await page.click('.vorn-code-primary');
    await page.waitFor(() => document.querySelector('.vorn-code-primary')?.textContent === 'Start');
    await choose(then);
    await page.click('.originals-tab');
    assert.deepEqual(await bets(), [amount, '2', amount, '1']);
  }
  await choose('usdt');
  page.window.close();
});

const LATE = { errorType: 'bettingSuspended', message: 'Betting is suspended.', status: 400 };
const SLOW_DOWN = { errorType: 'busy', message: 'Please slow down!' };
interface RoundFault extends Misbehaviour {
  /** The answer comes when the window has told the result. */
  readonly isAfterResult?: true;
  /** The round goes on until the window has found its bets there. Some rounds later, it looks no more. */
  readonly isFound?: true;
}
const ROUND_FAULTS: readonly [what: string, fault: RoundFault, status: string, button: string][] = [
  ['a bet that comes too late is placed in the next round', { answer: LATE }, 'Stopped.', 'Start'],
  ['asked to slow down, the script bets in the next round', { answer: 429 }, 'Stopped.', 'Start'],
  ['asked to slow down by a message', { answer: SLOW_DOWN }, 'Stopped.', 'Start'],
  ['a batch that is accepted only in part', { accepted: 1 }, 'Slide returned a partial batch.', 'Stop'],
  ['an answer without a bet', { answer: 'empty' }, 'Slide returned no recognized placements.', 'Stop'],
  [
    'an answer that is lost after the result',
    { isAfterResult: true, answer: 500, booked: true },
    'Stopped.',
    'Start',
  ],
  ['a lost answer', { isFound: true, answer: 'cut', booked: true }, 'has been found and settled', 'Start'],
];

test('slide: after each kind of fault, the window says what has become of the bets', async () => {
  const { simulator } = play;
  const { slide } = simulator.rounds;
  const { pace } = slide;
  const page = await play.openGame('slide', { betIntervalMs: 20 });
  const source = `gameName = 'slide'; bets = [{ amount: 0.1, multiplier: 2 }, { amount: 0.2, multiplier: 3 }];
    bot.onBet(() => { if (betNumber === 6) bot.stop(); });`;
  await writeScript(page, source);
  for (const [what, { isAfterResult, isFound, ...fault }, status, caption] of ROUND_FAULTS) {
    const rows = await page.run(() => document.querySelectorAll('.originals-results-row').length);
    const moreRows = (before: number) => document.querySelectorAll('.originals-results-row').length > before;
    const wait = async () => {
      if (isFound) slide.pace = 1;
      if (isAfterResult) await page.waitFor(moreRows, rows);
    };
    simulator.misbehave({ on: 'slide', ...fault, wait });
    await page.click('.vorn-code-primary');
    if (isFound) await page.waitFor(() => document.querySelector('.round-standing[data-tone="in"]'));
    slide.pace = pace;
    await page.waitFor(
      (text) => document.querySelector('.vorn-code-status')?.textContent?.includes(text),
      status,
    );
    assert.equal(await page.text('.vorn-code-primary'), caption, what);
    if (caption === 'Stop') await page.click('.vorn-code-primary');
    await page.waitFor(() => document.querySelector('[data-run="idle"]'));
  }
  page.window.close();
});
