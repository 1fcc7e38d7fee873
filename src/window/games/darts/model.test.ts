import assert from 'node:assert/strict';
import { test } from 'node:test';
import { LEVELS } from '../../../common/choices.ts';
import { BOARDS, RADIUS, ringPlace, SECTORS, spotOf } from './model.ts';

test('a dart always lands on the multiplier that the casino has paid', () => {
  for (const level of LEVELS) {
    const { multipliers, ring, bull } = BOARDS[level];
    for (const [place, multiplier] of multipliers.entries()) {
      for (let rotation = 0; rotation <= 360; rotation += 4.5) {
        const { radius, degrees } = spotOf(level, multiplier, rotation)!;
        const sector = (Math.round((degrees * SECTORS) / 360) + SECTORS) % SECTORS;
        const paid = radius < bull ? multipliers.length - 1 : radius < RADIUS - ring ? 0 : ringPlace(sector);
        assert.equal(paid, place, `${level} ${multiplier}x at ${rotation}`);
        assert.ok(radius < RADIUS);
      }
    }
  }
  assert.equal(spotOf('easy', 3, 0), null);
});
