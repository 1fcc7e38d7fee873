import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { AlreadyRunning, takeProfile } from './one-start.ts';

const folder = mkdtempSync(join(tmpdir(), 'vorn-start-'));
after(() => rmSync(folder, { recursive: true }));

test('a second start wakes the first one; a folder that cannot be written is another matter', async () => {
  let starts = 0;
  const leave = await takeProfile(folder, () => {
    starts += 1;
  });
  await assert.rejects(
    takeProfile(folder, () => {}),
    AlreadyRunning,
  );
  assert.equal(starts, 1);
  leave();

  const file = join(folder, 'file');
  writeFileSync(file, '');
  await assert.rejects(
    takeProfile(file, () => {}),
    { message: /^The profile folder .*file cannot be used\. / },
  );
});
