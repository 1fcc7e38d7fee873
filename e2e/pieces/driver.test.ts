/*
 * Mounts games in a browser page at a test table and plays each through its driver. A test hands
 * settings to the driver, starts it with a fixed stake, lets a period pass and compares the body
 * of the latest bet with what the table of games expects. The tests run in Node, while the
 * callbacks given to page.run run in the page, so values go in as arguments and come back as
 * results. The page script leaves the driver and passPeriod as globals, which is how later
 * callbacks reach the mounted game.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { closeBrowser, openPage } from '../../practice/harness.ts';
import type { Json } from '../../src/common/json.ts';
import type { GameDriver, Settings } from '../../src/window/games/kit/driver.ts';

after(closeBrowser);

declare global {
  var driver: GameDriver;
  /** Lets a period pass, and returns the body of its bet. */
  var passPeriod: () => Promise<Json>;
}

/**
 * One game of the table: the settings to apply, the part of the bet that must follow from them,
 * and a setting to refuse.
 */
interface Case {
  /**
   * The path below src/window/games without the ending .game.ts. mountGame puts it into an import.
   */
  readonly record: string;
  readonly wanted: Settings;
  /** The fields that the bet must have, at a stake of 0.3. */
  readonly sent: Readonly<Record<string, Json>>;
  /**
   * Holds a single key, because the test expects apply to return exactly that name.
   */
  readonly refused?: Settings;
}

/**
 * The settings count from 1 where some bets count from 0: keno numbers 3 and 9 are sent as 2 and
 * 8, and dragontower columns 2, 1, 2 as eggs 1, 0, 1. Mines fields go out unchanged. At the
 * tables, the stake is shared in proportion to the chips: 1 and 2 USD at a stake of 0.3 become 0.1
 * and 0.2. The refused difficulty "constructor" is a name that plain objects inherit, so a simple
 * lookup by key would find something under it.
 */
const GAMES: Readonly<Record<string, Case>> = {
  dice: {
    record: 'dice/dice',
    wanted: { condition: 'below', target: 25, stopOnTarget: true },
    sent: { amount: 0.3, condition: 'below', target: 25 },
    refused: { target: 100 },
  },
  primedice: {
    record: 'primedice/primedice',
    wanted: { condition: 'rollBetween', target1: 10, target2: 30 },
    sent: { amount: 0.3, condition: 'rollBetween', target1: 10, target2: 30 },
    refused: { condition: 'rollAround' },
  },
  limbo: {
    record: 'limbo/limbo',
    wanted: { multiplier: 3.5, stopOnTarget: false },
    sent: { amount: 0.3, multiplierTarget: 3.5 },
    refused: { multiplier: 0.5 },
  },
  plinko: {
    record: 'plinko/plinko',
    wanted: { risk: 'high', rows: 8 },
    sent: { amount: 0.3, risk: 'high', rows: 8 },
    refused: { rows: 7 },
  },
  keno: {
    record: 'keno/keno',
    wanted: { risk: 'high', numbers: [3, 9] },
    sent: { amount: 0.3, risk: 'high', numbers: [2, 8] },
    refused: { numbers: [41] },
  },
  wheel: {
    record: 'wheel/wheel',
    wanted: { risk: 'high', segments: 50, stopMultiplier: 49.5, stopExact: true },
    sent: { amount: 0.3, risk: 'high', segments: 50 },
    refused: { segments: 11 },
  },
  blackjack: {
    record: 'blackjack/blackjack',
    wanted: { strategy: 'optimal', double: '10or11', stopWin: true },
    sent: { amount: 0.3 },
    refused: { strategy: 'luck' },
  },
  mines: {
    record: 'mines/mines',
    wanted: { mines: 5, fields: [7, 2], stopPayout: 1.5 },
    sent: { amount: 0.3, minesCount: 5, fields: [7, 2] },
    refused: { fields: [25] },
  },
  dragontower: {
    record: 'dragontower/dragontower',
    wanted: { difficulty: 'hard', columns: [2, 1, 2], rounds: 3, stopOnHit: false },
    sent: { amount: 0.3, difficulty: 'hard', eggs: [1, 0, 1] },
    refused: { difficulty: 'constructor' },
  },
  pump: {
    record: 'pump/pump',
    wanted: { difficulty: 'expert', rounds: 15, stopOnHit: false },
    sent: { amount: 0.3, difficulty: 'expert', round: 15 },
    refused: { rounds: 16 },
  },
  rockpaperscissors: {
    record: 'patterns/rockpaperscissors',
    wanted: {
      pattern: ['rock', 'scissors'],
      rounds: 2,
      winCountGoal: '{"counts":{"rock":1},"order":null,"allowDraws":true}',
      stopWinCounts: true,
      stopOnWin: false,
    },
    sent: { amount: 0.3, guesses: ['rock', 'scissors'] },
    refused: { pattern: ['rock', 'lizard'] },
  },
  moles: {
    record: 'moles/moles',
    wanted: { moles: 4, picks: [3, 3, 7], rounds: 3, stopOnTargetHit: true },
    sent: { amount: 0.3, molesCount: 4, picks: [2, 2, 6] },
    refused: { picks: [8] },
  },
  drill: {
    record: 'drill/drill',
    wanted: {
      pick: 3,
      multiplier: 12.5,
      stopOnHit: true,
      stopOnResult: true,
      resultMode: 'range',
      resultMin: 3,
      resultMax: 4,
    },
    sent: { amount: 0.3, pick: 3, target: 12.5 },
    refused: { multiplier: 0 },
  },
  hilo: {
    record: 'hilo/hilo',
    wanted: { way: 'opened', startRank: '9', startSuit: 'S', openedCards: 4, openedColor: 'red' },
    sent: { amount: 0.3, startCard: { suit: 'H', rank: '9' } },
    refused: { way: 'guessing' },
  },
  snake: {
    record: 'snake/snake',
    wanted: {
      autoTarget: false,
      difficulty: 'hard',
      rolls: 4,
      target: 18,
      stopOnHit: false,
      stopExact: false,
    },
    sent: { amount: 0.3, difficulty: 'hard', rollCount: 4 },
    refused: { difficulty: 'harder' },
  },
  samurai: {
    record: 'slots/samurai',
    wanted: { stopPayout: 5 },
    sent: { amount: 0.3, currency: 'btc' },
    refused: { stopPayout: -1 },
  },
  scarab: {
    record: 'slots/scarab',
    wanted: { lines: 20, stopPayout: 5 },
    sent: { amount: 0.3, lines: 20 },
    refused: { lines: 21 },
  },
  roulette: {
    record: 'tables/roulette',
    wanted: {
      chips: [
        { group: 'numbers', value: 'number7', usd: 1 },
        // A script may write the fields in any order.
        { value: 'colorRed', usd: 2, group: 'colors' },
      ],
      stopToWin: true,
    },
    sent: {
      numbers: [{ value: 'number7', amount: 0.1 }],
      colors: [{ value: 'colorRed', amount: 0.2 }],
    },
    refused: { chips: [{ group: 'numbers', value: 'colorRed', usd: 1 }] },
  },
  baccarat: {
    record: 'tables/baccarat',
    wanted: {
      chips: [
        { value: 'tie', usd: 1 },
        { value: 'player', usd: 2 },
      ],
      stopToWin: true,
    },
    sent: { tie: 0.1, player: 0.2, banker: 0 },
    refused: { chips: [{ value: 'bank', usd: 1 }] },
  },
};

