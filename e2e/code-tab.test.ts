import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import type { Playing } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { watchEnd } from '../practice/sample.ts';
import { until } from '../practice/until.ts';
import type { Misbehaviour } from '../simulator/misbehaviour.ts';
import { startScripting, writeScript } from './scripted.ts';

let play: Playing;
before(async () => {
  play = await startScripting();
});
after(() => play.stop());

const START = '.vorn-code-primary';
const STAKE = '.vorn-code-stake > .number';

async function openCode(game = 'dice'): Promise<PageHandle> {
  const page = await play.openGame(game, { betIntervalMs: 20 });
  await page.click('.originals-tab:nth-child(3)');
  return page;
}

async function run(page: PageHandle, source: string): Promise<void> {
  await writeScript(page, source);
  await page.click(START);
}

const reads = (page: PageHandle, selector: string, text: string) =>
  page.waitFor((s, t) => document.querySelector(s)?.textContent?.includes(t), selector, text);
const says = (page: PageHandle, text: string) => reads(page, '.vorn-code-status', text);

/** Holds back the casino's answers to dice. Returns a function for each answer that lets it go. */
function holdDice(how: Omit<Misbehaviour, 'on' | 'wait'>): readonly (() => void)[] {
  const held: (() => void)[] = [];
  const wait = () => new Promise<void>((release) => held.push(release));
  play.simulator.misbehave({ ...how, on: 'dice', wait });
  return held;
}

const areHeld = (held: readonly unknown[], count = 1) =>
  until(
    () => held.length >= count,
    () => `${held.length} bets have arrived.`,
  );

const dice = (onBet: string, more = '') =>
  `gameName = 'dice';\namount = 0.01;\n${more}\nbot.onBet(${onBet});`;

test('Stop waits for both bets in flight', async () => {
  const { simulator } = play;
  const page = await openCode();
  const before = simulator.ledger.bets.length;
  const release = holdDice({ times: 2 });
  await run(page, dice('() => log("heard")', "mode = 'fast';"));
  await areHeld(release, 2);
  await page.click(START);
  await says(page, 'Finishing');
  release[0]!();
  await reads(page, '.vorn-code-console', 'heard');
  assert.match(await page.text('.vorn-code-status'), /Finishing/);
  assert.equal(await page.text(START), 'Stop');
  release[1]!();
  await says(page, 'Stopped.');
  assert.equal(await page.text(START), 'Start');
  const booked = simulator.ledger.bets.length - before;
  await page.waitFor((count) => document.querySelectorAll('.originals-results-row').length === count, booked);
  page.window.close();
});

test('the key that has started a script also stops it', async () => {
  const page = await openCode();
  await writeScript(page, dice('() => {}'));
  await page.click('.vorn-code-tab:nth-of-type(2)');
  const isThere = (start: string) => document.activeElement?.matches(start) ?? false;
  for (let steps = 0; steps < 9 && !(await page.run(isThere, START)); steps++) await page.press('Tab');
  await page.press('Enter');
  await reads(page, START, 'Stop');
  await page.press('Enter');
  await says(page, 'Stopped.');
  assert.ok(await page.run(isThere, START));
  page.window.close();
});

test('the Code tab shows one Stop button, whether the game or a script is running', async () => {
  const page = await play.openGame('dice', { betIntervalMs: 20 });
  const stops = () =>
    page.run(() =>
      [...document.querySelectorAll<HTMLElement>('.originals-controls button')]
        .filter((button) => button.textContent === 'Stop' && button.checkVisibility())
        .map((button) => button.className),
    );
  await page.type('.dice-basic-controls input.number', '1');
  await page.click('.dice-start-button');
  await page.click('.originals-tab:nth-child(3)');
  const [own, ...others] = await stops();
  assert.deepEqual(others, []);
  // During a run, the player can look at the Code tab and leave it again.
  await page.click('.originals-tab');
  await reads(page, '.originals-tab.active', 'Basic');
  await page.click('.originals-tab:nth-child(3)');
  await page.click(`.originals-controls > .${own}`);
  await page.waitFor(() => document.querySelector('[data-run="idle"]'));
  await run(page, dice('() => {}'));
  await page.waitFor(() => document.querySelector('[data-run="running"]'));
  assert.equal((await stops()).length, 1);
  await page.click(START);
  await says(page, 'Stopped.');
  page.window.close();
});

