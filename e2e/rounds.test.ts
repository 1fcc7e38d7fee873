import assert from 'node:assert/strict';
import { after, afterEach, before, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import { FAULTS, playThroughTrouble } from '../practice/faulty-rounds.ts';
import { closeBrowser, openPage } from '../practice/harness.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { holdAnswers, says, sumsUp, typeAmount } from '../practice/sample.ts';
import { next } from '../src/common/signal.ts';
import type { Settings } from '../src/window/games/kit/driver.ts';

let play: Playing;
before(async () => {
  play = await startPlaying({ simulator: { pace: 40 } });
  await play.signIn();
});
afterEach(() => play.simulator.behave());
after(() => Promise.all([play.stop(), closeBrowser()]));

const isIdle = (page: PageHandle) => page.waitFor(() => document.querySelector('[data-run="idle"]'));

/** Opens crash, for one bet that stays in its round until the multiplier ends. */
async function openCrash(amount: string): Promise<PageHandle> {
  const page = await play.openGame('crash', { betIntervalMs: 10 });
  await typeAmount(page, amount);
  await page.type('#crashCashoutAt', '1000');
  await page.type('#betLimitInput', '1');
  await page.waitFor(() => document.querySelector('[data-connected="true"]'));
  return page;
}

/** Places a bet, and returns a function that ends its round. Until then, the round goes on for minutes. */
async function betInLongRound(page: PageHandle, meanwhile = async () => {}): Promise<() => void> {
  const { rounds, misbehave } = play.simulator;
  const { crash } = rounds;
  crash.decide(...Array<number>(5).fill(20));
  const wait = async () => {
    crash.pace = 0.4;
  };
  misbehave({ on: 'crash', wait });
  await page.click('.dice-start-button');
  await meanwhile();
  await page.waitFor(() => document.querySelector('.round-standing[data-tone="in"]'));
  return () => {
    crash.pace = 40;
  };
}

test('crash bets once a round and misses no result, whatever goes wrong', async () => {
  const page = await play.openGame('crash', { betIntervalMs: 10 });
  await typeAmount(page, '0.01');
  await page.type('#crashCashoutAt', '1.0099');
  await page.click('.dice-start-button');
  assert.match(await page.text('.originals-status'), /at least 1.01x/);
  await page.type('#crashCashoutAt', '1.01');
  await page.press('Enter');
  const rounds = Object.keys(FAULTS).length;
  const { doubled, booked, rows, counted } = await playThroughTrouble(play, page, 'crash', rounds);
  assert.deepEqual({ doubled, rows, counted }, { doubled: 0, rows: booked, counted: booked });
  const asked = play.simulator.requests.filter(({ body }) => /CrashGameInit|VornCrashReconcile/.test(body));
  assert.deepEqual([...new Set(asked.map(({ path }) => path))], ['/_api/v1/graphql']);
  page.window.close();
});

test('crash finds a bet whose answer was lost, shows its result, and removes the warning', async () => {
  const { simulator } = play;
  const page = await openCrash('0.01');
  simulator.misbehave({ on: 'crash', answer: 'nothing', booked: true });
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelectorAll('.originals-results-row').length === 1);
  await isIdle(page);

  simulator.misbehave({ on: 'crash', answer: 500, booked: true, silent: true });
  const questions = holdAnswers(simulator, 'VornCrashReconcile');
  const endRound = await betInLongRound(page, async () => {
    await says(page, 'Crash could not confirm the bet.');
    await questions.gather();
    questions.release();
  });
  assert.equal(await page.text('.originals-status'), '');
  endRound();
  await isIdle(page);
  page.window.close();
});

