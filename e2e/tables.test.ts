import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { cards, drawInTurn, selectOption, typeAmount } from '../practice/sample.ts';
import { SAMPLES } from '../practice/samples.ts';
import { until } from '../practice/until.ts';

let play: Playing;
before(async () => {
  play = await startPlaying();
  await play.signIn();
});
after(() => play.stop());

const isIdle = (page: PageHandle) => page.waitFor(() => document.querySelector('[data-run="idle"]'));

/** Returns the angle between the ball and the pocket of a number, in degrees. */
function missOf(number: number): number {
  const place = (selector: string) => {
    const { left, top, width, height } = document.querySelector(selector)!.getBoundingClientRect();
    return { x: left + width / 2, y: top + height / 2 };
  };
  const middle = place('#rouletteWheel');
  const [ball, pocket] = ['.roulette-ball', `[data-number="${number}"] > text`].map((selector) => {
    const { x, y } = place(selector);
    return (Math.atan2(y - middle.y, x - middle.x) * 180) / Math.PI;
  });
  return Math.abs(((ball! - pocket! + 540) % 360) - 180);
}

test('the roulette ball always stops in the pocket that the casino has drawn', async () => {
  const page = await play.openGame('roulette');
  await SAMPLES.get('roulette')!.begin!(page, '1');
  await page.type('#betLimitInput', '1');
  for (const drawn of [17, 17, 0, 32]) {
    play.simulator.misbehave({ on: 'roulette', drawn });
    await page.click('.dice-start-button');
    await page.waitFor(
      (text) => document.querySelector('.roulette-number')?.textContent === text,
      String(drawn),
    );
    await isIdle(page);
    await page.waitFor(() => document.getAnimations().every(({ playState }) => playState !== 'running'));
    const miss = await page.run(missOf, drawn);
    assert.ok(miss < 3, `The ball lies ${miss} degrees beside ${drawn}.`);
  }
  page.window.close();
});

test('the two values of a chip do not overlap in the narrowest column', async () => {
  const page = await play.openGame('roulette', { selectedCurrency: 'btc' });
  await page.click('#rouletteChipStrip > :first-child');
  await page.run(() => {
    document.querySelector<HTMLElement>('.originals-layout')!.style.gridTemplateColumns = '1fr 260px';
  });
  const [usd, coin] = await page.run(() =>
    ['#rouletteChipUsd', '#rouletteChipCoin'].map((selector) => {
      const { top, right, bottom, left } = document.querySelector(selector)!.getBoundingClientRect();
      return { top, right, bottom, left };
    }),
  );
  assert.ok(usd!.right < coin!.left || usd!.bottom <= coin!.top, JSON.stringify([usd, coin]));
  page.window.close();
});

test('a chip on the table shows its exact amount', async () => {
  const page = await play.openGame('roulette');
  await SAMPLES.get('roulette')!.begin!(page, '1');
  for (const amount of ['$0.5', '$0.25', '$0.125', '$0.0625', '$0.03125']) {
    await page.click('.scale-button');
    assert.equal(await page.text('.has-chip > .casino-chip'), amount);
  }
  page.window.close();
});

test('a new run waits for the open bets of the last one, and its stop rule ignores them', async () => {
  const { simulator } = play;
  const page = await play.openGame('roulette', { betIntervalMs: 50 });
  await SAMPLES.get('roulette')!.begin!(page, '1');
  const placed = () => simulator.ledger.bets.length;
  const before = placed();
  let release = () => {};
  const held = new Promise<void>((resolve) => {
    release = resolve;
  });
  simulator.misbehave({ on: 'roulette', times: 2, wait: () => held, drawn: 1 });
  await page.type('#betLimitInput', '2');
  await page.click('.dice-start-button');
  await until(() => placed() === before + 2, 'Nothing is bet.');
  await page.click('.dice-start-button');
  await page.type('#betLimitInput', '1');
  await page.click('#rouletteStopWin');
  await page.click('.dice-start-button');
  await new Promise((resolve) => setTimeout(resolve, 400));
  assert.equal(placed(), before + 2);

  simulator.misbehave({ on: 'roulette', drawn: 2 });
  release();
  await isIdle(page);
  await page.waitFor(() => document.querySelectorAll('.originals-results-row').length === 3);
  assert.equal(placed(), before + 3);
  assert.equal(await page.run(() => document.querySelectorAll('.stop-hit').length), 0);
  assert.equal(await page.text('.roulette-number'), '2');
});

test('a tie in baccarat does not change the stake, and the table shows the cards that were dealt', async () => {
  const { simulator } = play;
  const [loss, tie, win] = ['2S 7H KD KC 3H', '9S 8H KD AC', '9D 6H KD AC'].map(cards);
  const course = [loss, tie, tie, loss, win, tie, loss];
  const page = await play.openGame('baccarat');
  await SAMPLES.get('baccarat')!.begin!(page, '1');
  await page.click('.originals-tab:nth-child(2)');
  await selectOption(page, '#lossAction', 'increase');
  await page.type('#lossIncrease', '100');
  await page.type('#betLimitInput', String(course.length));
  drawInTurn(simulator, 'baccarat', course);
  const before = simulator.ledger.bets.length;
  await page.click('.dice-start-button');
  await isIdle(page);
  const booked = simulator.ledger.bets.slice(before);
  assert.deepEqual(
    booked.map(({ amount }) => Number(amount)),
    [1, 2, 2, 2, 4, 1, 1],
  );
  const shown = await page.waitFor(() => {
    const faces = [...document.querySelectorAll<HTMLElement>('.playing-card')].map(({ dataset }) => dataset);
    const names = faces.map(({ rank = '', suit = '' }) => rank + suit).join(' ');
    return names.startsWith('2S') && names;
  });
  assert.equal(shown, '2S KD 3H 7H KC');
  assert.deepEqual(page.problems, []);
});

test('the results are in the currency of the bet, even if the player sees his balance in dollars', async () => {
  await play.home.run(() => localStorage.setItem('vornDisplayFiat', 'true'));
  const wins = [
    ['roulette', 1, '#roulettePayout'],
    ['baccarat', cards('9D 6H KD AC'), '#baccaratMultiplier + span'],
    ['blackjack', cards('KS KH QS 7H'), '#blackjackMultiplier + span'],
  ] as const;
  for (const [id, drawn, payout] of wins) {
    const page = await play.openGame(id);
    await (SAMPLES.get(id)?.begin ?? typeAmount)(page, '1');
    await page.type('#betLimitInput', '1');
    play.simulator.misbehave({ on: id, drawn });
    await page.click('.dice-start-button');
    const row = await page.waitFor(() => {
      const cells = document.querySelectorAll('.originals-results-row > :nth-last-child(-n + 2)');
      return cells.length > 0 ? Array.from(cells, ({ textContent }) => textContent) : null;
    });
    assert.deepEqual([...row, await page.text(payout)], ['1.00000000 USDT', '2.00000000 USDT', '2 USDT']);
    page.window.close();
  }
});