test('Start never appears where another button or the amount was, and ignores a click meant for Stop', async () => {
  const page = await play.openGame('dice', { betIntervalMs: 20 });
  const expand = '.vorn-code-actions button:last-child';
  const places = () =>
    page.run(() => {
      const parts = ['.vorn-code-actions button', '.next-bet'].flatMap((one) => [
        ...document.querySelectorAll(one),
      ]);
      return parts.map((part) => {
        const { left, right, top, bottom } = part.getBoundingClientRect();
        return { left, right, top, bottom };
      });
    });
  await page.type('.dice-basic-controls input.number', '1');
  for (const [width, height] of [
    [1300, 900],
    [900, 450],
    [640, 800],
  ] as const) {
    await page.resize({ width, height });
    await page.click('.originals-tab');
    await page.click('.dice-start-button');
    await page.click('.originals-tab:nth-child(3)');
    let [, ...others] = await places();
    const restsAtEnd = await watchEnd(page);
    for (const change of [() => page.press('Escape'), () => page.click(expand), () => page.click(expand)]) {
      await change();
      const [start, ...now] = await places();
      const covered = others.filter(
        ({ left, right, top, bottom }) =>
          start!.top < bottom && start!.bottom > top && start!.left < right && start!.right > left,
      );
      assert.deepEqual(covered, [], `${width} x ${height}`);
      others = now;
    }
    assert.ok(await restsAtEnd());
  }
  page.window.close();
});

test('the whole stake of the next bet is visible beside Stop, at every width', async () => {
  const { ledger } = play.simulator;
  /** What a script sets besides the amount, and the whole stake of a bet of 0.03. */
  const games = {
    dice: ['', '0.03'],
    limbo: ['extraBet = true;', '0.06'],
    roulette: ['selection = { colorRed: amount, number7: 0.01 };', '0.04'],
    slide: ['bets = [{ amount, multiplier: 2 }, { amount: 0.02, multiplier: 3 }];', '0.05'],
    hilo: ['bot.onRound(({ state }) => (state.rounds.length ? HILO_CASHOUT : HILO_BET_HIGH));', '0.03'],
  };
  for (const [game, [more, stake]] of Object.entries(games)) {
    const page = await openCode(game);
    const set = (amount: number) => `amount = ${amount}; ${more}`;
    await run(page, `gameName = '${game}'; ${set(0.01)} bot.onBet(() => { ${set(0.03)} bot.pause(); });`);
    await says(page, 'Paused.');
    await reads(page, STAKE, `${stake}000000 USDT`);
    for (const width of [1300, 640, 420]) {
      await page.resize({ width, height: 800 });
      await page.waitFor(
        (selector, wide) => {
          const { x, y, width, height } = document.querySelector(selector)!.getBoundingClientRect();
          const shown = document.elementFromPoint(x + width / 2, y + height / 2);
          return innerWidth === wide && shown?.matches(selector);
        },
        STAKE,
        width,
      );
    }
    const before = ledger.bets.length;
    const staked = () => ledger.bets.slice(before).reduce((sum, { amount }) => sum + Number(amount), 0);
    // By keyboard, because the page still moves its parts after the new size, and a click could miss.
    await page.press('Tab');
    await page.waitFor(() => {
      const resume = document.querySelector<HTMLElement>(
        '.vorn-code-shell [data-begins]:not([aria-disabled])',
      );
      resume?.focus();
      return resume;
    });
    await page.press('Enter');
    await until(
      () => staked().toFixed(2) === stake,
      () => `${game}: ${staked()} was staked.`,
    );
    await page.click(START);
    await says(page, 'Stopped.');
    assert.equal(await page.text(STAKE), '');
    page.window.close();
  }
});

