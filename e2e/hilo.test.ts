import assert from 'node:assert/strict';
import { after, afterEach, before, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { holdAnswers, selectOption } from '../practice/sample.ts';

let play: Playing;
let page: PageHandle;
before(async () => {
  play = await startPlaying();
  await play.signIn();
  page = await play.openGame('hilo');
  await page.type('#hiloAmount', '1');
  await page.type('#hiloPattern', '1,1,1');
});
afterEach(() => play.simulator.behave());
after(() => play.stop());

const nine = { rank: '9', suit: 'H' };
const settled = () => play.simulator.ledger.bets.filter(({ game }) => game === 'hilo').length;
const isIn = (state: string) => page.waitFor((run) => document.querySelector(`[data-run="${run}"]`), state);
const moreRows = (count: number) =>
  page.waitFor((than) => document.querySelectorAll('.originals-results-row').length > than, count);

test('Stop finishes the open hand, and a refused cash-out is sent again', async () => {
  const before = settled();
  play.simulator.misbehave({ on: 'hilo', drawn: [nine, nine, nine] });
  play.simulator.misbehave({
    on: '/_api/casino/hilo/cashout',
    answer: { errorType: 'rateLimit', message: 'Too fast.' },
  });
  const answers = holdAnswers(play.simulator, '/_api/casino/hilo/next');
  await page.click('.dice-start-button');
  await answers.gather();
  await page.click('.dice-start-button');
  await isIn('finishing');
  answers.release();
  await isIn('idle');
  assert.equal(settled(), before + 1);
  assert.match(String(play.simulator.ledger.bets.at(-1)?.identifier), /^[0-9a-z]{1,13}$/);
  assert.match(await page.text('.originals-results-row'), /6♠ > 9♥ > 9♥ > 9♥/);
  assert.equal(await page.text('.hilo-verdict'), 'Cashed out');
});

test('after a lost answer, no other hand opens until the casino has settled the first one', async () => {
  const before = settled();
  play.simulator.misbehave({ on: 'hilo', drawn: [nine, nine, nine] });
  play.simulator.misbehave({ on: '/_api/casino/hilo/next', answer: 'cut', booked: true });
  await page.click('.dice-start-button');
  await isIn('locked');
  assert.match(
    await page.text('.originals-status'),
    /^Hilo state could not be confirmed\. Check the active hand\. .* Nobody knows whether the guess was/,
  );
  assert.equal(
    await page.run(() => document.querySelector<HTMLButtonElement>('.dice-start-button')!.disabled),
    true,
  );

  // The player ends the hand on the casino's own site.
  const [open] = play.simulator.account.openBets;
  assert.ok(open);
  play.simulator.account.keepOpen(open.entry.id, null);
  await isIn('idle');
  assert.equal(settled(), before);
  await page.click('.dice-start-button');
  await isIn('running');
  await moreRows(before);
});

test('reaching the cash-out target does not end a run if its stop rule is off', async () => {
  await page.click('.dice-start-button');
  await isIn('idle');
  const before = settled();
  await page.click('#hiloUsePatternCards');
  await page.type('#hiloPatternCards', 'A,K,K');
  await page.type('#hiloCashout', '1.05');
  await page.click('#hiloStopOnTarget');
  await page.type('#betLimitInput', '2');
  // Each hand takes a deal, a guess and a cash-out.
  play.simulator.misbehave({ on: 'hilo', times: 6, drawn: [nine] });
  await page.click('.dice-start-button');
  await isIn('idle');
  assert.equal(settled(), before + 2);
});

test('the suit of the start card is only asked for if no colour is chosen', async () => {
  const isAsked = () => page.run(() => document.querySelector('#hiloSuit')!.checkVisibility());
  await page.click('#hiloUseOpenedGoal');
  assert.ok(await isAsked());
  await selectOption(page, '#hiloOpenedColor', 'red');
  assert.ok(!(await isAsked()));
  await selectOption(page, '#hiloOpenedColor', '');
});

test('a stopped run that still waits for a public number does not delay the next run', async () => {
  await page.type('#hiloOpenedTarget', '2');
  await page.type('#betLimitInput', '0');
  await page.click('#rhEnabled');
  await page.click('#rhLast3Check');
  await page.type('#rhLast3Input', '7');
  const before = await page.run(() => document.querySelectorAll('.originals-results-row').length);
  play.simulator.misbehave({ on: 'hilo', times: 3, drawn: [nine], houseBet: 'never' });
  await page.click('.dice-start-button');
  await moreRows(before);
  await page.click('.dice-start-button');
  await isIn('idle');
  await page.click('#rhEnabled');
  await page.click('.dice-start-button');
  await moreRows(before + 1);
});
