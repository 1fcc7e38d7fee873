import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { closeBrowser, openPage, type ViewHandle } from '../../practice/harness.ts';
import { says, selectOption } from '../../practice/sample.ts';
import type { sit } from '../../src/window/games/kit/loops/test-table.ts';
import type { BetLimit } from '../../src/window/panels/bet-limit.ts';

declare global {
  /** The shared controls, as a game uses them. */
  var controls: {
    offer(multipliers: number[]): void;
    count(): number;
    rule(): string;
    pressed: number[];
  };
  var betLimit: BetLimit;
  var table: ReturnType<typeof sit>['table'];
  var callOff: () => Error;
  var results: { add(count: number): void; mark(place: number): void; begin(): void };
}

let page: ViewHandle;
before(async () => {
  page = await openPage({
    html: '<main id="place" class="originals-card"></main>',
    styles: ['game.css', 'controls.css'],
    script: `
      import { element } from './src/window/dom.ts';
      import { createButtonBoard } from './src/window/games/kit/controls/button-board.ts';
      import { numberInput } from './src/window/games/kit/controls/fields.ts';
      import { createMultiplierChips, createMultiplierStop } from './src/window/games/kit/controls/multiplier-stop.ts';
      import { createRoundSelect } from './src/window/games/kit/controls/round-select.ts';
      import { addScaleButtons } from './src/window/games/kit/controls/scale-buttons.ts';

      const rounds = createRoundSelect({ id: 'rounds', caption: (count) => 'Round ' + count });
      const stop = createMultiplierStop({ ids: { target: 'target', exact: 'exact', minimum: 'minimum' } });
      const chips = createMultiplierChips(stop, { label: 'Multipliers', chipClass: 'chip' });
      chips.show([{ multiplier: 1.5, more: '35%' }, { multiplier: 1200, color: '#ff9a3d' }]);
      const amount = numberInput({ id: 'amount', value: 1 });
      const pressed = [];
      const cells = Array.from({ length: 6 }, (_, i) => element('button', { class: 'button' }, String(i + 1)));
      const press = (index) => pressed.push(index);
      const board = createButtonBoard({ class: 'six', label: 'Six', columns: 3, cells, press });
      document.querySelector('#place').append(rounds.select, ...stop.rows, chips.element, amount, board);
      addScaleButtons(amount, 'base bet');
      globalThis.controls = {
        pressed,
        offer: rounds.offer,
        count: () => rounds.count,
        rule: () => JSON.stringify(stop.rule()),
      };`,
  });
});
after(closeBrowser);

test('a new difficulty keeps the selected round if it has it, and otherwise selects its last round', async () => {
  const offer = (multipliers: number[]) =>
    page.run((list) => {
      controls.offer(list);
      const texts = [...document.querySelectorAll('#rounds option')].map(({ textContent }) => textContent);
      return { count: controls.count(), last: texts.at(-1) };
    }, multipliers);
  assert.deepEqual(await offer([1.4, 2, 5649504.98]), { count: 1, last: 'Round 3 - 5,649,504.98x' });
  await page.run(() => {
    document.querySelector<HTMLSelectElement>('#rounds')!.value = '3';
  });
  assert.deepEqual(await offer([1, 2, 3, 4]), { count: 3, last: 'Round 4 - 4.00x' });
  assert.deepEqual(await offer([1, 16.08]), { count: 2, last: 'Round 2 - 16.08x' });
});

test('turning on a multiplier stop asks for the multiplier, and clicking a chip enters it', async () => {
  const rule = () => page.run(() => JSON.parse(controls.rule()));
  await page.click('#exact');
  assert.equal(await page.text('.field-refusal'), 'Enter the multiplier to stop at.');
  await page.click('.chip[data-multiplier="1200"]');
  assert.deepEqual(await rule(), { mode: 'exact', target: 1200 });
  assert.equal(await page.run(() => document.querySelector('.field-refusal')), null);
  assert.equal(await page.text('.chip[aria-pressed="true"]'), '1200.00x');
  await page.click('#minimum');
  await page.type('#target', '1,5');
  await page.press('Enter');
  assert.deepEqual(await rule(), { mode: 'minimum', target: 1.5 });
  assert.equal(await page.run(() => document.querySelector<HTMLInputElement>('#exact')!.checked), false);
});