test("while a script runs, only it can start the game, and the player's stop rules do not apply", async () => {
  const page = await play.openGame('dice', { betIntervalMs: 20 });
  await page.type('.dice-basic-controls input.number', '7');
  await page.type('#betLimitInput', '2');
  await page.click('#stopOnTargetCheck');
  await page.click('.originals-tab:nth-child(2)');
  await page.type('#stopOnWin', '0.0001');
  await page.click('.originals-tab:nth-child(3)');
  assert.equal(
    await page.run(() => getComputedStyle(document.querySelector('.bet-limit-panel')!).display),
    'none',
  );
  const held = holdDice({});
  await run(page, dice('() => { if (betNumber === 5) bot.stop(); }', 'target = 1.1;'));
  await says(page, 'Running. Stop finishes the current bet. Your own stop rules and bet count do not apply.');
  await areHeld(held);
  held[0]!();
  await page.click('.originals-tab');
  assert.equal(await page.run(() => document.querySelector('.originals-tab.active')?.textContent), 'Code');
  await says(page, 'Stopped.');
  const { bets } = play.simulator.ledger;
  assert.deepEqual(
    bets.slice(-5).map(({ amount }) => amount),
    Array(5).fill('0.01'),
  );

  await page.run(() => document.querySelector<HTMLElement>('.dice-start-button')!.click());
  await says(page, 'Use Start in the Code editor.');
  await page.click('.originals-tab');
  const shown = () =>
    page.run(() => [
      document.querySelector<HTMLInputElement>('.dice-basic-controls input.number')!.value,
      document.querySelector<HTMLInputElement>('#betLimitInput')!.value,
      document.querySelector<HTMLInputElement>('#stopOnTargetCheck')!.checked,
    ]);
  assert.deepEqual(await shown(), ['7.00000000', '2', true]);
  await page.click('#stopOnTargetCheck');
  await page.type('#stopOnWin', '0');
  await page.click('.dice-start-button');
  await reads(page, '.originals-status', 'Bet count used up.');
  assert.deepEqual(
    play.simulator.ledger.bets.slice(-2).map(({ amount }) => amount),
    ['7', '7'],
  );
  page.window.close();
});

test('a stop rule that no bet can meet does not prevent a script, and is restored after it', async () => {
  const rules = { dice: '#stopOnResultCheck', cases: '#casesStopExact', snake: '#snakeStopExact' };
  for (const [game, rule] of Object.entries(rules)) {
    const page = await openCode(game);
    const ticked = () =>
      page.run(() => [...document.querySelectorAll('.dice-basic-controls :checked')].map(({ id }) => id));
    await page.click('.originals-tab');
    await page.click(rule);
    const own = await ticked();
    const before = play.simulator.ledger.bets.length;
    const level = game === 'dice' ? '' : "difficulty = 'expert';";
    await run(page, `gameName = '${game}'; amount = 0.01; ${level} bot.onBet(() => bot.stop());`);
    await says(page, 'Stopped.');
    assert.equal(play.simulator.ledger.bets.length, before + 1);
    await page.click('.originals-tab');
    assert.deepEqual([await ticked(), own.includes(rule.slice(1))], [own, true]);
    page.window.close();
  }
});

test('leaving the Code tab restores the settings that the player chose last', async () => {
  const page = await openCode();
  const target = () =>
    page.run(() => document.querySelector<HTMLInputElement>('#diceTargetSlider')!.valueAsNumber);
  const own = await target();
  for (const change of [0, 1]) {
    await page.click('.originals-tab:nth-child(3)');
    await run(page, dice('() => bot.stop()', 'target = 1.1;'));
    await says(page, 'Stopped.');
    assert.equal(await target(), 10);
    if (change) {
      await page.run(() => document.querySelector<HTMLElement>('#diceTargetSlider')!.focus());
      await page.press('ArrowRight');
    }
    const last = await target();
    await page.click('.originals-tab');
    assert.equal(await target(), change ? last : own);
    assert.notEqual(last, own);
  }
  page.window.close();
});

