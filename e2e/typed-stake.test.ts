import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { type Playing, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { holdAnswers, says, selectOption, typeAmount, watchEnd } from '../practice/sample.ts';
import { SAMPLES } from '../practice/samples.ts';
import { until } from '../practice/until.ts';

declare global {
  interface Window {
    passHalfSecond(since: number): void;
    latestTimer(): number;
  }
}

const AMOUNT = '.dice-basic-controls input[step="0.00000001"]';
/** Longer than some bets take. If half-typed numbers counted, some bets would have them as their stake. */
const BETWEEN_KEYS_MS = 250;

/** Prepares each game so that only the player ends the run. */
const GAMES: Readonly<Record<string, (page: PageHandle) => Promise<unknown>>> = {
  dice: async () => {},
  keno: (page) => page.click('.keno-cell[data-value="7"]').then(() => clear(page, '#kenoTargetStop')),
  limbo: (page) => clear(page, '#limboStopOnHit'),
  plinko: async () => {},
  primedice: async () => {},
  wheel: async () => {},
};

let play: Playing;
before(async () => {
  play = await startPlaying();
  await play.signIn();
});
after(() => play.stop());

const clear = (page: PageHandle, box: string) =>
  page.waitFor((selector) => {
    const input = document.querySelector<HTMLInputElement>(selector);
    if (input?.checked) input.click();
    return input;
  }, box);

async function typeSlowly(page: PageHandle, selector: string, keys: string): Promise<void> {
  await page.click(selector);
  await page.run((field) => document.querySelector<HTMLInputElement>(field)!.select(), selector);
  for (const key of keys) {
    await page.press(key);
    await pause(BETWEEN_KEYS_MS);
  }
}

for (const [game, prepare] of Object.entries(GAMES)) {
  test(`${game}: what is typed over a running stake is bet when it is whole`, async () => {
    const stakes = () =>
      play.simulator.ledger.bets.filter((bet) => bet.game === game).map(({ amount }) => Number(amount));
    const stakesBecome = (amount: number) =>
      until(
        () => stakes().at(-1) === amount,
        () => `${amount} is never bet: ${stakes()}`,
      );
    const page = await play.openGame(game);
    const asksForEnter = () =>
      page.run(() => {
        const layout = document.querySelector('[data-run]')!;
        return getComputedStyle(layout, '::after').content.includes('Press Enter');
      });
    await prepare(page);
    await typeSlowly(page, AMOUNT, '0,5');
    assert.ok(!(await asksForEnter()));
    await page.click('.dice-start-button');
    await stakesBecome(0.5);
    await typeSlowly(page, AMOUNT, '25');
    assert.ok(await asksForEnter());
    await page.press('Enter');
    assert.ok(!(await asksForEnter()));
    await stakesBecome(25);
    await typeSlowly(page, '#betLimitInput', '100');
    assert.ok(await asksForEnter());
    await page.press('Enter');
    assert.equal(
      await page.run(() => document.querySelector<HTMLElement>('[data-run]')!.dataset.run),
      'running',
    );
    await typeSlowly(page, AMOUNT, '1');
    await page.click('.dice-start-button');
    await page.waitFor(() => document.querySelector('[data-run="idle"]'));
    assert.deepEqual([...new Set(stakes())].slice(0, 2), [0.5, 25]);
    assert.ok(
      stakes().every((stake) => [0.5, 25, 1].includes(stake)),
      String(stakes()),
    );
  });
}

test('a run shows what it bets, also when the player has emptied a field', async () => {
  const page = await play.openGame('drill');
  const commit = async (selector: string, text: string) => {
    await page.type(selector, text);
    await page.press('Enter');
    return page.run((field) => document.querySelector<HTMLInputElement>(field)!.value, selector);
  };
  await commit(AMOUNT, '10');
  await commit('#drillTarget', '3');
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelector('.originals-results-row'));
  assert.equal(await commit(AMOUNT, ''), '10');
  assert.equal(await page.text('.field-refusal'), 'Enter a number. It is still 10.');
  await commit(AMOUNT, '10');
  assert.ok(await page.run(() => !document.querySelector('.field-refusal')));
  assert.equal(await commit('#drillTarget', ''), '2000');
  await page.waitFor(() =>
    document.querySelector('.originals-results-row')?.textContent?.includes('2000.00x'),
  );
  await page.type(AMOUNT, '');
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelector('[data-run="idle"]'));
  assert.equal(await page.text('.field-refusal'), 'Enter a number. It is still 10.');
  assert.equal(
    await page.run((field) => document.querySelector<HTMLInputElement>(field)!.value, AMOUNT),
    '10',
  );
  assert.equal(await commit(AMOUNT, ''), '');
});

