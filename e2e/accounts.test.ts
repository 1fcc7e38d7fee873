import { after, afterEach, before, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { cards, says, typeAmount } from '../practice/sample.ts';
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

/** As the player does, from whatever the home window shows. */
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

test('a player whose key has run out signs in with a new one, and goes on in the windows that he has open', async () => {
  const { simulator } = play;
  const { account } = simulator;
  const blackjack = await play.openGame('blackjack', { betIntervalMs: 500 });
  const sports = await play.openGame('sports');
  await setRules(sports, { amount: '1', odds: ['1.001', '1000'], live: false });
  await startCopying(sports);
  await typeAmount(blackjack, '1');
  await blackjack.type('#betLimitInput', '1');
  simulator.misbehave({ on: '/_api/casino/blackjack/bet', drawn: cards('5S 6H 2D 10H 10C 10D') });
  await blackjack.click('.dice-start-button');
  await until(() => account.openBets.length, 'No hand was opened.');
  account.renewToken();

  await isInState(blackjack, 'paused');
  await says(blackjack, 'Sign in again in the home window, and go on here.');
  simulator.sports.bustle(20);
  await sports.waitFor(() =>
    document.querySelector('.sports-status')?.textContent?.includes('Sign in again in the home window'),
  );
  await isInState(sports, 'idle');

  await signInWith(account.token);
  await blackjack.click('.dice-start-button');
  await blackjack.waitFor(() => document.querySelector('[data-run="idle"] .originals-results-row'));
  await startCopying(sports);
  await until(() => {
    simulator.sports.bustle();
    return simulator.sports.placed.length;
  }, 'Nothing is copied with the new key.');
  for (const page of [blackjack, sports]) page.window.close();
});