test('a script error is shown with its line, and the next script can start', async () => {
  const page = await openCode();
  await run(page, 'amout = 1; bot.onBet(() => {});');
  await says(page, "Write: gameName = 'dice';");
  assert.equal(await page.text('.vorn-code-tab[aria-selected="true"]'), 'Console');
  await run(page, dice('async () => {\n  await null;\n  nothing();\n}', '\n'.repeat(50)));
  await says(page, 'Line 56: ');
  assert.equal(await page.text('.vorn-code-error-line'), '56');
  const [mark, field] = await page.run(() =>
    ['.vorn-code-error-line', '.vorn-code-source'].map((part) => {
      const { top, bottom } = document.querySelector(part)!.getBoundingClientRect();
      return { top, bottom };
    }),
  );
  assert.ok(mark!.top >= field!.top && mark!.bottom <= field!.bottom);
  assert.equal(await page.text('.vorn-code-tab[aria-selected="true"]'), 'Script');
  await run(
    page,
    dice('async () => { await null; log("after", betNumber); if (betNumber === 3) bot.stop(); }'),
  );
  await says(page, 'Stopped.');
  await reads(page, '.vorn-code-console', 'after 1\nafter 2\nafter 3\n');
  page.window.close();
});

test('the last line of the console and the Stop button stay visible, however much a script writes', async () => {
  const page = await openCode();
  await run(page, dice('() => { for (let i = 0; i < 49; i++) log(betNumber, i); }'));
  await reads(page, '.vorn-code-console', '4 48');
  const inSight = () =>
    page.waitFor(() => {
      const stop = document.querySelector('.vorn-code-stop')!.getBoundingClientRect();
      const { scrollHeight, scrollTop, clientHeight } = document.querySelector('.vorn-code-console')!;
      return stop.bottom <= innerHeight && scrollTop > 0 && scrollHeight - scrollTop - clientHeight < 36;
    });
  await inSight();
  const expand = '.vorn-code-actions button:last-child';
  for (const caption of ['Reduce', 'Expand', 'Reduce']) {
    await page.click(expand);
    await reads(page, expand, caption);
    await inSight();
  }
  await page.press('Escape');
  await says(page, 'Stopped.');
  await reads(page, expand, 'Expand');
  page.window.close();
});

test('a click right after the end of a script does not start it again', async () => {
  const page = await openCode();
  await run(page, dice('() => {}'));
  await says(page, 'Running');
  const firstStart = page.run(
    (selector) =>
      new Promise((resolve) => {
        const button = document.querySelector(selector)!;
        const look = () => button.textContent === 'Start' && resolve(button.ariaDisabled);
        new MutationObserver(look).observe(button, { childList: true });
      }),
    START,
  );
  await page.click(START);
  assert.equal(await firstStart, 'true');
  // `click` waits until the button accepts clicks again.
  await page.click(START);
  await says(page, 'Running');
  await page.click(START);
  await says(page, 'Stopped.');
  page.window.close();
});

test('after an uncertain bet, a script waits until the player presses Stop', async () => {
  const { simulator } = play;
  const page = await openCode();
  const before = simulator.ledger.bets.length;
  simulator.misbehave({ on: 'dice', answer: 'empty', booked: true });
  await run(page, dice('() => {}', 'bot.onStop((isManual, error) => log("the end", isManual, error));'));
  await says(page, 'Nobody knows whether a bet was placed: The game returned no recognized bet.');
  assert.equal(await page.text(START), 'Stop');
  // During the run, the Turbo switch shows how the script bets. Later it shows the player's own choice.
  const turbo = () => page.run(() => document.querySelector('.game-turbo')!.ariaLabel);
  assert.equal(await turbo(), 'Turbo off');
  await page.click(START);
  await reads(page, START, 'Start');
  assert.equal(await turbo(), 'Turbo on');
  assert.match(await page.text('.vorn-code-status'), /Nobody knows/);
  assert.equal(simulator.ledger.bets.length, before + 1);
  assert.equal(await page.text('.vorn-code-tab[aria-selected="true"]'), 'Console');
  await reads(page, '.vorn-code-console', 'the end');
  assert.equal((await page.text('.vorn-code-console')).match(/the end false Nobody knows/g)?.length, 1);

  // The player also reads this after pressing Stop.
  const release = holdDice({ answer: 500, booked: true });
  await run(page, dice('() => {}'));
  await areHeld(release);
  await page.click(START);
  await says(page, 'Finishing');
  release[0]!();
  await says(page, 'Press Stop to end the run without waiting.');
  await page.click(START);
  await reads(page, START, 'Start');
  assert.equal(simulator.ledger.bets.length, before + 2);

  // This answer proves that nothing was placed.
  simulator.misbehave({ on: 'dice', answer: 400 });
  await run(page, dice('() => {}'));
  await says(page, 'The casino refused the last bet');
  await reads(page, START, 'Start');
  assert.equal(simulator.ledger.bets.length, before + 2);
  page.window.close();
});

