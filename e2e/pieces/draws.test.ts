import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { closeBrowser, openPage } from '../../practice/harness.ts';
import type { Json } from '../../src/common/json.ts';
import type { GameDriver, Settings } from '../../src/window/games/kit/driver.ts';
import type { sit } from '../../src/window/games/kit/loops/test-table.ts';

after(closeBrowser);

declare global {
  var driver: GameDriver;
  var table: ReturnType<typeof sit>['table'];
  /** Lets a period pass and answers its bet. Returns the body of the request. */
  var playBet: (answerKey: string, bet: object) => Promise<Json>;
}

const openGame = (
  name: string,
  { folder = name, styles = [] }: { readonly folder?: string; readonly styles?: readonly string[] } = {},
) =>
  openPage({
    styles,
    script: `
      import { game } from './src/window/games/${folder}/${name}.game.ts';
      import { sit } from './src/window/games/kit/loops/test-table.ts';
      const { table, desk } = sit();
      globalThis.table = table;
      globalThis.driver = game.mount(document.body, desk);
      const settled = { active: false, amount: 1, payout: 1, payoutMultiplier: 1, currency: 'btc' };
      globalThis.playBet = async (answerKey, bet) => {
        table.tick();
        await new Promise((resolve) => setTimeout(resolve));
        const { body, answer } = table.bets.at(-1);
        const id = 'bet-' + table.bets.length;
        await answer({ ok: true, status: 200, body: { [answerKey]: { ...settled, id, ...bet } } });
        return body;
      };
    `,
  });
const said = () => document.querySelector('.originals-status')?.textContent;

test('darts: a new difficulty keeps the stop multiplier, or takes the highest if it does not have it', async () => {
  const page = await openGame('darts');
  const choose = (settings: Parameters<GameDriver['apply']>[0]) =>
    page.run((wanted) => driver.apply(wanted), settings);
  assert.deepEqual(await page.run(() => driver.read()), {
    difficulty: 'easy',
    stopMultiplier: 8.5,
    stopExact: true,
    stopMinimum: false,
  });
  for (const [from, target, to, then] of [
    ['easy', 0.5, 'hard', 0.5],
    ['easy', 1.5, 'medium', 16],
  ] as const) {
    assert.equal(await choose({ difficulty: from, stopMultiplier: target }), null);
    assert.equal(await choose({ difficulty: to }), null);
    assert.equal(await page.run(() => driver.read().stopMultiplier), then);
  }
});

test('diamonds: a run does not begin with a stop that has no multiplier', async () => {
  const page = await openGame('diamonds');
  await page.run(() => driver.apply({ stopExact: true }));
  assert.equal(await page.run(() => driver.start(() => 1)), false);
  await page.click('.diamonds-mult-row[data-multiplier="0"]');
  assert.equal(await page.run(() => driver.start(() => 1)), false);
  assert.equal(await page.text('.field-refusal'), 'Enter a multiplier above 0 to stop at.');
  await page.click('.diamonds-mult-row[data-multiplier="0.1"]');
  assert.equal(
    await page.run(() => document.querySelector<HTMLInputElement>('#diamondsStopMultiplier')!.value),
    '0.10',
  );
  assert.equal(await page.run(() => driver.start(() => 1)), true);
});

test('diamonds: falling gems do not cover the last results', async () => {
  const page = await openGame('diamonds', { styles: ['game.css', 'results.css', 'games/diamonds.css'] });
  await page.run(() => driver.start(() => 1));
  const isOverResults = await page.run(
    async (state) => {
      await playBet('diamondsBet', { state });
      await table.clock.pass(1000);
      const stand = document.querySelector('.diamond-stand')!;
      const results = document.querySelector('.roll-history')!.getBoundingClientRect();
      const { left, width } = stand.getBoundingClientRect();
      const fall = stand.firstElementChild!.getAnimations()[0]!;
      fall.pause();
      return [0.1, 0.2, 0.3].map((part) => {
        fall.currentTime = part * Number(fall.effect!.getComputedTiming().duration);
        const found = document.elementFromPoint(left + width / 2, results.top + results.height / 2);
        return stand.contains(found);
      });
    },
    { hand: ['blue', 'blue', 'green', 'red', 'cyan'] },
  );
  assert.deepEqual(isOverResults, [false, false, false]);
});

test('diamonds: a result is read aloud with the colors that the player sees', async () => {
  const page = await openGame('diamonds');
  await page.run(() => driver.start(() => 1));
  const state = { hand: ['orange', 'orange', 'blue', 'red', 'cyan'] };
  await page.run((bet) => playBet('diamondsBet', bet), { state, payoutMultiplier: 0.1 });
  await page.run(() => table.clock.pass(1000));
  const label = await page.run(() => document.querySelector('.diamonds-stands')!.ariaLabel);
  assert.equal(label, 'Pink, Pink, Blue, Red, Cyan: 0.10x');
});