/**
 * The record is filled in on the Node side, before the page sees the script. In the page,
 * passPeriod ticks the table and then waits for one timer turn, so that work queued by the tick
 * can finish before the last bet is read. Without a bet it returns null, since undefined is no
 * JSON value.
 */
const mountGame = (record: string) =>
  openPage({
    script: `
      import { game } from './src/window/games/${record}.game.ts';
      import { sit } from './src/window/games/kit/loops/test-table.ts';
      const { table, desk } = sit();
      globalThis.driver = game.mount(document.body, desk);
      globalThis.passPeriod = async () => {
        table.tick();
        await new Promise((resolve) => setTimeout(resolve));
        return table.bets.at(-1)?.body ?? null;
      };
    `,
  });

// Each game gets its own test and its own page, so no setting or running bet carries over to the
// next game.
for (const [name, { record, wanted, sent, refused = {} }] of Object.entries(GAMES)) {
  test(`${name}: a driver sets the game, names a refused setting, and bets the given stake`, async () => {
    const page = await mountGame(record);
    // Null means that the game took all the settings.
    assert.equal(await page.run((settings) => driver.apply(settings), wanted), null);
    assert.equal(await page.run((settings) => driver.apply(settings), refused), Object.keys(refused)[0]);
    // Applied again after the refusal, so that the bet below is made from the wanted settings
    // whatever the refused call left behind.
    assert.equal(await page.run((settings) => driver.apply(settings), wanted), null);
    // The stake is passed as a function, which stays in the page with the driver.
    assert.ok(await page.run(() => driver.start(() => 0.3)));
    assert.equal(await page.run(() => driver.state), 'running');
    const request = (await page.run(() => passPeriod())) as Settings;
    // Some games send their fields inside "variables", others at the top of the body. Both forms
    // are reduced to the object that holds the fields.
    const body = (request.variables ?? request) as Settings;
    // Only the expected keys are compared, so a bet may carry further fields. A missing key is
    // read as undefined and fails the strict comparison.
    const found = Object.fromEntries(Object.keys(sent).map((key) => [key, body[key]]));
    assert.deepEqual(found, sent);
    await page.run(() => driver.stop());
    // Asks only that the driver is no longer running, and leaves open which other state it is in.
    assert.notEqual(await page.run(() => driver.state), 'running');
    assert.deepEqual(page.problems, []);
  });
}

// The value goes from 0 to 5 and back to 0, because the rule must also disappear again on a game
// that already had one.
test('a slot has a stop rule only while its stop multiplier is above 0', async () => {
  for (const record of ['slots/samurai', 'slots/scarab']) {
    const page = await mountGame(record);
    // A refused setting would also give false here, so the true for 5 proves both that it was
    // taken and that it made a rule.
    const hasRules = (stopPayout: number) =>
      page.run((settings) => driver.apply(settings) === null && driver.hasRules(), { stopPayout });
    assert.deepEqual([await hasRules(0), await hasRules(5), await hasRules(0)], [false, true, false], record);
  }
});

test('showing a stake replaces an amount that the player is typing', async () => {
  const page = await mountGame('dice/dice');
  // The selector matches the first input of the dice controls, for typing and for reading alike.
  const amount = '.dice-basic-controls input';
  await page.type(amount, '7');
  await page.run(() => driver.showStake(0.3));
  // The browser takes the focus from the field at the next frame.
  await page.waitFor(() => document.activeElement === document.body);
  // Compared as a number, so that the way the field writes 0.3 does not matter.
  assert.equal(
    await page.run((field) => Number(document.querySelector<HTMLInputElement>(field)!.value), amount),
    0.3,
  );
});