test('Stop ends a script that keeps restarting itself', async () => {
  const page = await openCode();
  await run(page, `log('again');\nbot.onStop(() => bot.start());\n${dice('() => {}')}\nbot.stop();`);
  await page.waitFor(
    () => (document.querySelector('.vorn-code-console')?.textContent?.match(/again/g)?.length ?? 0) > 3,
  );
  assert.equal(await page.text(START), 'Stop');
  await page.click(START);
  await reads(page, START, 'Start');
  const starts = await page.text('.vorn-code-console');
  await page.run(() => new Promise((resolve) => setTimeout(resolve, 500)));
  assert.equal(await page.text('.vorn-code-console'), starts);
  page.window.close();
});

test('a script can post a bet ID, change the seed and show a notification', async () => {
  const { simulator } = play;
  const page = await openCode();
  await run(
    page,
    dice(`() => {
      if (betNumber === 1) { postBetId('Challenges'); postBetId('challenges'); notification('Hello', 'success'); }
      if (betNumber === 2) resetSeed();
      if (betNumber === 3) bot.stop();
    }`),
  );
  await says(page, 'Stopped.');
  await reads(page, '.vorn-code-console', 'Posted casino:');
  const { iid } = simulator.ledger.bets.at(-3)!;
  assert.deepEqual(
    simulator.casino.chat.map(({ message }) => message),
    [iid.replace('house', 'casino')],
  );
  await reads(page, '.vorn-code-console', 'Seed changed');
  await reads(page, '.vorn-code-console', 'Hello success');
  assert.equal(await page.text('.vorn-code-notice'), 'Hello');
  page.window.close();
});

test('a script that has paused itself goes on when the player presses Resume', async () => {
  const page = await openCode();
  const before = play.simulator.ledger.bets.length;
  await run(page, dice('() => { bot.pause(); log("bet", betNumber); }'));
  const resume = '.vorn-code-status + .vorn-code-button';
  for (const bets of [1, 2, 3]) {
    await reads(page, '.vorn-code-console', `bet ${bets}`);
    await says(page, 'Paused.');
    assert.equal(play.simulator.ledger.bets.length, before + bets);
    if (bets < 3) await page.click(resume);
  }
  await page.click(START);
  await says(page, 'Stopped.');
  assert.equal(await page.run((button) => document.querySelector(button)!.checkVisibility(), resume), false);
  page.window.close();
});

test('a script that pauses and changes the seed is shown as paused', async () => {
  const page = await openCode();
  await run(page, dice('() => { bot.pause(); resetSeed(); }'));
  await reads(page, '.vorn-code-console', 'Seed changed');
  await says(page, 'Paused. Submitted bets will finish.');
  await page.click(START);
  await says(page, 'Stopped.');
  page.window.close();
});

test('a change of currency ends a script, and the window says so', async () => {
  const page = await openCode();
  await run(page, dice('() => {}'));
  await says(page, 'Running');
  await play.home.run(() => document.querySelector<HTMLElement>('[data-currency="btc"]')!.click());
  await says(page, 'The currency has changed');
  await reads(page, START, 'Start');
  await play.home.run(() => document.querySelector<HTMLElement>('[data-currency="usdt"]')!.click());
  assert.ok(play.simulator.ledger.bets.every(({ currency }) => currency === 'usdt'));
  page.window.close();
});

