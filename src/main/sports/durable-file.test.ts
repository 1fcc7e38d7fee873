import assert from 'node:assert/strict';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { writeDurably } from './durable-file.ts';

const folder = mkdtempSync(join(tmpdir(), 'vorn-durable-'));
after(() => rmSync(folder, { recursive: true }));

test('writing a file is tried again while another program holds it', async () => {
  const path = join(folder, 'books.json');
  await writeDurably(path, 'old');
  const refusals = ['EPERM', 'EBUSY'];
  await writeDurably(path, 'new', async (from, to) => {
    const code = refusals.shift();
    if (code) throw Object.assign(new Error(code), { code });
    await rename(from, to);
  });
  assert.equal(readFileSync(path, 'utf8'), 'new');
});