test('a strict run ends when the player empties its amount', async () => {
  const page = await play.openGame('wheel');
  await page.type(AMOUNT, '1');
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelector('.originals-results-row'));
  await page.type(AMOUNT, '');
  await page.press('Enter');
  await says(page, 'Check amount, risk, segments and stop settings.');
  await page.waitFor(() => document.querySelector('[data-run="idle"]'));
});

test('on the Code tab, no run leaves a half-typed amount to the next one', async () => {
  const { simulator } = play;
  const page = await play.openGame('dice');
  const value = () => page.run(() => document.querySelector<HTMLInputElement>('#diceAmount')!.value);
  await page.type('#betLimitInput', '1');
  for (const [end, left] of [
    [async () => {}, ''],
    [() => page.press('Escape'), ''],
    // This click also ends the entry.
    [() => page.click('.originals-controls > .dice-start-button'), '50.00000000'],
  ] as const) {
    await page.type('#diceAmount', '2');
    const held = holdAnswers(simulator, 'dice');
    await page.click('.dice-start-button');
    await held.gather();
    await page.click('.originals-tab:nth-child(3)');
    await page.type('#diceAmount', '50');
    await end();
    held.release();
    await page.waitFor(() => document.querySelector('[data-run="idle"]'));
    await page.click('.originals-tab');
    assert.equal(await value(), left);
    if (left) continue;
    assert.equal(await page.text('.field-refusal'), 'The entry was cut off. Enter the amount again.');
    await page.click('.dice-start-button');
    await says(page, 'Enter an amount.');
  }
  assert.deepEqual(
    simulator.ledger.bets.slice(-3).map(({ amount }) => amount),
    ['2', '2', '2'],
  );
  page.window.close();
});

for (const [game, field] of [
  ['slide', '#slideBet1Amount'],
  ['crash', '#crashAmount'],
  ['dice', '.dice-basic-controls input[step="0.0001"]'],
] as const) {
  test(`${game}: a field that the player has cleared stays empty at Start, and nothing is bet`, async () => {
    const page = await play.openGame(game);
    await page.type(field, '2');
    await page.press('Enter');
    await page.type(field, '');
    await page.click('.dice-start-button');
    const seen = await page.run((selector) => {
      const { run } = document.querySelector<HTMLElement>('[data-run]')!.dataset;
      return [run, document.querySelector<HTMLInputElement>(selector)!.value];
    }, field);
    assert.deepEqual(seen, ['idle', '']);
  });
}

test('dice: a target that is too high becomes the highest one, which Start bets', async () => {
  const page = await play.openGame('dice');
  const target = '.dice-basic-controls input[step="0.0001"]';
  await page.type(AMOUNT, '1');
  await page.type(target, '10000');
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelector('[data-run="running"] .originals-results-row'));
  assert.equal(
    await page.run((field) => document.querySelector<HTMLInputElement>(field)!.value, target),
    '9900.0000',
  );
  await page.press('Escape');
});