test('all windows of a game share one script, but a window keeps the script that it has just played', async () => {
  const [one, other] = [await openCode('limbo'), await openCode('limbo')];
  const text = (page: PageHandle) =>
    page.run(() => document.querySelector<HTMLTextAreaElement>('.vorn-code-source')!.value);
  await one.type('.vorn-code-source', '// mine');
  await other.waitFor(
    () => document.querySelector<HTMLTextAreaElement>('.vorn-code-source')!.value === '// mine',
  );
  await other.type('.vorn-code-source', '// ours');
  await one.waitFor(
    () => document.querySelector<HTMLTextAreaElement>('.vorn-code-source')!.value === '// ours',
  );

  // After a run, the window keeps the script that has just played, even if another window changes the text.
  // Otherwise the same button would start a script that the player has not seen.
  const played = "gameName = 'limbo'; amount = 0.01; bot.onBet(() => bot.stop());";
  await run(one, played);
  await says(one, 'Stopped.');
  await other.waitFor(
    (stored) => document.querySelector<HTMLTextAreaElement>('.vorn-code-source')!.value === stored,
    played,
  );
  await other.type('.vorn-code-source', '// ours');
  await one.waitFor(() => localStorage.getItem('vorn.originals.code.v1.limbo') === '// ours');
  assert.equal(await text(one), played);
  one.window.close();
  other.window.close();
  const next = await openCode('limbo');
  assert.equal(await text(next), '// ours');
  next.window.close();
});

test('the editor can be used by keyboard, and does not save a script that is too long', async () => {
  const page = await openCode('mines');
  const field = () =>
    page.run(() => {
      const { value, selectionStart } = document.querySelector<HTMLTextAreaElement>('.vorn-code-source')!;
      return `${value.slice(0, selectionStart)}|${value.slice(selectionStart)}`;
    });
  const chord = (key: string) =>
    page.run((pressed) => {
      const event = new KeyboardEvent('keydown', {
        key: pressed,
        ctrlKey: true,
        bubbles: true,
        cancelable: true,
      });
      return document.activeElement!.dispatchEvent(event);
    }, key);
  await page.type('.vorn-code-source', 'bot.st');
  await chord(' ');
  await page.press('ArrowDown');
  await page.press('Enter');
  assert.equal(await field(), 'bot.start();|');
  await page.press('Tab');
  assert.equal(await field(), 'bot.start();  |');
  const undo = () => page.run(() => document.execCommand('undo'));
  await undo();
  await undo();
  assert.equal(await field(), '|bot.st');
  await page.type('.vorn-code-source', '   stop');
  await page.run(() => {
    const init = { key: 'Tab', shiftKey: true, bubbles: true, cancelable: true };
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', init));
  });
  // No text is selected, so the next key replaces nothing.
  await page.press('s');
  assert.equal(await field(), ' stops|');
  await page.press('Escape');
  await page.press('Tab');
  assert.equal(await page.run(() => document.activeElement?.textContent), 'Start');

  // A player would choose a file on the disk. Here the file is in the browser's own storage.
  await page.run(() => {
    globalThis.showSaveFilePicker = async ({ suggestedName }) => {
      const folder = await navigator.storage.getDirectory();
      return (await folder.getFileHandle(suggestedName, { create: true })) as never;
    };
  });
  const saved = () =>
    page.run(async () => {
      const folder = await navigator.storage.getDirectory();
      return (await (await folder.getFileHandle('mines-strategy.js')).getFile()).text();
    });
  const largest = `${'é'.repeat(16_383)}//`;
  await page.type('.vorn-code-source', largest);
  assert.equal(await chord('s'), false);
  await says(page, 'Saved.');
  assert.equal(await saved(), largest);
  await page.type('.vorn-code-source', `${largest}/`);
  await chord('s');
  await says(page, 'longer than 32768 bytes');
  await page.click(START);
  assert.equal(await page.text(START), 'Start');
  assert.equal(await saved(), largest);
  page.window.close();
});