test('½ and 2× scale an amount, and arrow keys walk over a board', async () => {
  const amount = () => page.run(() => document.querySelector<HTMLInputElement>('#amount')!.value);
  await page.click('[aria-label="Halve base bet"]');
  assert.equal(await amount(), '0.5');
  await page.type('#amount', '0.00000001');
  await page.click('[aria-label="Double base bet"]');
  assert.equal(await amount(), '0.00000002');
  await page.click('.six > :first-child');
  for (const key of ['ArrowDown', 'ArrowRight', 'ArrowRight', 'ArrowRight', 'Enter']) await page.press(key);
  assert.deepEqual(await page.run(() => controls.pressed), [0, 5]);
});

test('bars marks a multiplier that its tiles cannot pay, and clears its error when tiles are picked', async () => {
  const game = await openPage({
    script: `
      import { game } from './src/window/games/bars/bars.game.ts';
      import { sit } from './src/window/games/kit/loops/test-table.ts';
      game.mount(document.body, sit().desk);`,
  });
  const marked = () => game.run(() => document.querySelector('.field-refusal')?.textContent);
  const status = () => game.run(() => document.querySelector('.originals-status')!.textContent);
  await game.type('.dice-basic-controls input', '1');
  await game.click('.dice-start-button');
  assert.equal(await status(), 'Pick one to five tiles.');
  for (const tile of [4, 2]) await game.click(`#barsTile${tile}`);
  assert.equal(await status(), '');

  await game.click('.bars-multiplier[data-multiplier="0.75"]');
  await game.click('#barsStopTarget');
  assert.equal(await marked(), undefined);
  await game.click('#barsTile7');
  assert.equal(await marked(), 'No result can meet this.');
  // All tiles together pay at most nine times the stake.
  await game.click('#barsStopAtLeast');
  for (const [target, why] of [
    ['9', undefined],
    ['9.01', 'No result can meet this.'],
  ] as const) {
    await game.type('#barsTarget', target);
    await game.press('Enter');
    assert.equal(await marked(), why);
  }
});

test('in the other games, a stop rule that no result can meet is also marked while it is on', async () => {
  for (const [game, boxes, field, met, never] of [
    ['tarot/tarot', ['#tarotStopTotal'], '#tarotTotalTarget', '20', '20.01'],
    ['packs/packs', ['#packStopCardMultiplier'], '#packCardMultiplier', '10000', '10001'],
    ['packs/packs', ['#packStopTotalMultiplier'], '#packTotalMultiplier', '50000', '50001'],
    ['mines/mines', [], '#minesStopPayout', '1.13', '1.14'],
    ['snake/snake', ['#snakeAutoTarget'], '#snakeTarget', '2', '2.01'],
    ['plinko/plinko', ['#plinkoStopOnTarget', '#plinkoUseSide'], '#plinkoTarget', '1', '0.5'],
  ] as const) {
    const window = await openPage({
      script: `
        import { game } from './src/window/games/${game}.game.ts';
        import { sit } from './src/window/games/kit/loops/test-table.ts';
        game.mount(document.body, sit().desk);`,
    });
    for (const box of boxes) await window.click(box);
    const enter = async (text: string) => {
      if (game === 'plinko/plinko') await selectOption(window, field, text);
      else await window.type(field, text);
      await window.press('Enter');
      return window.run(() => document.querySelector('.field-refusal')?.textContent);
    };
    assert.deepEqual([await enter(met), await enter(never)], [undefined, 'No result can meet this.'], field);
    if (!boxes[0]) continue;
    await window.click(boxes[0]);
    assert.equal(await window.run(() => document.querySelector('.field-refusal')), null, `${field} is off`);
  }
});

