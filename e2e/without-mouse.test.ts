import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import axe from 'axe-core';
import { type Playing, startPlaying } from '../practice/application.ts';
import { drive, type PageHandle } from '../practice/page-handle.ts';
import { typeAmount } from '../practice/sample.ts';
import { until } from '../practice/until.ts';
import { HOME_CARDS } from '../src/common/games.ts';

const AT_ONCE = 4;
const START = '.dice-start-button';
/** Controls with these roles must have a name. */
const CONTROLS = ['button', 'checkbox', 'combobox', 'image', 'link', 'radio', 'searchbox', 'slider'];
const MORE_CONTROLS = ['spinbutton', 'switch', 'tab', 'textbox'];
const NAMED = new Set([...CONTROLS, ...MORE_CONTROLS]);

let play: Playing;
before(async () => {
  play = await startPlaying();
});
after(() => play.stop());

/** Presses Tab until the element has the focus. Fails if that takes too many steps. */
async function tabTo(page: PageHandle, selector: string): Promise<void> {
  for (let patience = 25; patience > 0; patience--) {
    if (await page.run((s) => document.activeElement?.matches(s), selector)) return;
    await page.press('Tab');
  }
  assert.fail(`Tab does not come to ${selector}.`);
}

/**
 * Returns the parts of a game's stage that a screen reader reads out by itself. There must be none: it would
 * still read out the first bets minutes later.
 */
function findReadOut(): readonly string[] {
  const live = 'output, [role="status"], [role="alert"], [aria-live]:not([aria-live="off"])';
  return Array.from(
    document.querySelectorAll(`.stage-head + div :is(${live})`),
    ({ outerHTML }) => outerHTML,
  );
}

async function typeKeys(page: PageHandle, text: string): Promise<void> {
  for (const key of text) await page.press(key);
}

/** Returns all controls as a screen reader finds them. */
async function readPage(page: PageHandle) {
  const { session } = await page.window.page.attached;
  const { nodes } = await session.send('Accessibility.getFullAXTree');
  return nodes
    .filter(({ ignored, role }) => !ignored && NAMED.has(role?.value))
    .map(({ role, name, description }) => ({
      control: `${role!.value} ${name?.value ?? ''}`,
      description: description?.value ?? '',
    }));
}

const readControls = async (page: PageHandle) => (await readPage(page)).map(({ control }) => control);

/** Returns what breaks the common accessibility rules of the web. */
async function findBarriers(page: PageHandle): Promise<readonly string[]> {
  const { session } = await page.window.page.attached;
  await session.send('Runtime.evaluate', { expression: axe.source });
  return page.run(async () => {
    const rules = { 'page-has-heading-one': { enabled: true } };
    const { violations } = await axe.run({ runOnly: 'wcag2a', rules });
    return violations.flatMap(({ help, nodes }) => nodes.map(({ html }) => `${help}: ${html}`));
  });
}

/** Sets preferences of the operating system, for example a contrast theme. */
async function prefer(page: PageHandle, wishes: Readonly<Record<string, string>>): Promise<void> {
  const { session } = await page.window.page.attached;
  const features = Object.entries(wishes).map(([name, value]) => ({ name, value }));
  await session.send('Emulation.setEmulatedMedia', { features });
}

/** Returns a picture of an element without the mouse over it. */
async function look(page: PageHandle, selector: string): Promise<string> {
  await page.click('h1');
  const clip = await page.waitFor((s) => {
    const area = document.querySelector(s)?.getBoundingClientRect();
    return area && { x: area.x, y: area.y, width: area.width, height: area.height, scale: 1 };
  }, selector);
  const { session } = await page.window.page.attached;
  return (await session.send('Page.captureScreenshot', { clip })).data;
}