test('wheel: the multipliers below the wheel can still be clicked after it has turned', async () => {
  const page = await openGame('wheel', { styles: ['game.css', 'games/wheel.css'] });
  await page.run(() => driver.start(() => 1));
  await page.run(
    async (state) => {
      await playBet('wheelSpin', { state });
      await table.clock.pass(1000);
      for (const turn of document.getAnimations()) turn.finish();
    },
    { risk: 'low', segments: 10, result: 1 },
  );
  await page.click('.wheel-odds[data-multiplier="1.2"]');
  assert.equal(await page.run(() => driver.read().stopMultiplier), 1.2);
});

test('tarot: Start refuses a target card that the difficulty does not have', async () => {
  const page = await openGame('tarot');
  const wanted = { difficulty: 'easy', stopCard: true, position: 'middle' };
  assert.equal(await page.run((settings) => driver.apply(settings), wanted), null);
  await page.run(() => {
    document.querySelector<HTMLSelectElement>('#tarotCardTarget')!.value = '24';
  });
  assert.equal(await page.run(() => driver.start(() => 1)), false);
  assert.equal(await page.run(said), 'Check amount, difficulty and stop settings.');
  assert.equal(await page.run(() => driver.apply({ difficulty: 'hard', cardTarget: 24 })), null);
  assert.equal(await page.run(() => driver.start(() => 1)), true);
});

const TIES = [
  {
    game: 'rockpaperscissors',
    folder: 'patterns',
    answer: 'rockPaperScissorsBet',
    bet: { payout: 0.98, payoutMultiplier: 0.98, state: { rounds: ['paper'], playerRounds: ['paper'] } },
  },
  {
    game: 'drill',
    settings: { pick: 1, multiplier: 1 },
    answer: 'drillBet',
    bet: { state: { drillResults: [{ drillNumber: 1, multiplier: 3 }] } },
  },
] as const;

for (const { game, answer, bet, ...more } of TIES) {
  test(`${game}: a draw neither ends the run nor changes the stake`, async () => {
    const { folder, settings }: { folder?: string; settings?: Settings } = more;
    const page = await openGame(game, { folder });
    await page.run((wanted) => driver.apply(wanted), settings ?? {});
    await page.type('.dice-basic-controls input.number', '1');
    await page.click('.originals-tab:nth-child(2)');
    await page.run(() => {
      table.isAdvanced = true;
      for (const id of ['winAction', 'lossAction']) {
        document.querySelector<HTMLSelectElement>(`#${id}`)!.value = 'increase';
      }
    });
    for (const field of ['#winIncrease', '#lossIncrease']) await page.type(field, '100');
    await page.click('.dice-start-button');
    const stakes: unknown[] = [];
    for (let i = 0; i < 3; i++) {
      const body = await page.run((key, settled) => playBet(key, settled), answer, bet);
      stakes.push((body as Settings).amount);
    }
    assert.deepEqual([stakes, await page.run(() => driver.state)], [[1, 1, 1], 'running']);
  });
}

test('chicken: a win ends the run, even if the answer does not name the lane with the car', async () => {
  const page = await openGame('chicken');
  await page.type('.dice-basic-controls input.number', '1');
  await page.click('.dice-start-button');
  await page.run((bet) => playBet('chickenBet', bet), { payout: 2, payoutMultiplier: 2 });
  assert.equal(await page.run(said), 'Stopped on a hit.');
});

test('pump: a multiplier in the thousands looks the same everywhere in the window', async () => {
  const page = await openGame('pump');
  await page.run(() => void driver.apply({ difficulty: 'medium', rounds: 22 }));
  await page.run(() => driver.start(() => 1));
  const state = { difficulty: 'medium', _popPoint: 23 };
  await page.run((bet) => playBet('pumpBet', bet), { payout: 2254, payoutMultiplier: 2254, state });
  await page.run(() => table.clock.pass(1000));
  const shown = await page.run(() =>
    ['#pumpBalloonText', '.originals-results-row > [data-column="Multiplier"]', '.roll-pill'].map(
      (place) => document.querySelector(place)?.textContent,
    ),
  );
  assert.deepEqual(shown, Array(3).fill('2,254.00x'));
});

test('flip: the Tab key still enters the board after fewer rounds are chosen', async () => {
  const page = await openGame('flip', { folder: 'patterns' });
  await page.run(() => driver.apply({ rounds: 8 }));
  await page.click('[data-index="8"]');
  await page.run(() => driver.apply({ rounds: 2 }));
  const places = await page.run(() =>
    [...document.querySelectorAll<HTMLElement>('.flip-cell')].map(({ tabIndex }) => tabIndex),
  );
  assert.deepEqual([...places.slice(0, 2), places[7]], [0, -1, -1]);
});