test('limbo removes its error message when the target is corrected', async () => {
  const limbo = await openPage({
    script: `
      import { game } from './src/window/games/limbo/limbo.game.ts';
      import { sit } from './src/window/games/kit/loops/test-table.ts';
      game.mount(document.body, sit().desk);`,
  });
  await limbo.type('#limboTarget', '1');
  await limbo.click('.dice-start-button');
  await says(limbo, 'Enter a target greater than 1');
  await limbo.type('#limboTarget', '2');
  await limbo.press('Enter');
  assert.equal(await limbo.text('.originals-status'), '');
});

test('if bets have to wait for long, the window says what they wait for', async () => {
  const game = await openPage({
    script: `
      import { game } from './src/window/games/dice/dice.game.ts';
      import { sit } from './src/window/games/kit/loops/test-table.ts';
      // Each period passes in a moment.
      const every = (_, tick) => { const timer = setInterval(tick, 20); return () => clearInterval(timer); };
      globalThis.obstacle = null;
      game.mount(document.body, { ...sit().desk, every, whatHoldsBetsUp: () => obstacle }).start(() => 1);
    `,
  });
  for (const [obstacle, text] of [
    ['seed', 'Bets wait for a new seed.'],
    ['computer', 'The computer is busy.'],
    ['casino', 'The casino cannot be reached.'],
    [null, 'The casino does not answer. Bets without an answer: '],
  ] as const) {
    await game.run((next) => void Object.assign(globalThis, { obstacle: next }), obstacle);
    await says(game, text);
  }
});

test('after the last late answer, the window shows again why the run has ended', async () => {
  const game = await openPage({
    script: `
      import { stakeRequestNotSent } from './src/common/fate.ts';
      import { game } from './src/window/games/wheel/wheel.game.ts';
      import { sit } from './src/window/games/kit/loops/test-table.ts';
      const every = (_, tick) => { const timer = setInterval(tick, 20); return () => clearInterval(timer); };
      const { table, desk } = sit();
      game.mount(document.body, { ...desk, every }).start(() => 1);
      Object.assign(globalThis, { table, callOff: () => stakeRequestNotSent('Too late.') });
    `,
  });
  await game.waitFor(() => table.bets.length > 2);
  await game.run(() => table.bets[0]!.fail());
  await says(game, 'The casino does not answer. Bets without an answer: ');
  await game.run(() => void Promise.all(table.bets.map((bet) => bet.fail(callOff()))));
  await says(game, 'Wheel request failed. Stopped.');
});

test('Stop appears in the place of Start, even if the choices are locked during the run', async () => {
  const game = await openPage({
    styles: ['game.css', 'controls.css'],
    script: `
      import { game } from './src/window/games/dice/dice.game.ts';
      import { sit } from './src/window/games/kit/loops/test-table.ts';
      game.mount(document.body, sit().desk);`,
  });
  const top = () => game.run(() => document.querySelector('.dice-start-button')!.getBoundingClientRect().top);
  const start = await top();
  await game.type('.dice-basic-controls input', '1');
  await game.click('.dice-start-button');
  await game.waitFor(() => document.querySelector('[data-run="running"] .held-controls:disabled'));
  assert.equal(await top(), start);
});

test('a large amount widens its column in the header and in every row', async () => {
  const results = await openPage({
    styles: ['game.css', 'results.css'],
    script: `
      import { createScreen } from './src/window/games/kit/screen.ts';
      import { sit } from './src/window/games/kit/loops/test-table.ts';
      const screen = createScreen(document.body, sit().desk, { id: 'any', columns: ['BetId', 'One', 'Two', 'Three', 'Bet Size', 'Payout'] });
      for (const [bet, payout] of [['1.00000000', '0.00000000'], ['1234567.00000000', '2469134.00000000']]) {
        screen.addRow({ betId: 'one', look: 'win', cells: ['1', '2', '3', bet + ' DOGE', payout + ' DOGE'], data: {} });
      }`,
  });
  await results.waitFor(() => document.querySelectorAll('.originals-results-row').length === 2);
  const { rights, isCut } = await results.run(() => {
    const lines = [...document.querySelectorAll('.originals-results-header, .originals-results-row')];
    return {
      rights: lines.map((line) => Math.round(line.children[2]!.getBoundingClientRect().right)),
      isCut: lines.some(({ children }) =>
        [...children].slice(-2).some((amount) => amount.scrollWidth > amount.clientWidth),
      ),
    };
  });
  assert.equal(new Set(rights).size, 1, `The columns end at ${rights}`);
  assert.equal(isCut, false);
});