test('if a window closes during a round, its bet is counted as soon as the result is known', async () => {
  const { simulator, home } = play;
  const read = async () => {
    const snapshot = await home.run(() => vornMessages.request('vorn-stats-command', { action: 'snapshot' }));
    return snapshot.totals;
  };
  const before = await read();
  const reaches = (bets: number, unknown: number) =>
    home.waitFor(
      async (...wanted) => {
        const { totals } = await vornMessages.request('vorn-stats-command', { action: 'snapshot' });
        return totals.bets === wanted[0] && totals.unknown === wanted[1];
      },
      before.bets + bets,
      before.unknown + unknown,
    );
  const betAndLeave = async () => {
    const page = await openCrash('3');
    const endRound = await betInLongRound(page);
    const closed = next(page.window.closed);
    page.window.close();
    await closed;
    endRound();
  };
  await betAndLeave();
  await reaches(1, 0);
  simulator.misbehave({ on: 'crash', houseBet: 'never' });
  await betAndLeave();
  await reaches(1, 1);
  const page = await play.openGame('crash');
  await reaches(2, 0);
  assert.equal(Math.round((await read()).wagered - before.wagered), 6);
  page.window.close();
});

test('slide raises all its stakes by the result of the whole round, and its bet count counts rounds', async () => {
  const { simulator } = play;
  const page = await play.openGame('slide', { betIntervalMs: 10 });
  await page.click('.originals-tab:nth-child(2)');
  await page.type('#slideBet1Amount', '3');
  for (const target of ['#slideBet2Target', '#slideBet3Target']) {
    await page.click('#slideAddBet');
    await page.type(target, '10');
  }
  await page.type('#slideBet3Amount', '0');
  await page.run(() => {
    document.querySelector<HTMLSelectElement>('#lossAction')!.value = 'increase';
  });
  await page.type('#lossIncrease', '100');
  await page.type('#betLimitInput', '3');
  await page.waitFor(() => document.querySelector('[data-connected="true"]'));
  // At 2x, one bet wins what the other loses. At 1.2x, both lose.
  simulator.rounds.slide.decide(...Array.from({ length: 20 }, (_, i) => (i % 2 ? 2 : 1.2)));
  await page.click('.dice-start-button');
  await isIdle(page);
  const bets = simulator.ledger.bets.filter(({ game }) => game === 'slide');
  const rounds = [0, 3, 6].map((place) => bets.slice(place, place + 3));
  const isLost = rounds.map((round) => round.every(({ payout }) => Number(payout) === 0));
  const second = isLost[0] ? 6 : 3;
  const third = isLost[1] ? second * 2 : second;
  assert.deepEqual(
    rounds.map((round) => round.map(({ amount }) => Number(amount))),
    [3, second, third].map((amount) => [amount, amount, 0]),
  );
  assert.match(await page.text('.originals-status'), /^Bet count used up\./);
  // The sums are drawn a little later than the end of the run, and this text after them.
  const sums = await page.waitFor(() => document.querySelector('.spoken[role="status"]')?.textContent);
  assert.match(sums, /^9 bets/);
});

test('slide places no bets if it has no rate to convert its amounts', async () => {
  const { simulator, home } = play;
  const choose = (currency: string) =>
    home.run((code) => document.querySelector<HTMLElement>(`[data-currency="${code}"]`)!.click(), currency);
  simulator.misbehave({ on: 'CurrencyConfiguration', answer: 'failure', times: Number.POSITIVE_INFINITY });
  const page = await play.openGame('slide', { betIntervalMs: 10 });
  await page.type('#slideBet1Amount', '3');
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelector('.originals-results-row'));
  await choose('btc');
  await isIdle(page);
  assert.equal(await page.text('.originals-status'), 'Currency conversion unavailable. Stopped.');
  await page.click('#slideAddBet');
  await page.type('#slideBet1Amount', '0.1');
  await page.click('.dice-start-button');
  assert.equal(await page.text('.originals-status'), 'Enter an amount.');
  await choose('usdt');
  assert.ok(simulator.ledger.bets.every(({ currency }) => currency === 'usdt'));
  page.window.close();
});

