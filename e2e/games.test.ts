import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import { says, typeAmount } from '../practice/sample.ts';
import { SAMPLES } from '../practice/samples.ts';
import { findGame } from '../simulator/games.ts';

const MISSES = 5;

let play: Playing;
before(async () => {
  play = await startPlaying();
  await play.signIn();
});
after(() => play.stop());

for (const [game, { begin = typeAmount, stopped }] of SAMPLES) {
  if (!stopped) continue;
  const { choose, miss, hit, cells } = stopped;
  test(`${game}: the run ends at the hit, and each row tells what the casino has booked`, async () => {
    const { simulator } = play;
    const page = await play.openGame(game);
    await begin(page, '1.5');
    await choose(page);
    const { path } = findGame(game);
    const on = path ? `/_api/casino/${path}` : game;
    // A later rule overrides the earlier ones while it lasts. So the first bets miss, then one hits, and all
    // others miss: a busy machine may have sent some before the hit comes.
    simulator.misbehave({ on, drawn: miss, times: Number.POSITIVE_INFINITY });
    simulator.misbehave({ on, drawn: hit, times: MISSES + 1 });
    simulator.misbehave({ on, drawn: miss, times: MISSES });
    await page.click('.dice-start-button');
    await page.waitFor(
      () => document.querySelector('.stop-hit') && document.querySelector('[data-run="idle"]'),
    );

    const booked = simulator.ledger.bets.filter((bet) => bet.game === game);
    const rows = await page.waitFor((count) => {
      const texts = [...document.querySelectorAll('.originals-results-row')].map((row) =>
        [...row.children].map((cell) => cell.textContent).join('  '),
      );
      return texts.length === count && texts.every((text) => text.startsWith('casino:')) ? texts : null;
    }, booked.length);
    const expected = booked.map((bet) => [bet.iid.replace('house', 'casino'), ...cells(bet)].join('  '));
    assert.deepEqual(rows.sort(), expected.sort());
    assert.ok(rows.length > MISSES, 'The stop rule has taken a miss for a hit.');
    assert.equal(await page.run(() => document.querySelectorAll('.stop-hit').length), 1);
    const won = booked.filter(({ amount, payout }) => Number(payout) > Number(amount));
    const green = await page.run(() => document.querySelectorAll('.roll-pill.win').length);
    assert.ok(green <= won.length, 'A loss lights up green.');
    assert.deepEqual(page.problems, []);

    for (const width of [420, 900, 1215]) {
      await page.resize({ width, height: 900 });
      // The columns are adjusted a moment after the window.
      await page.waitFor((_width) => {
        const number = document.querySelector('.originals-results-row [data-cell="betid"]')!;
        const letters = (number.textContent!.length * number.clientWidth) / number.scrollWidth;
        const lines = document.querySelectorAll('.originals-results-header, .originals-results-row');
        const columns = Array.from(lines, ({ children }) =>
          Array.from(children, (cell) => Math.round(cell.getBoundingClientRect().right)).join(),
        );
        return letters > 9 && new Set(columns).size === 1;
      }, width);
    }
    for (const height of [768, 720]) {
      await page.resize({ width: 1280, height });
      await page.waitFor((_height) => {
        const { bottom } = document.querySelector('#resultsBody')!.getBoundingClientRect();
        const rows = [...document.querySelectorAll('.originals-results-row')];
        const { scrollHeight, clientHeight } = document.querySelector('.originals-left')!;
        return rows[4]!.getBoundingClientRect().bottom <= bottom && scrollHeight <= clientHeight;
      }, height);
    }
    page.window.close();
  });
}

test('crash and slide leave room for five results on a laptop', async () => {
  for (const game of ['crash', 'slide']) {
    const page = await play.openGame(game);
    await page.resize({ width: 1280, height: 720 });
    await page.waitFor((_game) => {
      const body = document.querySelector('#resultsBody')!;
      const row = Number.parseFloat(getComputedStyle(body).getPropertyValue('--row-height'));
      const { scrollHeight, clientHeight } = document.querySelector('.originals-left')!;
      return body.clientHeight >= 5 * (row + 4) && scrollHeight <= clientHeight;
    }, game);
    page.window.close();
  }
});

test('the next bet and Start stay visible in narrow windows, wherever they are scrolled', async () => {
  for (const game of ['dice', 'crash', 'roulette', 'slide', 'sports']) {
    const page = await play.openGame(game);
    await page.waitFor(() => document.querySelector('.next-bet'));
    for (const width of [420, 640, 1000]) {
      await page.resize({ width, height: 600 });
      const covered = await page.run(() => {
        const columns = document.querySelectorAll('.game-shell-content, .originals-right');
        return [0, 9999].flatMap((down) => {
          for (const column of columns) column.scrollTop = down;
          return ['.next-bet .number', '.dice-start-button'].filter((part) => {
            const shown = document.querySelector(part)!;
            const { left, top, bottom } = shown.getBoundingClientRect();
            return ![top + 1, bottom - 1].every((y) => document.elementFromPoint(left + 9, y) === shown);
          });
        });
      });
      assert.deepEqual(covered, [], `${game} at ${width}`);
    }
    page.window.close();
  }
});

