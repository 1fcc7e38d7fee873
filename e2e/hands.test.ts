import assert from 'node:assert/strict';
import { after, afterEach, before, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { cards, drawInTurn, holdAnswers, selectOption, typeAmount } from '../practice/sample.ts';

let play: Playing;
before(async () => {
  play = await startPlaying({ simulator: { seed: 'hands' } });
  await play.signIn();
});
afterEach(() => play.simulator.behave());
after(() => play.stop());

const isInState = (page: PageHandle, state: string) =>
  page.waitFor((wanted) => document.querySelector(`[data-run="${wanted}"]`), state);
const status = (page: PageHandle) => page.text('.originals-status');
const sent = (path: string) =>
  play.simulator.requests
    .filter((request) => request.path.endsWith(path))
    .map(({ body }) => JSON.parse(body));

test('every blackjack strategy can play splits, doubles and offers of insurance to the end', async () => {
  const { simulator } = play;
  const page = await play.openGame('blackjack', { betIntervalMs: 0 });
  await typeAmount(page, '1');
  await page.type('#betLimitInput', '8');
  const dealt = [
    '8S 6H 8D 10H 3C 10C 9D KS 10D',
    '6S 5H 5D KH KC 10S',
    '9S AH 8D KH',
    '9S AH 8D 7H',
    'AS AH KD 9H',
  ];
  const strategies = ['perfect', 'wager', 'easy', 'bjc', 'optimal', 'wizard', '1326', 'oscarsGrind'];
  const notes: string[] = [];
  for (const strategy of strategies) {
    await selectOption(page, '#blackjackStrategy', strategy);
    notes.push(await page.text('#blackjackStakeNote'), await page.text('#blackjackNextBet'));
    drawInTurn(simulator, '/_api/casino/blackjack/bet', dealt.map(cards));
    const before = simulator.ledger.bets.length;
    const balance = Number(simulator.account.balanceText('usdt'));
    await page.click('.dice-start-button');
    await isInState(page, 'idle');
    const booked = simulator.ledger.bets.slice(before);
    assert.equal(await status(page), 'Bet count used up.', strategy);
    assert.equal(booked.length, 8, strategy);
    const profit = booked.reduce((sum, bet) => sum + Number(bet.payout) - Number(bet.amount), 0);
    assert.ok(Math.abs(Number(simulator.account.balanceText('usdt')) - balance - profit) < 1e-9, strategy);
  }
  assert.deepEqual(notes.filter(Boolean), [
    'Bets up to 32 × the amount.',
    'Up to 32\u00a0USDT.',
    'Bets up to 6 × the amount.',
    'Up to 6\u00a0USDT.',
    'Bets more after each win, without a limit.',
    'No upper limit.',
  ]);
  const actions = sent('blackjack/next').map(({ action }) => action);
  for (const action of ['hit', 'stand', 'double', 'split', 'noInsurance'])
    assert.ok(actions.includes(action), action);
  assert.ok(!actions.includes('insurance'));
  assert.deepEqual(page.problems, []);
});

test('if a run goes on with a raised stake, the window says so until the player enters another amount', async () => {
  const { simulator } = play;
  const page = await play.openGame('blackjack', { betIntervalMs: 10 });
  await page.waitFor(() => document.querySelector('#blackjackStrategy'));
  await selectOption(page, '#blackjackStrategy', 'wager');
  const type = async (amount: string) => {
    await page.type('#blackjackAmount', amount);
    await page.press('Tab');
  };
  const notes = (text: string) =>
    page.waitFor(
      (start) => document.querySelector('#blackjackStakeNote')?.textContent?.startsWith(start),
      text,
    );
  await type('1');
  await page.type('#betLimitInput', '6');
  drawInTurn(simulator, '/_api/casino/blackjack/bet', Array(6).fill(cards('KS KH 7S 10H')));
  await page.click('.dice-start-button');
  await notes('The losses of the last run still count');
  assert.match(await page.text('.next-bet'), /Next bet: 2 USDT\.$/);
  await type('3');
  await notes('Bets up to 32 ×');
  await type('');
  await page.click('.dice-start-button');
  await type('1');
  await notes('The losses of the last run still count');
  assert.match(await page.text('.next-bet'), /Next bet: 2 USDT\.$/);
  page.window.close();
});

test('Stop finishes the open hand, but a balance that is too small for a double leaves it open', async () => {
  const { simulator } = play;
  const page = await play.openGame('blackjack', { betIntervalMs: 0 });
  await typeAmount(page, '1');
  simulator.misbehave({ on: '/_api/casino/blackjack/bet', drawn: cards('5S 6H 2D 10H 2C 2S 2H 3H 10D') });
  const answers = holdAnswers(simulator, '/_api/casino/blackjack/next');
  const before = simulator.ledger.bets.length;
  await page.click('.dice-start-button');
  await answers.gather();
  await page.click('.dice-start-button');
  assert.equal(await page.text('.dice-start-button'), 'Finishing...');
  answers.release();
  await isInState(page, 'idle');
  assert.equal(simulator.ledger.bets.length, before + 1);
  await page.waitFor(() => document.querySelectorAll('.originals-results-row').length === 1);

  const balance = simulator.account.balanceText('usdt');
  simulator.account.setBalance('usdt', 1.5);
  simulator.misbehave({ on: '/_api/casino/blackjack/bet', drawn: cards('6S 6H 5D 10H 10C 10D') });
  await page.click('.dice-start-button');
  await isInState(page, 'paused');
  const rest = () => getComputedStyle(document.querySelector('.held-controls')!, '::after').content;
  assert.equal(await page.run(rest), '"Applies to the open bet."');
  assert.equal(
    await status(page),
    'The casino refused the double, and the hand is still open: You do not have enough balance to do that.',
  );
  simulator.account.setBalance('usdt', balance);
  await page.type('#betLimitInput', '1');
  await page.click('.dice-start-button');
  await isInState(page, 'idle');
  assert.equal(Number(simulator.ledger.bets.at(-1)?.amount), 2);

  simulator.account.setBalance('usdt', 1.5);
  simulator.misbehave({ on: '/_api/casino/blackjack/bet', drawn: cards('6S 6H 5D 10H 10C 10D') });
  await page.click('.dice-start-button');
  await isInState(page, 'paused');
  await page.click('.dice-start-button');
  await isInState(page, 'idle');
  assert.equal(Number(simulator.ledger.bets.at(-1)?.amount), 1, 'the hand ends without a double');
  simulator.account.setBalance('usdt', balance);
});

test('a late click on "Finishing..." does not resume the hand that the casino has just refused to end', async () => {
  const { simulator } = play;
  const page = await play.openGame('blackjack', { betIntervalMs: 0 });
  await typeAmount(page, '1');
  simulator.misbehave({ on: '/_api/casino/blackjack/bet', drawn: cards('5S 6H 2D 10H 2C 2S 2H 3H 10D') });
  let refuse = () => {};
  const wait = () =>
    new Promise<void>((resolve) => {
      refuse = resolve;
      void page.click('.dice-start-button');
    });
  simulator.misbehave({ on: '/_api/casino/blackjack/next', answer: 403, wait });
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelector('[data-run="finishing"]'));
  refuse();
  const resume = await page.waitFor(() => {
    const button = document.querySelector('[data-run="paused"] .dice-start-button');
    return button && { rests: button.ariaDisabled };
  });
  assert.deepEqual(resume, { rests: 'true' });
  page.window.close();
});