test('slide says how many bets it could not find, even if the run ends there', async () => {
  const page = await play.openGame('slide', { betIntervalMs: 10 });
  await page.type('#slideBet1Amount', '1');
  await page.click('#slideAddBet');
  await page.type('#betLimitInput', '1');
  await page.waitFor(() => document.querySelector('[data-connected="true"]'));
  play.simulator.misbehave({ on: 'slide', accepted: 1 });
  await page.click('.dice-start-button');
  await isIdle(page);
  assert.match(
    await page.text('.originals-status'),
    /used up\. The final Slide result .* could not find 1 of 2 bets/,
  );
  await sumsUp(page, '2 bets (1 unknown)');

  // The answer and the news about the whole batch are lost.
  play.simulator.misbehave({ on: 'slide', answer: 'cut' });
  const questions = holdAnswers(play.simulator, 'VornSlideReconcile');
  await page.click('.dice-start-button');
  await says(page, 'Slide could not confirm the batch.');
  await page.click('.dice-start-button');
  assert.match(await page.text('.originals-status'), /^Checking the submitted bets\. No new bets/);
  await questions.gather();
  questions.release();
  await says(page, 'This window could not find 2 of 2 bets');
  assert.match(await page.text('#slideBetNote'), /^Nobody knows yet whether all your bets were placed/);
  await sumsUp(page, '2 bets (2 unknown)');
  page.window.close();
});

test('a result that only the casino knows is shown in its words, and the bet counts as unknown', async () => {
  const { simulator } = play;
  const page = await play.openGame('crash', { betIntervalMs: 10 });
  const countUnknown = async () => {
    const { totals } = await page.run(() =>
      vornMessages.request('vorn-stats-command', { action: 'snapshot' }),
    );
    return totals.unknown;
  };
  const before = await countUnknown();
  await typeAmount(page, '1');
  await page.waitFor(() => document.querySelector('[data-connected="true"]'));
  simulator.misbehave({ on: 'crash', ending: 'refunded' });
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelector('.round-standing[data-tone="doubt"]'));
  assert.match(await page.text('#crashBetNote'), /^Nobody knows yet how your bet has ended/);
  await page.waitFor(() => document.querySelector('[data-run="locked"]'));
  assert.match(
    await page.text('.originals-status'),
    /^The final Crash result could not be verified\. .* The casino reports "refunded" for the last bet/,
  );
  assert.equal(await countUnknown(), before + 1);
  await isIdle(page);
  assert.match(await page.text('.originals-run-sums'), /^1 bet \(1 unknown\)/);
  page.window.close();
});

const SETTINGS: readonly (readonly [game: string, wanted: Settings, refused: Settings])[] = [
  ['crash', { cashoutAt: 3.5 }, { cashoutAt: 1 }],
  [
    'slide',
    {
      bets: [
        { amount: 0.1, multiplier: 3 },
        { amount: 0.25, multiplier: 1.5 },
      ],
    },
    { bets: [{ amount: 0.1, multiplier: 1 }] },
  ],
];
const openAlone = (game: string) =>
  openPage({
    script: `
      import { game } from './src/window/games/rounds/${game}.game.ts';
      import { sit } from './src/window/games/kit/loops/test-table.ts';
      const { desk } = sit();
      const params = { ...desk.params, apiUrl: 'https://casino.test/_api/graphql' };
      globalThis.driver = game.mount(document.body, { ...desk, params });
    `,
  });

for (const [game, wanted, refused] of SETTINGS) {
  test(`${game}: a driver sets the game, names a refused setting, and can restore the player's values`, async () => {
    const page = await openAlone(game);
    assert.equal(await page.run((settings) => driver.apply(settings), wanted), null);
    assert.equal(await page.run((settings) => driver.apply(settings), refused), Object.keys(refused)[0]);
    const [before, after] = await page.run((settings) => {
      const shown = () => [...document.querySelectorAll('input')].map(({ value }) => value);
      const left = shown();
      const giveBack = driver.keep();
      driver.apply(settings);
      giveBack();
      return [left, shown()];
    }, wanted);
    assert.deepEqual(after, before);
    assert.deepEqual(page.problems, []);
  });
}

test('slide starts with up to 100 bets a round', async () => {
  const page = await openAlone('slide');
  const start = async (count: number) => {
    const bets = Array.from({ length: count }, () => ({ amount: 0.1, multiplier: 2 }));
    await page.run((settings) => driver.apply(settings), { bets });
    return page.run(() => driver.start());
  };
  assert.equal(await start(101), false);
  assert.equal(await page.text('.originals-status'), 'Use between 1 and 100 bets per Slide batch.');
  assert.equal(await start(100), true);
});
