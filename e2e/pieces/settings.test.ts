/*
 * Applies settings by name to mounted games and compares the answer of the driver: null if it took
 * them, otherwise the name of the refused one. Unlike a test that goes on to bet, this one never
 * starts the driver, so it covers only how settings are understood. Each game has its own page,
 * and its cases run there in order on one driver.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { closeBrowser, openPage } from '../../practice/harness.ts';
import type { Json } from '../../src/common/json.ts';
import type { GameDriver } from '../../src/window/games/kit/driver.ts';

declare global {
  var driver: GameDriver;
}

/** Settings from a challenge or a script, and the one that the game refuses. Null: it takes them all. */
const WANTED: Readonly<Record<string, readonly [settings: Record<string, Json>, refused: string | null][]>> =
  {
    dice: [
      [{ condition: 'below', multiplier: 3, stopOnTarget: true }, null],
      [{ condition: 'above', multiplier: 7 }, 'multiplier'],
      [{ target: 98.5 }, null],
    ],
    keno: [
      [{ risk: 'high', numbers: [40, 1, 2] }, null],
      [{ numbers: [1, 41] }, 'numbers'],
      [{ numbers: [5, 6], stopAtTarget: false }, null],
    ],
    limbo: [
      [{ multiplier: 1.5, extraBet: true, extraMultiplier: 100 }, null],
      [{ stopOnTarget: false, stopOnResult: true }, null],
    ],
    plinko: [
      [{ risk: 'expert', rows: 8 }, null],
      [{ rows: 17 }, 'rows'],
    ],
    primedice: [
      [{ condition: 'rollBetweenTwo', target1: 80, target2: 85, target3: 90, target4: 95 }, null],
      [{ condition: 'rollOutside', target1: 10, target2: 20.005 }, 'target2'],
    ],
    wheel: [
      [{ risk: 'medium', segments: 50, stopMultiplier: 5, stopExact: true }, null],
      [{ stopMinimum: true, stopExact: false }, null],
      [{ speed: 1 }, 'speed'],
    ],
    bars: [
      [{ difficulty: 'expert', tiles: [29, 0], stopMultiplier: 0.75, stopExact: true }, null],
      [{ tiles: [1, 2, 3, 4, 5, 6] }, 'tiles'],
    ],
    cases: [[{ difficulty: 'hard', stopMultiplier: 250, stopMinimum: true }, null]],
    diamonds: [
      [{ stopPattern: true, patternMode: 'counts', pattern: ['red', 'red', 'blue', 'cyan', 'cyan'] }, null],
      [{ pattern: ['pink', 'red', 'blue', 'cyan', 'cyan'] }, 'pattern'],
      [{ stopPattern: false, stopExact: true, stopMultiplier: 0.1 }, null],
    ],
    packs: [
      [{ stopCardRange: true, cardRangeMin: 2, cardRangeMax: 3, stopCardId: false }, null],
      [{ stopTotalMultiplier: true, totalMultiplier: 10, stopCardRange: false }, null],
    ],
  };

after(closeBrowser);

// The key serves as both folder and file name of the game, so "dice" is loaded from
// dice/dice.game.ts.
for (const [game, cases] of Object.entries(WANTED)) {
  test(`${game} takes settings by name, and names the one that it refuses`, async () => {
    const page = await openPage({
      html: '<main></main>',
      script: `
        import { game } from './src/window/games/${game}/${game}.game.ts';
        import { sit } from './src/window/games/kit/loops/test-table.ts';
        globalThis.driver = game.mount(document.querySelector('main'), sit().desk);`,
    });
    // The game keeps its state between cases. In keno, the numbers 1 and 41 are refused, and the
    // next case must still be able to set 5 and 6. In plinko, 17 rows are refused although 8 were
    // taken just before.
    for (const [settings, refused] of cases) {
      // The settings are the message of a failure, since several cases share one test.
      assert.equal(
        await page.run((wanted) => driver.apply(wanted), settings),
        refused,
        JSON.stringify(settings),
      );
    }
  });
}
