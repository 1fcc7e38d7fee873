import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import { drive, type PageHandle } from '../practice/page-handle.ts';
import { until } from '../practice/until.ts';
import { HOME_CARDS } from '../src/common/games.ts';

const AT_ONCE = 4;
/** What a player must find by its name. */
const CONTROLS = ['button', 'checkbox', 'combobox', 'image', 'link', 'radio', 'searchbox', 'slider'];
const MORE_CONTROLS = ['spinbutton', 'switch', 'tab', 'textbox'];
const NAMED = new Set([...CONTROLS, ...MORE_CONTROLS]);

let play: Playing;
before(async () => {
  play = await startPlaying();
});
after(() => play.stop());

/** Goes on with Tab, as far as a player has the patience to. */
async function tabTo(page: PageHandle, selector: string): Promise<void> {
  for (let patience = 25; patience > 0; patience--) {
    if (await page.run((s) => document.activeElement?.matches(s), selector)) return;
    await page.press('Tab');
  }
  assert.fail(`Tab does not come to ${selector}.`);
}

async function typeKeys(page: PageHandle, text: string): Promise<void> {
  for (const key of text) await page.press(key);
}

/** The names of all controls as a screen reader has them. */
async function readControls(page: PageHandle): Promise<readonly string[]> {
  const { session } = await page.window.page.attached;
  const { nodes } = await session.send('Accessibility.getFullAXTree');
  return nodes
    .filter(({ ignored, role }) => !ignored && NAMED.has(role?.value))
    .map(({ role, name }) => `${role!.value} ${name?.value ?? ''}`);
}

test('the keyboard alone signs in, opens a game, sets it, starts it and stops it', async () => {
  const { application, home, shell, simulator } = play;
  await shell.cookies.write(simulator.url, { name: 'session', value: simulator.account.session });
  await home.waitFor(() => document.activeElement?.id === 'apiKey');
  await typeKeys(home, simulator.account.token);
  await home.press('Enter');
  await home.waitFor(() => document.querySelector('.originals-home'));

  await tabTo(home, '.game-search');
  await typeKeys(home, 'lim');
  await home.press('Enter', 4);
  const findGame = () => shell.windows.find((window) => window === application.windows.games[0]);
  const game = drive(await until(findGame, 'No game has opened.'));
  await game.waitFor(() => document.querySelector('#limboAmount'));
  assert.equal(application.windows.games.length, 1, 'a key that is held down opens one window');

  await tabTo(game, '#limboAmount');
  await typeKeys(game, '2,5');
  await tabTo(game, '#limboTarget');
  await typeKeys(game, '900000');
  await tabTo(game, '.dice-start-button');
  await game.press(' ');
  const heard = () => game.text('[role="status"].originals-run-state');
  await game.waitFor(() => document.querySelector('[data-run="running"] .originals-results-row'));
  assert.equal(await heard(), 'Running');
  await tabTo(game, '.vorn-live-stats-launcher');
  await game.press('Enter');
  await tabTo(game, '.vorn-live-stats-select');
  await game.press('Escape');
  await game.waitFor(() => document.querySelector('[data-run="idle"]'));
  assert.equal(await heard(), 'Ready');
  const [bet] = simulator.ledger.bets;
  assert.deepEqual([bet?.game, Number(bet?.amount)], ['limbo', 2.5]);
  assert.deepEqual([...home.problems, ...game.problems], []);
});

test('no control of any window is without a name', { concurrency: AT_ONCE }, async (t) => {
  const { home } = play;
  await home.resize({ width: 420, height: 900 });
  const unnamed = (controls: readonly string[]) => controls.filter((control) => control.endsWith(' '));
  assert.deepEqual(unnamed(await readControls(home)), []);
  const look = async (id: string) => {
    const page = await play.openGame(id);
    await page.waitFor(() => document.querySelector('.originals-layout button'));
    const controls = await readControls(page);
    // What every window shares makes ten.
    assert.ok(controls.length >= 10, `${id} has hardly any controls.`);
    assert.deepEqual(unnamed(controls), []);
    page.window.close();
  };
  await Promise.all(HOME_CARDS.map(({ id }) => t.test(id, () => look(id))));
});