test('neither a double click on Stop, nor a held key, nor a click that comes too late starts the next run', async () => {
  const page = await play.openGame('dice');
  const run = () => page.run(() => document.querySelector<HTMLElement>('[data-run]')!.dataset.run);
  await page.type(AMOUNT, '1');
  const click = await clickerOf(page);
  for (const stop of [
    () => page.click('.dice-start-button', 2),
    () => page.press('Enter', 4),
    async () => {
      await page.press('Escape');
      await click();
    },
  ]) {
    await page.click('.dice-start-button');
    assert.equal(await run(), 'running');
    await stop();
    assert.notEqual(await run(), 'running');
    await page.waitFor(() => document.querySelector('[data-run="idle"] [data-begins]:not([aria-disabled])'));
    await page.press(' ');
    assert.equal(await run(), 'idle', 'The space bar begins the next run.');
  }
});

/** Returns a function that clicks Start or Stop without looking for the button first. */
async function clickerOf(page: PageHandle): Promise<() => Promise<void>> {
  const place = await page.run(() => {
    const { x, y } = document.querySelector('.dice-start-button')!.getBoundingClientRect();
    return { x: x + 9, y: y + 9, button: 'left', clickCount: 1 } as const;
  });
  const { session } = await page.window.page.attached;
  return async () => {
    for (const type of ['mousePressed', 'mouseReleased'] as const) {
      await session.send('Input.dispatchMouseEvent', { ...place, type });
    }
  };
}

test('nor do more presses on Stop, until the player has paused for half a second', async () => {
  for (const device of ['mouse', 'keyboard']) {
    const page = await play.openGame('dice');
    const run = () => page.run(() => document.querySelector<HTMLElement>('[data-run]')!.dataset.run);
    await page.type(AMOUNT, '1');
    await page.press('Tab');
    await page.run(() => document.querySelector<HTMLElement>('.dice-start-button')!.focus());
    const press = device === 'mouse' ? await clickerOf(page) : () => page.press('Enter');
    await press();
    assert.equal(await run(), 'running');

    // From now on, half a second only passes when the test says so.
    await page.run(() => {
      const { setTimeout: start, clearTimeout: cancel } = window;
      const held = new Map<number, () => void>();
      let last = 1e9;
      const hold = (then: () => void, ms?: number, ...args: unknown[]) => {
        if (ms !== 500) return start(then, ms, ...args);
        held.set(++last, () => (then as (...all: unknown[]) => void)(...args));
        return last;
      };
      Object.assign(window, {
        setTimeout: hold,
        clearTimeout: (id?: number) => held.delete(id!) || cancel(id),
        passHalfSecond(since: number) {
          for (const [id, then] of held) if (id <= since && held.delete(id)) then();
        },
        latestTimer: () => last,
      });
    });
    await press();
    await page.waitFor(() => document.querySelector('[data-run="idle"]'));
    const atEnd = await page.run(() => window.latestTimer());
    await press();
    await page.run((since) => window.passHalfSecond(since), atEnd);
    await press();
    assert.equal(await run(), 'idle');
    await page.run(() => window.passHalfSecond(window.latestTimer()));
    await press();
    assert.equal(await run(), 'running');
    page.window.close();
  }
});

test('nor does Stop, if its run ends while the player holds it down', async () => {
  const page = await play.openGame('dice');
  const { session } = await page.window.page.attached;
  await page.type(AMOUNT, '1');
  const place = await page.run(() => {
    const { x, y } = document.querySelector('.dice-start-button')!.getBoundingClientRect();
    return { x: x + 9, y: y + 9, button: 'left', clickCount: 1 } as const;
  });
  const mouse = (type: 'mousePressed' | 'mouseReleased') =>
    session.send('Input.dispatchMouseEvent', { ...place, type });
  const space = (type: 'keyDown' | 'keyUp') =>
    session.send('Input.dispatchKeyEvent', { type, key: ' ', code: 'Space', windowsVirtualKeyCode: 32 });
  for (const [hold, release] of [
    [() => mouse('mousePressed'), () => mouse('mouseReleased')],
    [() => space('keyDown'), () => space('keyUp')],
  ] as const) {
    await page.run(() => document.querySelector<HTMLElement>('.dice-start-button')!.focus());
    await page.press('Enter');
    await hold();
    await page.press('Escape');
    await page.waitFor(() => document.querySelector('.dice-start-button:not([aria-disabled], [hidden])'));
    await release();
    assert.equal(
      await page.run(() => document.querySelector<HTMLElement>('[data-run]')!.dataset.run),
      'idle',
    );
  }
});