test('bars: an answer without the thirty tiles stops the run, and says that the bet was placed', async () => {
  const page = await openGame('bars');
  await page.run(() => driver.apply({ tiles: [4, 2] }));
  await page.run(() => driver.start(() => 1));
  const state = { difficulty: 'easy', tiles: [2, 4] };
  const worth = { any: { name: Array(30).fill(0.5) } };
  await page.run((bet) => playBet('barsBet', bet), { state, ...worth });
  assert.equal(await page.run(() => driver.state), 'running');
  await page.run((bet) => playBet('barsBet', bet), { state });
  assert.match((await page.run(said)) ?? '', /^Bars request failed.*was placed.*thirty tiles/);
  assert.equal(await page.run(() => driver.state), 'idle');
});

test('bars: a run shows the tiles that it bets, not those of the last result', async () => {
  const page = await openGame('bars');
  const shown = () =>
    page.run(() => [...document.querySelectorAll('.bars-cell.selected')].map(({ id }) => id));
  await page.run(() => driver.apply({ tiles: [4] }));
  await page.run(() => driver.start(() => 1));
  await page.run(() => table.tick());
  await page.click('#barsTile2');
  await page.run(async () => {
    const state = { difficulty: 'easy', tiles: [4] };
    const bet = { id: 'bet-1', active: false, amount: 1, payout: 1, payoutMultiplier: 1, currency: 'btc' };
    const body = { barsBet: { ...bet, state, any: { name: Array(30).fill(0.5) } } };
    await table.bets[0]!.answer({ ok: true, status: 200, body });
    await table.clock.pass(1000);
  });
  assert.deepEqual(await shown(), ['barsTile4']);
  await page.run(() => driver.stop());
  await page.run(() => driver.start(() => 1));
  assert.deepEqual(await shown(), ['barsTile2', 'barsTile4']);
});

test('bars: a sixth tile is refused, and leaves the last result on the board', async () => {
  const page = await openGame('bars');
  const tiles = [0, 1, 2, 3, 4];
  await page.run((picked) => void driver.apply({ tiles: picked }), tiles);
  await page.run(() => driver.start(() => 1));
  const state = { difficulty: 'easy', tiles };
  await page.run((bet) => playBet('barsBet', bet), { state, any: { name: Array(30).fill(0.3) } });
  await page.run(() => table.clock.pass(1000));
  await page.click('#barsTile9');
  assert.equal(await page.text('#barsTile9'), '0.30x');
  const picked = await page.run(() => document.querySelector('#barsTile4')!.ariaLabel);
  assert.equal(picked, 'Tile 5, 0.30x, selected');
  await page.click('#barsTile4');
  assert.equal(await page.text('#barsTile9'), '10');
});

test('packs: only a rule that is on is marked if no pack can meet it', async () => {
  const page = await openGame('packs');
  const refused = () =>
    page.run(() =>
      [...document.querySelectorAll('.pack-stop [aria-invalid="true"]')].map(({ id }) => id).join(),
    );
  const choose = (settings: Parameters<GameDriver['apply']>[0]) =>
    page.run((wanted) => void driver.apply(wanted), settings);
  for (const [settings, fields] of [
    [{ cardId: 241 }, 'packCardId'],
    [{ stopCardMultiplier: true }, 'packCardMultiplier'],
    [{ stopCardRange: true, cardRangeMin: 5, cardRangeMax: 2 }, 'packCardRangeMin'],
    [{ cardRangeMax: 5 }, ''],
  ] as const) {
    await choose(settings);
    assert.equal(await refused(), fields, JSON.stringify(settings));
  }
});

test('packs: the rules are locked only during a run, and a late pack still joins the collection', async () => {
  const page = await openGame('packs');
  const isLocked = () => page.run(() => document.querySelector('#packStopCardId')!.matches(':disabled'));
  const pack = (first: number) => {
    const ids = [0, 1, 2, 3, 4].map((more) => first + more);
    return { state: { cards: ids.map((id) => ({ id, multiplier: 0.2 })), cardsCollected: ids } };
  };
  const open = (first: number) => page.run((bet) => playBet('packsBet', bet), pack(first));
  // `driver.start` would ignore the player's stop rules.
  const start = () => page.click('.dice-start-button');
  await page.type('#packAmount', '1');
  await page.run(() => driver.apply({ stopCardId: true, cardId: 12 }));

  await start();
  assert.ok(await isLocked());
  await open(1);
  assert.ok(await isLocked());
  await open(10);
  assert.equal(await isLocked(), false, 'after a hit');

  await start();
  await page.run(() => table.tick());
  await page.run(() => driver.stop());
  assert.equal(await isLocked(), false, 'after Stop');
  await open(20);
  assert.equal(await page.text('#packsSummary'), 'Collection 15/240');
  await page.run(() => table.clock.pass(1000));
  assert.equal(await page.text('.pack-card-id'), '#20');

  await start();
  await page.run((bet) => playBet('packsBet', bet), { state: {} });
  assert.equal(await isLocked(), false, 'after an answer without cards');
});
