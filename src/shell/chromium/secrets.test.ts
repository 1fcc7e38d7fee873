import assert from 'node:assert/strict';
import { test } from 'node:test';
import { secretsInMemory } from '../secrets-in-memory.ts';
import { inPieces } from './secrets.ts';

test('a long secret is stored in pieces of at most 1280 units, and removed completely', async () => {
  const store = secretsInMemory();
  const kept = new Set<string>();
  const secrets = inPieces({
    ...store,
    write(name, piece) {
      assert.ok(piece.length <= 1280);
      kept.add(name);
      return store.write(name, piece);
    },
  });
  for (const secret of ['session=🍀;'.repeat(500), 'short', 'x'.repeat(1281)]) {
    await secrets.write('session', secret);
    assert.equal(await secrets.read('session'), secret);
  }
  await secrets.remove('session');
  assert.equal(await secrets.read('session'), null);
  for (const name of kept) assert.equal(await store.read(name), null);
});