test('new results don’t move the controls of a narrow window under the pointer', async () => {
  const page = await play.openGame('dice');
  await page.resize({ width: 640, height: 700 });
  await page.type('.next-bet input', '1');
  await page.click('.dice-start-button');
  const isKept = await page.run(async () => {
    const rowsAre = async (count: number) => {
      while (document.querySelectorAll('.originals-results-row').length < count) {
        await new Promise(requestAnimationFrame);
      }
    };
    await rowsAre(10);
    const column = document.querySelector('.game-shell-content')!;
    const rows = document.querySelector('#resultsBody')!.getBoundingClientRect();
    column.scrollTop += rows.top + 50 - column.getBoundingClientRect().top;
    const { scrollTop } = column;
    await rowsAre(20);
    return column.scrollTop === scrollTop;
  });
  page.window.close();
  assert.ok(isKept);
});

test('an error message does not move the results of a narrow window', async () => {
  const page = await play.openGame('dice');
  await page.resize({ width: 640, height: 700 });
  const top = () => page.run(() => document.querySelector('#resultsBody')!.getBoundingClientRect().top);
  await page.type('.next-bet input', '-1');
  const before = await top();
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelector('.originals-status.error'));
  const after = await top();
  page.window.close();
  assert.equal(after, before);
});

test('the gem picker does not cover Stop in a narrow window', async () => {
  const page = await play.openGame('diamonds');
  await page.resize({ width: 420, height: 800 });
  await page.click('#usePatternCheck');
  const slot = '.diamonds-color-slot:last-child';
  await page.run((s) => {
    document.querySelector(s)!.scrollIntoView({ block: 'end' });
    document.querySelector('.game-shell-content')!.scrollBy(0, 20);
  }, slot);
  await page.click(slot);
  const [gems, stop] = await page.run(() =>
    ['.diamond-picker', '.dice-start-button'].map((s) => {
      const { top, bottom } = document.querySelector(s)!.getBoundingClientRect();
      return { top, bottom };
    }),
  );
  assert.ok(gems!.top > 0 && gems!.bottom < stop!.top, JSON.stringify([gems, stop]));
});

const choose = (currency: string) =>
  play.home.run(
    (code) => document.querySelector<HTMLElement>(`[data-currency="${code}"]`)?.click(),
    currency,
  );

test('if the currency changes while the player types an amount, no half-typed or older amount is bet', async () => {
  const { ledger } = play.simulator;
  const page = await play.openGame('dice');
  const field = '.dice-basic-controls input.number';
  await page.type(field, '8');
  await page.press('Enter');
  await page.type(field, '5');
  await choose('btc');
  await page.waitFor(() => document.querySelector('.amount-unit')?.textContent === 'BTC');
  await page.press('Enter');
  const before = ledger.bets.length;
  await page.click('.dice-start-button');
  await says(page, 'Enter an amount.');
  assert.equal(ledger.bets.length, before);

  await page.type(field, '0.0001');
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelector('.originals-results-row'));
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelector('[data-run="idle"]'));
  assert.equal(Number(ledger.bets.at(-1)?.amount), 0.0001);
  await choose('usdt');
});

test('if the currency changes while the player types another amount, a run keeps its own', async () => {
  const page = await play.openGame('wheel');
  const field = '.dice-basic-controls input.number';
  await page.type(field, '8');
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelector('.originals-results-row'));
  await page.type(field, '5');
  await choose('btc');
  await page.waitFor(() => document.querySelector('.originals-results-row')?.textContent?.includes('BTC'));
  assert.equal(Number(play.simulator.ledger.bets.at(-1)?.amount), 0.000125);
  await page.press('Escape');
  await choose('usdt');
});

test('after a change of currency, a run bets the same value, and Stop stays visible', async () => {
  const { simulator } = play;
  const page = await play.openGame('dice');
  await page.type('.dice-basic-controls input.number', '8');
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelector('.originals-results-row'));
  await choose('btc');
  await page.waitFor(() => document.querySelector('.originals-results-row')?.textContent?.includes('BTC'));
  assert.equal(Number(simulator.ledger.bets.at(-1)?.amount), 0.000125);
  assert.equal(await page.text('.amount-unit'), 'BTC');
  assert.equal(await page.run(() => globalThis.__VORN_GAME_PARAMS?.selectedCurrency), 'btc');

  await page.click('.originals-tab:nth-child(2)');
  await page.click('#rhEnabled');
  await page.click('#betLimitInput');
  const isInSight = await page.run(() => {
    const stop = document.querySelector('.dice-start-button')!;
    const { left, top, bottom } = stop.getBoundingClientRect();
    return [top, bottom - 1].every((y) => document.elementFromPoint(left + 20, y) === stop);
  });
  assert.ok(isInSight);
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelector('[data-run="idle"]'));
  await choose('usdt');
});

test('a reloaded window shows the current balance, not the one from when it was opened', async () => {
  const money = { amount: 7, currency: 'usdt' };
  const page = await play.openGame('dice', {
    balances: [{ available: money, vault: money }],
    currencyConfig: { currencies: [] },
  });
  assert.equal(await page.text('.balance-amount'), '7.00000000 USDT');
  await page.run(() => location.reload());
  const { account } = play.simulator;
  await page.waitFor(
    (balance) => document.querySelector('.balance-amount')?.textContent === `${balance} USDT`,
    Number(account.balanceText('usdt')).toFixed(8),
  );
});
