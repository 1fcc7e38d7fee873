import assert from 'node:assert/strict';
import { test } from 'node:test';
import { randomSeed } from './client-seed.ts';
import { type SeedOperation, userData } from './seed-pair.ts';

test('a new client seed skips the random bytes that would favour some characters', () => {
  let next = 0;
  const even = (count: number) => Uint8Array.from({ length: count }, () => (next++ * 7) % 248);
  const seed = randomSeed(even);
  assert.match(seed, /^[A-Za-z0-9]{32}$/);

  next = 0;
  const withUnfairOnes = (count: number) =>
    Uint8Array.from({ length: count }, (_, at) => (at % 2 ? 248 + (at % 8) : even(1)[0]!));
  assert.equal(randomSeed(withUnfairOnes), seed);

  for (const byte of [255, 0]) {
    assert.throws(() => randomSeed((count) => new Uint8Array(count).fill(byte)), {
      code: 'SEED_RANDOM_FAILED',
    });
  }
});

const user = (changes = {}) => ({
  id: 'user',
  activeClientSeed: { seed: 'seed' },
  activeServerSeed: { id: 'server' },
  activeCasinoBets: [{ id: 'a', game: 'hilo' }, { id: 'b' }],
  ...changes,
});
const bets = (count: number) => Array.from({ length: count }, (_, at) => ({ id: `${at}` }));
const rotation = (changes = {}) => ({ data: { rotateSeedPair: { clientSeed: { user: user(changes) } } } });

test('an incomplete answer to a seed operation is refused', () => {
  const read = (answer: unknown, operation: SeedOperation = 'UserSeedPair') => userData(answer, operation);
  const activeBets = new Map([
    ['a', 'hilo'],
    ['b', ''],
  ]);
  const pair = { userId: 'user', clientSeed: 'seed', serverSeedId: 'server', activeBets };
  assert.deepEqual(read(JSON.stringify({ data: { user: user() }, errors: [] })), pair);
  assert.deepEqual(read(rotation({ activeCasinoBets: undefined }), 'RotateSeedPair'), {
    ...pair,
    activeBets: new Map(),
  });
  assert.equal(read({ data: { user: user({ activeCasinoBets: bets(512) }) } }).activeBets.size, 512);
  for (const seed of ['', 'x'.repeat(256)]) {
    assert.equal(read({ data: { user: user({ activeClientSeed: { seed } }) } }).clientSeed, seed);
  }

  const refused: [answer: unknown, message: RegExp][] = [
    ['<html>', /not valid JSON/],
    [null, /rejected/],
    [{ data: { user: user() }, errors: [{ message: 'no' }] }, /rejected/],
    [rotation(), /invalid/],
    [{ data: { user: user({ id: '' }) } }, /invalid/],
    [{ data: { user: user({ activeClientSeed: { seed: 'x'.repeat(257) } }) } }, /invalid/],
    [{ data: { user: user({ activeServerSeed: null }) } }, /invalid/],
    [{ data: { user: user({ activeCasinoBets: undefined }) } }, /invalid/],
    [{ data: { user: user({ activeCasinoBets: bets(513) }) } }, /active bet response is invalid/],
    [{ data: { user: user({ activeCasinoBets: [{ id: 7 }] }) } }, /active bet response is invalid/],
  ];
  for (const [answer, message] of refused) assert.throws(() => read(answer), message);
});