test('with an extra column, each row stays on one line, and its cells stay below their titles', async () => {
  const results = await openPage({
    styles: ['game.css', 'results.css', 'games/dice.css'],
    script: `
      import { createScreen } from './src/window/games/kit/screen.ts';
      import { sit } from './src/window/games/kit/loops/test-table.ts';
      const columns = ['BetId', 'Bet Size', 'Roll', 'Chance', 'Multiplier', 'Payout'];
      const cells = ['1.00000000 USDT', '50.51 (2.00x)', '49.5%', '2.00x', '2.00000000 USDT'];
      createScreen(document.body, sit().desk, { id: 'dice', gridClass: 'dice-results-grid', columns })
        .addRow({ betId: 'casino:644379993', look: 'win', cells, data: {} });`,
  });
  await results.waitFor(() => document.querySelector('.originals-results-row'));
  for (const width of [420, 640, 1300]) {
    await results.resize({ width, height: 900 });
    const [titles, cells] = await results.run(() =>
      [...document.querySelectorAll('.originals-results-header, .originals-results-row')].map((line) =>
        [...line.children].map((cell) => {
          const { right, top } = cell.getBoundingClientRect();
          const isBelow = top >= line.firstElementChild!.getBoundingClientRect().bottom;
          return `${cell.getAttribute('data-column')} ${isBelow ? 'below' : Math.round(right)}`;
        }),
      ),
    );
    assert.deepEqual(cells, titles);
    assert.doesNotMatch(String(cells), /below/);
  }
});

test('a bet ID rule that no number can meet is marked', async () => {
  const card = await openPage({
    styles: ['controls.css', 'panels.css'],
    script: `
      import { createRhPanel } from './src/window/panels/rh-panel.ts';
      createRhPanel({ params: {} });`,
  });
  const refused = () =>
    card.run(() => Array.from(document.querySelectorAll('.rh-input[aria-invalid="true"]'), ({ id }) => id));
  await card.click('.rh-switch');
  await card.type('#rhEndsRangesInput', '300 - 350');
  await card.click('#rhEndsRangesCheck');
  await card.click('#rhEndsCheck');
  assert.deepEqual(await refused(), ['rhEndsInput', 'rhEndsRangesInput']);
  await card.type('#rhEndsRangesInput', '300-350');
  await card.click('#rhLast3Check');
  await card.type('#rhLast3Input', '1234');
  await card.press('Enter');
  assert.deepEqual(await refused(), ['rhLast3Input']);
  await card.type('#rhLast3Input', '1234, 7');
  await card.press('Enter');
  assert.deepEqual(await refused(), []);
});

test('a bet count typed during a run starts anew, even if it is the same number as before', async () => {
  const card = await openPage({
    script: `
      import { createBetLimit } from './src/window/panels/bet-limit.ts';
      globalThis.betLimit = createBetLimit();`,
  });
  const type = async (count: string) => {
    await card.type('#betLimitInput', count);
    await card.press('Enter');
  };
  await type('5');
  await card.run(() => betLimit.reset());
  await card.click('#betLimitInput');
  await card.run(() => void betLimit.consume());
  await type('5');
  assert.equal(await card.run(() => betLimit.getCount()), 5);
  // These are full-width digits. If they were read as 0, there would be no limit.
  await type('１２');
  assert.equal(await card.run(() => betLimit.getLimit()), 12);
});

