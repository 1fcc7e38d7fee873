import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { Emitter, next } from '../../common/signal.ts';
import { AlreadyRunning, takeProfile } from './one-start.ts';

const folder = mkdtempSync(join(tmpdir(), 'vorn-start-'));
after(() => rmSync(folder, { recursive: true }));

test('a second start wakes the first one, even if the profile folder is long or written differently', async () => {
  for (const profile of [folder, join(folder, 'long'.repeat(25))]) {
    const started = new Emitter();
    const woken = next(started);
    const leave = await takeProfile(profile, () => started.emit());
    await assert.rejects(
      takeProfile(`${profile}/.`, () => {}),
      AlreadyRunning,
    );
    await woken;
    leave();
  }
});

test('a profile folder that cannot be written is an error, and not a second start', async () => {
  const file = join(folder, 'file');
  writeFileSync(file, '');
  await assert.rejects(
    takeProfile(file, () => {}),
    { message: /^The profile folder .*file cannot be used\. / },
  );
});
