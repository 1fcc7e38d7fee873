import assert from 'node:assert/strict';
import { after, afterEach, before, describe, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { type Playing, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { cards, holdAnswers, says, typeAmount } from '../practice/sample.ts';
import { setRules, startCopying } from '../practice/sports-page.ts';
import { until } from '../practice/until.ts';

let play: Playing;
before(async () => {
  play = await startPlaying({
    simulator: { seed: 'accounts', accounts: [{ name: 'ada' }, { name: 'bob' }] },
  });
  await play.signIn();
});
afterEach(() => play.simulator.behave());
after(() => play.stop());

const isInState = (page: PageHandle, state: string) =>
  page.waitFor((wanted) => document.querySelector(`[data-run="${wanted}"]`), state);

/** Signs in like a player, whatever the home window shows. */
async function signInWith(token: string): Promise<void> {
  const { home } = play;
  await home.run(() => {
    if (document.querySelector('.originals-home')) globalThis.__VORN_SWITCH_ACCOUNT__?.();
    document.querySelector<HTMLElement>('#profilePicker:not([hidden]) .add')?.click();
  });
  await home.type('#apiKey', token);
  await home.click('#loginButton');
  await home.waitFor(() => document.querySelector('.originals-home'));
}

test('open windows go on after the player replaces an expired API key', async () => {
  const { simulator } = play;
  const { account } = simulator;
  const blackjack = await play.openGame('blackjack', { betIntervalMs: 500 });
  const dice = await play.openGame('dice');
  const sports = await play.openGame('sports');
  await setRules(sports, { amount: '1', odds: ['1.001', '1000'], live: false });
  await startCopying(sports);
  await typeAmount(dice, '1');
  await dice.click('.dice-start-button');
  await typeAmount(blackjack, '1');
  await blackjack.type('#betLimitInput', '1');
  simulator.misbehave({ on: '/_api/casino/blackjack/bet', drawn: cards('5S 6H 2D 10H 10C 10D') });
  await blackjack.click('.dice-start-button');
  await until(() => account.openBets.length, 'No hand was opened.');
  account.renewToken();

  await isInState(blackjack, 'paused');
  await isInState(dice, 'idle');
  for (const page of [blackjack, dice]) {
    await says(page, 'Sign in again in the home window, then continue here.');
  }
  simulator.sports.bustle(20);
  await sports.waitFor(() =>
    document.querySelector('.sports-status')?.textContent?.includes('Sign in again in the home window'),
  );
  await isInState(sports, 'idle');

  await signInWith(account.token);
  const countDice = () => simulator.ledger.bets.filter(({ game }) => game === 'dice').length;
  const before = countDice();
  await blackjack.click('.dice-start-button');
  await blackjack.waitFor(() => document.querySelector('[data-run="idle"] .originals-results-row'));
  await startCopying(sports);
  await until(() => {
    simulator.sports.bustle();
    return simulator.sports.placed.length;
  }, 'Nothing is copied with the new key.');
  assert.equal(countDice(), before, 'A run has begun again by itself.');
  await dice.click('.dice-start-button');
  await until(() => countDice() > before, 'Nothing is bet with the new key.');
  for (const page of [blackjack, dice, sports]) page.window.close();
});

test('an old balance that arrives after a sign-out does not reach the game windows', async () => {
  const { simulator, home } = play;
  const { account } = simulator;
  await signInWith(account.token);
  const page = await play.openGame('dice');
  const shows = (start: string) =>
    page.waitFor((text) => document.querySelector('.balance-amount')?.textContent?.startsWith(text), start);
  account.setBalance('usdt', 7000);
  await shows('7000.');

  const answers = holdAnswers(simulator, 'UserBalances');
  simulator.dropSockets();
  account.setBalance('usdt', 5000);
  await answers.gather();
  await home.run(() => globalThis.__VORN_SWITCH_ACCOUNT__?.());
  await shows('5000.');
  await page.run(() => {
    vornMessages.listen('originals-wss-event', ({ payload }) => {
      document.title += ` ${(payload as { balanceAmount?: number } | null)?.balanceAmount}`;
    });
  });
  answers.release();
  // The next login sends the balances too, after all that the home window has sent before.
  await signInWith(account.token);
  await page.waitFor(() => document.title.includes(' 5000'));
  assert.doesNotMatch(await page.run(() => document.title), / 7000/);
  page.window.close();
});

describe('at a casino that identifies players by a cookie', () => {
  const pace = 20;
  let casino: Playing;
  before(async () => {
    const accounts = [{ name: 'ada' }, { name: 'bob' }];
    casino = await startPlaying({ simulator: { accounts, goesByCookie: true, pace } });
    casino.simulator.rounds.crash.decide(...Array(1000).fill(20));
    await casino.signIn();
  });
  after(() => casino.stop());

  /** Signs an account in on the casino's site, outside our windows. */
  const signInAtSite = (place: number) => {
    const { shell, simulator } = casino;
    return shell.cookies.write(simulator.url, {
      name: 'session',
      value: simulator.accounts[place]!.session,
    });
  };

  const offersSite = (page: PageHandle) =>
    page.waitFor(() =>
      [...document.querySelectorAll('button')].some(
        (button) => button.textContent === 'Open the casino' && !button.hidden,
      ),
    );

  // One game for each kind of loop.
  for (const game of ['dice', 'wheel', 'hilo', 'crash']) {
    test(`a run of ${game} ends when another player signs in on the site, and lists that player's bets too`, async () => {
      const { accounts, ledger, misbehave, rounds } = casino.simulator;
      const countOf = (user: string) => ledger.totals({ currency: 'usdt', game, user }).bets;
      await signInAtSite(0);
      const page = await casino.openGame(game, { betIntervalMs: 200 });
      await typeAmount(page, '1');
      await page.click('.dice-start-button');
      await until(() => countOf('ada'), 'Nothing was bet.');
      // Several bets may be on their way to bob before the window can know. The first answer must end the run:
      // until then, the others are held back, and the round of crash goes on.
      const isOver = page.waitFor(() => !document.querySelector('[data-run="running"]'));
      const wait = async () => {
        if (accounts[1]!.liveBets.size) rounds.crash.pace = 0.4;
        if (countOf('bob') > 1) await isOver;
      };
      misbehave({ on: game, wait, times: Number.POSITIVE_INFINITY });
      await signInAtSite(1);
      await isOver;
      rounds.crash.pace = pace;
      await isInState(page, 'idle');
      await says(page, 'who is signed in on the casino’s site. Sign in there yourself before you continue.');
      await offersSite(page);
      const [own, others] = [countOf('ada'), countOf('bob')];
      assert.ok(others > 0, 'No bet on the other account.');
      await page.waitFor(
        (count) => document.querySelectorAll('.originals-results-row').length === count,
        own + others,
      );
      await pause(500);
      assert.equal(countOf('bob'), others);
      page.window.close();
    });
  }

  test('copying sports bets ends when another player signs in on the site, and lists all copies', async () => {
    const { sports } = casino.simulator;
    await signInAtSite(0);
    const page = await casino.openGame('sports');
    await setRules(page, { amount: '1', odds: ['1.001', '1000'], live: false });
    await startCopying(page);
    await signInAtSite(1);
    await until(() => {
      sports.bustle();
      return page.run(() => document.querySelector('[data-run="idle"]') !== null);
    }, 'Copying goes on.');
    await page.waitFor(() =>
      document.querySelector('.sports-status')?.textContent?.includes('to the account of bob'),
    );
    assert.doesNotMatch(await page.text('.sports-status'), /^Finishing/);
    await offersSite(page);
    assert.ok(sports.placed.length < 3);
    await page.waitFor(
      (count) => document.querySelector('.sports-copies b')?.textContent === String(count),
      sports.placed.length,
    );
    page.window.close();
  });
});
