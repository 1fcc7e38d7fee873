import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { after, before, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import { isRight, playRun } from '../practice/play-run.ts';

let play: Playing;
before(async () => {
  play = await startPlaying();
});
after(() => play.stop());

test('practice plays a game from the login to the last row, and its books agree', () => {
  const args = ['--import', 'tsx', 'practice/practice.ts', '--headless', '--game', 'dice', '--bets', '5'];
  const { status, stdout, stderr } = spawnSync(process.execPath, args, { encoding: 'utf8', timeout: 60_000 });
  assert.equal(status, 0, stdout + stderr);
  const rows = stdout.match(/^casino:\d+ .*USDT$/gm)?.length ?? 0;
  // Answers that are slower than the pause between two bets let a run place a few more than its count.
  assert.ok(rows >= 5, stdout);
  assert.match(stdout, new RegExp(`^Bets +${rows} +${rows}$`, 'm'));
});

test('a bet whose answer is lost shows in the comparison', async () => {
  const page = await play.openGame('dice');
  play.simulator.misbehave({ answer: 500, booked: true });
  const rows: string[] = [];
  const run = {
    bets: 3,
    amount: '1',
    currency: 'usdt',
    tell: (row: string) => rows.push(row),
    patienceMs: 3000,
  };
  const books = await playRun(page, play.simulator, run);
  assert.equal(books.window.bets, rows.length);
  assert.equal(books.casino.bets, rows.length + 1);
  assert.equal(isRight(books), false);
});
