import assert from 'node:assert/strict';
import { test } from 'node:test';
import { formatShort, isSameChoice, isSoundStop, meetsStop, metalOf, tilePayouts } from './model.ts';

test('the payout of a tile is divided by the number of picked tiles', () => {
  for (const [level, picks, texts] of [
    ['easy', 4, '0.10x 0.15x 0.30x 0.37x 0.75x 2.25x'],
    ['easy', 0, ''],
    ['hard', 2, '0.05x 0.15x 0.60x 1.20x 3.00x 6.00x 37.50x 352.5x'],
    ['expert', 1, '0.00x 0.20x 1.50x 6.00x 9.00x 30.00x 150.0x 1,200x 3,000x'],
  ] as const) {
    assert.equal(tilePayouts(level, picks).map(formatShort).join(' '), texts);
  }
  assert.deepEqual(
    [0.15, 0.3, 2.25].map((multiplier) => metalOf('easy', 4, multiplier)),
    ['lead', 'gold', 'best'],
  );
});

test('"exactly" checks each picked tile, and "or higher" checks the whole bet', () => {
  const multipliers = Array.from({ length: 30 }, (_, tile) => ({ 2: 0.75, 4: 4.5, 9: 0.375 })[tile] ?? 7);
  for (const [mode, target, tiles, isMet] of [
    ['exact', 0.37, [9], true],
    ['exact', 0.38, [9], false],
    ['minimum', 5, [2, 4], true],
    ['exact', 5, [2, 4], false],
    ['exact', 4.5, [2, 4], true],
    ['exact', 7, [2, 4], false],
    ['', 0, [2, 4], false],
  ] as const) {
    const total = tiles.reduce((sum, tile) => sum + multipliers[tile]!, 0);
    assert.equal(meetsStop({ mode, target }, { total, tiles, multipliers }), isMet, `${mode} ${target}`);
  }
});

test('a stop multiplier has at most two decimals, and is not checked while its rule is off', () => {
  assert.ok(isSoundStop({ mode: 'exact', target: 0.29 }));
  assert.ok(!isSoundStop({ mode: 'exact', target: 2.555 }));
  assert.ok(!isSoundStop({ mode: 'minimum', target: Number.NaN }));
  assert.ok(isSoundStop({ mode: '', target: 2.555 }));
});

test('the same tiles are the same choice in any order', () => {
  assert.ok(isSameChoice([4, 2], [2, 4]));
  assert.ok(!isSameChoice([2, 5], [2, 4]));
  assert.ok(!isSameChoice([2], [2, 4]));
});