test('the keyboard alone signs in, opens a game, sets it, starts it and stops it', async () => {
  const { application, home, shell, simulator } = play;
  await shell.cookies.write(simulator.url, { name: 'session', value: simulator.account.session });
  await home.waitFor(() => document.activeElement?.id === 'apiKey');
  await typeKeys(home, simulator.account.token);
  await home.press('Enter');
  await home.waitFor(() => document.querySelector('.originals-home'));

  await tabTo(home, '.balance-button');
  await home.press('Enter');
  await tabTo(home, '.vorn-live-stats-launcher');
  assert.equal(
    await home.run(() => document.querySelector('.balance-menu.open')),
    null,
    'It hides the rest.',
  );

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
  const state = '[role="status"].originals-run-state';
  // A busy computer is told of a second later, in the same place.
  const firstHeard = game.run(
    (selector) =>
      new Promise((resolve) => {
        const place = document.querySelector(selector)!;
        new MutationObserver(() => resolve(place.textContent)).observe(place, {
          childList: true,
          characterData: true,
          subtree: true,
        });
      }),
    state,
  );
  await tabTo(game, START);
  await game.press(' ');
  await game.waitFor(() => document.querySelector('[data-run="running"] .originals-results-row'));
  assert.equal(await firstHeard, 'Running');
  await tabTo(game, '.vorn-live-stats-launcher');
  await game.press('Enter');
  await tabTo(game, '.vorn-live-stats-select');
  await game.press('Escape');
  await game.waitFor(() => document.querySelector('[data-run="idle"]'));
  assert.equal(await game.text(state), 'Ready');
  const spoken = await game.waitFor(() => document.querySelector('.spoken[role="status"]')?.textContent);
  assert.equal(spoken, await game.text('.originals-run-sums'));
  const [bet] = simulator.ledger.bets;
  assert.deepEqual([bet?.game, Number(bet?.amount)], ['limbo', 2.5]);
  assert.deepEqual([...home.problems, ...game.problems], []);
});

test('who stops an open hand with a key finds Start again', async () => {
  const page = await play.openGame('hilo');
  let answer = () => {};
  play.simulator.misbehave({
    on: 'hilo',
    wait: () =>
      new Promise((resolve) => {
        answer = resolve;
        void page.press(' ');
      }),
  });
  await typeAmount(page, '1');
  await tabTo(page, START);
  await page.press(' ');
  await page.waitFor(() => document.activeElement === document.body);
  answer();
  await page.waitFor((start) => document.activeElement?.matches(start), START);
});

test('a field tells a reader its unit, what comes of it, and why it refuses a value', async () => {
  const page = await play.openGame('blackjack');
  await typeAmount(page, '2');
  await page.press('Enter');
  const told = async (wanted: string) =>
    (await readPage(page)).find(({ control }) => control.endsWith(wanted))?.description;
  assert.equal(await told('Bet Amount'), 'USDT ~ 2.00 USD Up to 64\u00a0USDT.');
  assert.equal(await told('Strategy'), 'Bets up to 32 × the amount.');
  await typeAmount(page, '-2');
  await page.press('Enter');
  assert.match((await told('Bet Amount'))!, /^This cannot be negative\. USDT/);
});

test('a contrast theme shows what is chosen, and with less motion all is in its place at once', async () => {
  const wishes = { 'forced-colors': 'active', 'prefers-reduced-motion': 'reduce' };
  const keno = await play.openGame('keno');
  await prefer(keno, wishes);
  for (const [choice, takenBack = choice] of [
    ['.keno-cell'],
    ['.rh-switch'],
    ['.dice-checkbox input'],
    ['[data-tab="advanced"]', '[data-tab="basic"]'],
  ] as const) {
    await keno.click(choice);
    await keno.click(takenBack);
    const before = await look(keno, choice);
    await keno.click(choice);
    assert.notEqual(await look(keno, choice), before, `${choice} looks the same when it is chosen.`);
  }
  const roulette = await play.openGame('roulette');
  await prefer(roulette, wishes);
  const [red, black] = ['[data-value="colorRed"]', '[data-value="colorBlack"]'];
  assert.notEqual(await look(roulette, red), await look(roulette, black));

  const distance = () =>
    keno.run(() => {
      const [handle, controls] = ['.vorn-sidebar-handle', '.originals-right'].map((s) =>
        document.querySelector(s)!.getBoundingClientRect(),
      );
      return controls!.left - handle!.left;
    });
  const before = await distance();
  await keno.drag('.vorn-sidebar-handle', -60);
  assert.equal(await distance(), before);
});

test('in every window each control has a name, Start is a few steps away, and no bet is read out', {
  concurrency: AT_ONCE,
}, async (t) => {
  const { home } = play;
  await home.resize({ width: 420, height: 900 });
  const unnamed = (controls: readonly string[]) => controls.filter((control) => control.endsWith(' '));
  assert.deepEqual(unnamed(await readControls(home)), []);
  assert.deepEqual(await findBarriers(home), []);
  const look = async (id: string) => {
    const page = await play.openGame(id);
    await page.waitFor(() => document.querySelector('.originals-layout button'));
    const controls = await readControls(page);
    // Every window has ten shared controls.
    assert.ok(controls.length >= 10, `${id} has hardly any controls.`);
    assert.deepEqual(unnamed(controls), []);
    assert.deepEqual(await findBarriers(page), []);
    assert.deepEqual(await page.run(findReadOut), []);
    await tabTo(page, START);
    page.window.close();
  };
  await Promise.all(HOME_CARDS.map(({ id }) => t.test(id, () => look(id))));
});