test('nor does a click that comes when the last hand or round has just ended', async (t) => {
  const { simulator } = play;
  for (const table of [simulator.rounds.crash, simulator.rounds.slide]) {
    // Short rounds, but with enough time to bet on a busy computer.
    table.pace = 4;
    table.decide(...Array(100).fill(1));
  }
  for (const game of ['blackjack', 'hilo', 'videopoker', 'crash', 'slide']) {
    await t.test(game, async () => {
      const page = await play.openGame(game);
      await (SAMPLES.get(game)?.begin ?? typeAmount)(page, '1');
      const held: (() => void)[] = [];
      const wait = () => new Promise<void>((resolve) => void held.push(resolve));
      // The feed would end the round before the answer. Without it, the window asks the casino for the result.
      simulator.misbehave({ on: game, silent: true, wait });
      for (const on of ['VornCrashReconcile', 'VornSlideReconcile']) {
        simulator.misbehave({ on, wait, times: Number.POSITIVE_INFINITY });
      }
      await page.click('.dice-start-button');
      await until(() => held.length, 'Nothing is bet.');
      await page.click('.dice-start-button');
      // Start also ignores clicks for a moment after Stop. This test is about the moment after the run.
      await page.waitFor(() => document.querySelector('.dice-start-button:not([aria-disabled], [hidden])'));
      const restsAtEnd = await watchEnd(page);
      simulator.behave();
      for (const answer of held) answer();
      assert.ok(await restsAtEnd(), 'A late click would start the next run.');
      page.window.close();
    });
  }
});

test('after a click during a run, the space bar and Enter stop it, and do not repeat the click', async () => {
  const page = await play.openGame('roulette');
  await SAMPLES.get('roulette')!.begin!(page, '1');
  await page.click('.vorn-live-stats-launcher');
  for (const [button, key] of [
    ['[aria-label="Double all bets"]', ' '],
    ['[data-value="number17"]', 'Enter'],
  ] as const) {
    await page.click('.dice-start-button');
    await page.waitFor(() => document.querySelector('[data-run="running"] .originals-results-row'));
    await page.click(button);
    // Moving the statistics leaves the focus on the button.
    await page.click('.vorn-live-stats-header');
    const bet = await page.text('.next-bet');
    for (const pressed of ['ArrowDown', key, key]) await page.press(pressed);
    await page.waitFor(() => document.querySelector('[data-run="idle"]'));
    assert.equal(await page.text('.next-bet'), bet);
  }
});

for (const [rule, half, stakes] of [
  ['a limit', '#stopOnLoss', [2]],
  ['a raise', '#lossIncrease', [2, 4, 8]],
] as const) {
  test(`${rule} holds while the player types another one`, async () => {
    const { simulator } = play;
    const page = await play.openGame('wheel');
    await page.type(AMOUNT, '2');
    await page.click('.originals-tab:nth-child(2)');
    await page.type('#stopOnLoss', stakes.length > 1 ? '7' : '1');
    if (stakes.length > 1) {
      await selectOption(page, '#lossAction', 'increase');
      await page.type('#lossIncrease', '100');
    }
    await page.press('Enter');
    const before = simulator.ledger.bets.length;
    const end = simulator.misbehave({ on: 'wheel', drawn: 4, times: Infinity });
    await page.type(half, '');
    await page.run(() => document.querySelector<HTMLElement>('.dice-start-button')!.click());
    await page.waitFor(() =>
      document.querySelector('.originals-status')?.textContent?.startsWith('Stop on Loss reached.'),
    );
    end();
    const booked = simulator.ledger.bets.slice(before).map(({ amount }) => Number(amount));
    assert.deepEqual(booked, stakes);
  });
}
