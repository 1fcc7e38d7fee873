import assert from 'node:assert/strict';
import { execFile, spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, utimesSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { isRight, playRun } from '../practice/play-run.ts';
import { takeProfile } from '../src/shell/chromium/one-start.ts';

let play: Playing;
before(async () => {
  play = await startPlaying();
});
after(() => play.stop());

test("practice plays a game from the login to the last row, and its results match the casino's books", () => {
  const args = ['--import', 'tsx', 'practice/practice.ts', '--headless', '--game', 'dice', '--bets', '5'];
  const { status, stdout, stderr } = spawnSync(process.execPath, args, { encoding: 'utf8' });
  assert.equal(status, 0, stdout + stderr);
  const rows = stdout.match(/^casino:\d+ .*USDT$/gm)?.length ?? 0;
  // If an answer takes longer than the pause between two bets, the run may place more bets than its count.
  assert.ok(rows >= 5, stdout);
  assert.match(stdout, new RegExp(`^Bets +${rows} +${rows}$`, 'm'));
});

test('a second start shows the running application, and does not build it again', async (t) => {
  const profile = mkdtempSync(join(tmpdir(), 'vorn-running-'));
  let woken = 0;
  const leave = await takeProfile(profile, () => {
    woken += 1;
  });
  t.after(() => {
    leave();
    rmSync(profile, { recursive: true });
  });
  // Now a source file is newer than the build, so a start would normally build again.
  utimesSync('package.json', new Date(), new Date());
  const env = { ...process.env, VORN_PROFILE: profile };
  const said = await new Promise((resolve) => {
    execFile(process.execPath, ['scripts/start.mjs'], { env }, (_, output, errors) =>
      resolve(output + errors),
    );
  });
  assert.equal(said, 'Vorn Vizirivar is already running, and was asked to show its window.\n');
  assert.equal(woken, 1);
});

test("the comparison with the casino's books reveals a bet whose answer was lost", async () => {
  const page = await play.openGame('dice');
  play.simulator.misbehave({ answer: 500, booked: true });
  const rows: string[] = [];
  const run = {
    bets: 3,
    amount: '1',
    currency: 'usdt',
    start: async (shown: PageHandle, bets: number) => {
      await shown.type('#betLimitInput', String(bets));
      await shown.click('.dice-start-button');
      // The lost bet never gets a row, so the patience must end. It begins only now.
      await shown.waitFor(() => document.querySelector('[data-run="idle"] .originals-results-row'));
    },
    tell: (row: string) => rows.push(row),
    patienceMs: 3000,
  };
  const books = await playRun(page, play.simulator, run);
  assert.equal(books.window.bets, rows.length);
  assert.equal(books.casino.bets, rows.length + 1);
  assert.equal(isRight(books), false);
});
