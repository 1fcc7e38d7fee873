import assert from 'node:assert/strict';
import { test } from 'node:test';
import { startPlaying } from '../practice/application.ts';
import { missingPrograms, openDisplay } from '../practice/display.ts';
import { drive, findTarget, type PageHandle } from '../practice/page-handle.ts';
import { typeAmount } from '../practice/sample.ts';
import { setRules, startCopying } from '../practice/sports-page.ts';
import { until } from '../practice/until.ts';

const HOME = 'Vorn Vizirivar';
const skip = missingPrograms.length > 0 && `There is no display without ${missingPrograms.join(', ')}.`;

test('on a real display', { skip }, async (t) => {
  const display = await openDisplay();
  t.after(() => display.close());
  const play = await startPlaying({ headless: false, settings: { browserFlags: [] } });
  t.after(() => play.stop());
  const { home, shell, simulator } = play;
  await play.signIn();

  const clickOn = async (page: PageHandle, title: string, selector: string) => {
    const place = await page.waitFor(findTarget, selector);
    await display.click(await display.find(title), place);
  };
  /** Brings a window to the front by its title bar. */
  const raise = async (title: string) => {
    const window = await display.find(title);
    await display.click(window, { x: 50, y: -window.titleBar / 2 });
  };
  const open = async (game: string) => {
    await raise(HOME);
    await clickOn(home, HOME, `[data-game="${game.toLowerCase()}"]`);
    const find = () => shell.windows.find(({ url }) => url.includes(`gameName=${game}&`));
    return drive(await until(find, `${game} does not open.`));
  };
  /** Closes a window by its title bar. No question may appear instead. */
  const closeByTitleBar = async (title: string) => {
    const { length } = await display.titles();
    await display.press(await display.find(title), 'close');
    await until(async () => (await display.titles()).length < length, `${title} does not close.`);
  };
  const bets = (game: string) => simulator.ledger.bets.filter((bet) => bet.game === game).length;
  const playsOn = async (game: string) => {
    const before = bets(game);
    await until(() => bets(game) > before + 5, `${game} does not bet.`);
  };

  const dice = await open('Dice');
  const diamonds = await open('Diamonds');

  await t.test('each window opens at its intended size and covers no title bar', async () => {
    const windows = await Promise.all([HOME, 'Dice', 'Diamonds'].map(display.find));
    const sizes = windows.map(({ width, height }) => `${width} x ${height}`);
    assert.deepEqual(sizes, ['1200 x 800', '1300 x 900', '1300 x 900']);
    assert.ok(windows[0]!.top >= windows[0]!.titleBar, 'Its title bar is above the screen.');
    for (const [i, { left, top, titleBar }] of windows.slice(1).entries()) {
      const covered = windows[i]!;
      assert.ok(
        left > covered.left && top - titleBar >= covered.top,
        'It covers the title bar of the last one.',
      );
    }
  });

  await t.test(
    'a minimised game keeps playing when another game is closed in the middle of its run',
    async () => {
      for (const [title, page] of Object.entries({ Dice: dice, Diamonds: diamonds })) {
        await raise(title);
        await typeAmount(page, '1');
        await clickOn(page, title, '.dice-start-button');
        await playsOn(title.toLowerCase());
      }
      await display.press(await display.find('Dice'), 'minimise');
      await dice.waitFor(() => document.hidden);
      await closeByTitleBar('Diamonds');
      await playsOn('dice');
      const last = bets('diamonds');
      await playsOn('dice');
      assert.equal(bets('diamonds'), last);
    },
  );

  await t.test('the sports window closes without a question, even while it copies bets', async () => {
    const sports = await open('Sports');
    await setRules(sports, { amount: '1', odds: ['1.001', '1000'], live: false });
    await startCopying(sports);
    await closeByTitleBar('Sports');
  });

  await t.test('a game keeps playing without the home window, which reopens in its old place', async () => {
    const { id: _, ...place } = await display.find(HOME);
    await closeByTitleBar(HOME);
    await playsOn('dice');
    play.shell.activated.emit();
    const { id: __, ...again } = await display.find(HOME);
    assert.deepEqual(again, place);
  });
});