test('only 0 or an empty field means no limit, and a run does not start with an invalid bet count', async () => {
  const WRONG = 'Enter a whole number of bets, or 0 for no limit.';
  for (const game of ['dice/dice', 'blackjack/blackjack']) {
    const window = await openPage({
      script: `
        import { game } from './src/window/games/${game}.game.ts';
        import { sit } from './src/window/games/kit/loops/test-table.ts';
        game.mount(document.body, sit().desk);`,
    });
    for (const [typed, shown, state, refusal] of [
      ['-3', '-3', 'no limit', WRONG],
      ['0', '0', 'no limit', ''],
      ['abc', 'abc', 'no limit', WRONG],
      ['', '0', 'no limit', ''],
      ['12abc', '12', 'per run', ''],
      ['-3', '12', 'per run', `${WRONG} The last count still holds.`],
      ['0', '0', 'no limit', ''],
      ['0.5', '0.5', 'no limit', WRONG],
    ] as const) {
      await window.type('#betLimitInput', typed);
      await window.press('Enter');
      const now = await window.run(() => [
        document.querySelector<HTMLInputElement>('#betLimitInput')!.value,
        document.querySelector('.bet-limit-state')!.textContent,
        document.querySelector('.bet-limit-panel .field-refusal')?.textContent ?? '',
      ]);
      assert.deepEqual(now, [shown, state, refusal], typed);
    }
    await window.click('.dice-start-button');
    assert.equal(await window.text('.originals-status'), WRONG);
    await window.type('#betLimitInput', '3');
    await window.press('Enter');
    assert.equal(await window.text('.originals-status'), '');
  }
});

test('the player can drag the controls wider, and the drag ends if the window becomes too narrow', async () => {
  const game = await openPage({
    html: '<main><div class="originals-layout"><div></div><div class="originals-right">Controls</div></div></main>',
    styles: ['game.css', 'panels.css'],
    script: `
      import { mountSidebar } from './src/window/panels/sidebar.ts';
      mountSidebar(document.querySelector('main'));`,
  });
  const widths = () =>
    game.run(() => [
      document.querySelector<HTMLElement>('.originals-right')!.offsetWidth,
      Number(localStorage.getItem('vornOriginalsSidebarWidth')),
    ]);
  await game.drag('.vorn-sidebar-handle', -50);
  assert.deepEqual(await widths(), [370, 370]);
  await game.press('ArrowRight');
  assert.deepEqual(await widths(), [360, 360]);

  await game.run(() => {
    const press = new PointerEvent('pointerdown', { pointerId: 1, clientX: 900 });
    document.querySelector('.vorn-sidebar-handle')!.dispatchEvent(press);
  });
  await game.waitFor(() => document.body.matches('.vorn-sidebar-dragging'));
  await game.resize({ width: 800, height: 900 });
  await game.waitFor(() => !document.body.matches('.vorn-sidebar-dragging'));
});

test('the row that has stopped a run stays visible until the next run, however old it is', async () => {
  const table = await openPage({
    html: '<style>#resultsBody { height: 200px }</style><main></main>',
    styles: ['game.css', 'results.css'],
    script: `
      import { createResultTable } from './src/window/games/kit/result-table.ts';
      const table = createResultTable({ columns: ['BetId', 'Payout'], maxRows: 10 }, (draw) => draw());
      document.querySelector('main').append(table.element);
      const rows = [];
      const add = (count) => {
        while (count--) rows.push(table.add({ betId: String(rows.length), look: 'loss', cells: ['0'], data: {} }));
      };
      globalThis.results = { add, mark: (place) => rows[place].markStop(), begin: table.showLatest };`,
  });
  const seen = () =>
    table.run(() => {
      const body = document.querySelector('#resultsBody')!;
      const { top, bottom } = body.getBoundingClientRect();
      const inSight = [...body.children].filter((row) => {
        const place = row.getBoundingClientRect();
        return place.top >= top - 1 && place.bottom <= bottom + 1;
      });
      return inSight.map(({ firstChild }) => Number(firstChild!.textContent));
    });
  await table.run(() => {
    results.add(30);
    results.mark(3);
  });
  assert.equal((await seen()).at(-1), 3);
  await table.run(() => results.add(5));
  assert.equal((await seen()).at(-1), 3);
  await table.run(() => {
    results.begin();
    results.add(1);
  });
  const now = await seen();
  assert.deepEqual([now[0], now.includes(3)], [35, false]);
});