test("after a lost answer, the window offers the casino's site until the hand is settled", async () => {
  const { simulator } = play;
  const page = await play.openGame('hilo');
  const isSiteOffered = () =>
    page.run(() => !document.querySelector<HTMLButtonElement>('.originals-results-title .button')!.hidden);
  await typeAmount(page, '1');
  simulator.misbehave({ on: '/_api/casino/hilo/bet', answer: 'cut', booked: true });
  await page.click('.dice-start-button');
  await isInState(page, 'locked');
  assert.ok(await isSiteOffered());
  // After Stop, the button rests for a moment. Here nothing was stopped.
  const rested = page.run(async () => {
    const start = document.querySelector('.dice-start-button')!;
    while (!document.querySelector('[data-run="idle"]')) await new Promise(requestAnimationFrame);
    return start.ariaDisabled;
  });
  for (const { entry } of simulator.account.openBets) simulator.account.keepOpen(entry.id, null);
  assert.equal(await rested, null);
  assert.ok(!(await isSiteOffered()));
});

test('video poker plays for the chosen ranks, even if the hand is picked from the Code tab', async () => {
  const { simulator } = play;
  const page = await play.openGame('videopoker', { betIntervalMs: 0 });
  await typeAmount(page, '1');
  await selectOption(page, '#vpStrategy', 'twoPair');
  await selectOption(page, '#vpPairRank', 'K');
  await selectOption(page, '#vpSecondPairRank', 'Q');
  await page.click('.originals-tab:nth-child(3)');
  await page.click('.vp-line[data-category="twoPair"]');
  await page.click('.originals-tab');
  await page.type('#betLimitInput', '1');
  simulator.misbehave({ on: 'videopoker', drawn: cards('KS KH 5D 5C 2H 3S 7D 10C JS 4H') });
  await page.click('.dice-start-button');
  await isInState(page, 'idle');
  assert.deepEqual(sent('video-poker/next').at(-1).held, cards('KS KH'));
});
