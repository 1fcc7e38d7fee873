import assert from 'node:assert/strict';
import { after, afterEach, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { drive, type PageHandle } from '../practice/page-handle.ts';
import { startTrusting } from '../simulator/trust.ts';
import { startChallenged } from './challenged.ts';

await startTrusting(import.meta.url);

// Each window needs its own process here, so that a crash doesn't affect the others.
const play = await startChallenged({
  settings: { browserFlags: [] },
  simulator: { accounts: [{}, { name: 'other' }] },
});
const { simulator, home, shell, announce, letPlay, doing } = play;
const { ledger } = simulator;
after(() => play.stop());
afterEach(() => play.tidyUp());

/** Rules that no bet fulfils. */
const HOPELESS = 'Hit at least 1,000,000x';
const hasRows = (game: PageHandle, count: number) =>
  game.waitFor((least) => document.querySelectorAll('#resultsBody > *').length >= least, count);
const notes = (game: PageHandle, text: string) =>
  game.waitFor((piece) => document.querySelector('#challengeRunNotice')?.textContent?.includes(piece), text);
/** The page may be gone before it can answer. */
const reload = (page: PageHandle) => page.run(() => location.reload()).catch(() => {});

async function signInAs(place: number): Promise<void> {
  const { token, session } = simulator.accounts[place]!;
  await shell.cookies.write(simulator.url, { name: 'session', value: session });
  await home.click('.profile-bubble.add');
  await home.type('#apiKey', token);
  await home.click('#loginButton');
  await home.click('[aria-controls="challengesSection"]');
  await home.waitFor(() => document.querySelector<HTMLLinkElement>('link[href="/challenges.css"]')?.sheet);
}

/** Waits for the bets in flight, and checks that no other bet follows. */
async function betsNoMore(game: PageHandle): Promise<void> {
  await game.waitFor(() => document.querySelector('[data-run="idle"]'));
  const count = ledger.bets.length;
  await pause(1500);
  assert.equal(ledger.bets.length, count);
}

test('a run goes on after each reload of its window', async () => {
  announce('Limbo', HOPELESS);
  const game = await letPlay();
  for (let time = 0; time < 2; time++) {
    await hasRows(game, 3);
    await reload(game);
    await doing('Its window was reloaded.');
  }
  await hasRows(game, 3);
  await doing('Limbo: bets are placed');
  assert.equal(shell.windows.length, 2);
});

test('a run ends when its window crashes, and the home window says so', async () => {
  announce('Limbo', HOPELESS);
  const game = await letPlay();
  await hasRows(game, 3);
  await game.window.navigate('chrome://crash').catch(() => {});
  await doing('Its window has crashed. Turn the switch off and on to try again.');
  await play.windowsAre(1);
});

test('a prepared window that is reloaded an hour later is still set to its rules', async () => {
  announce('Limbo', HOPELESS);
  await home.waitFor(() => document.querySelector('.challenge-prepare:enabled'));
  const first = await play.openBy('.challenge-prepare');
  await notes(first, 'Press Start');
  const plan = await first.run(() => globalThis.__VORN_GAME_PARAMS?.challengePlan as unknown as object);
  const preparedAt = new Date(Date.now() - 3_600_000).toISOString();
  const game = await play.openGame('limbo', { challengePlan: JSON.stringify({ ...plan, preparedAt }) });
  await notes(game, 'Press Start');
  await game.click('.dice-start-button');
  await hasRows(game, 3);
});

test('after a reload of the home window, no bets are placed until the player turns challenges on again', async () => {
  announce('Limbo', HOPELESS);
  const game = await letPlay();
  await hasRows(game, 3);
  await reload(home);
  await notes(game, 'The home window was reloaded.');
  await betsNoMore(game);
  await signInAs(0);
  await doing('No bets are placed until you turn this on.');
});

test('switching accounts ends the run, and the next account has its own bet count', async () => {
  announce('Limbo', HOPELESS);
  const game = await letPlay();
  await game.type('#betLimitInput', '1');
  await game.press('Enter');
  await doing('Your bet count is used up.');
  await game.type('#betLimitInput', '1000');
  await game.press('Enter');
  await hasRows(game, 3);
  await home.click('.switch-account');
  await notes(game, 'You have switched accounts.');
  await betsNoMore(game);

  await signInAs(1);
  await home.click('.challenges-auto-option input');
  await play.windowsAre(3);
  const other = drive(shell.windows[2]!);
  await hasRows(other, 3);
  assert.equal(await other.run(() => document.querySelector<HTMLInputElement>('#betLimitInput')!.value), '0');
});
