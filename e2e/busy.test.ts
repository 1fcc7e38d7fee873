import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { startPlaying } from '../practice/application.ts';
import { keepToTwoCores, workForOthers } from '../practice/processes.ts';
import { typeAmount } from '../practice/sample.ts';
import { SAMPLES } from '../practice/samples.ts';

// In half of these games, the first failure ends the run. None of them stops at a hit by default.
const GAMES = [
  'dice',
  'primedice',
  'bars',
  'plinko',
  'tarot',
  'diamonds',
  'wheel',
  'roulette',
  'baccarat',
  'cases',
];
const SECONDS = 10;

declare global {
  /** All texts that the window has shown below its game. */
  var said: Set<string>;
}

const skip = process.platform !== 'linux' && 'Only on Linux can the test limit a process to two cores.';

test('ten windows keep betting on two cores, and none blames the casino', { skip }, async (t) => {
  const cores = keepToTwoCores();
  const play = await startPlaying({ settings: { browserFlags: [] } });
  t.after(() => play.stop());
  await play.signIn();
  const pages = [];
  for (const game of GAMES) {
    const page = await play.openGame(game, { betIntervalMs: 100 });
    await (SAMPLES.get(game)?.begin ?? typeAmount)(page, '0.01');
    pages.push(page);
  }
  const before = workForOthers(cores);
  for (const page of pages) {
    await page.run(() => {
      const status = document.querySelector('.originals-status')!;
      const said = new Set<string>();
      const changes = { childList: true, characterData: true, subtree: true };
      new MutationObserver(() => said.add(status.textContent!)).observe(status, changes);
      Object.assign(globalThis, { said });
    });
    await page.click('.dice-start-button');
  }
  await pause(SECONDS * 1000);
  // If other programs take much of the cores, this casino is late too, and the windows are right.
  const hasCores = workForOthers(cores) - before < SECONDS / 2;
  if (!hasCores) t.diagnostic('Other programs have kept the two cores busy.');
  for (const page of pages) {
    const { isOn, texts } = await page.run(() => ({
      isOn: document.querySelector('[data-run="running"]') !== null,
      texts: [...said],
    }));
    assert.ok(isOn, texts.join(' '));
    if (hasCores) assert.doesNotMatch(texts.join(' '), /casino/i);
  }
});
