import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Bounds, freeNumber, placeOn } from './placement.ts';

const game = { width: 1300, height: 900 };
/** The height on GNOME, the largest on the usual desktops. */
const TITLE_BAR = 37;

test('ten windows stand wholly on the screen, each with its title bar in reach', () => {
  const screens: Bounds[] = [
    { left: 0, top: 0, width: 1920, height: 1040 },
    { left: -1680, top: 25, width: 1680, height: 1025 },
    { left: 1920, top: 0, width: 1366, height: 728 },
  ];
  for (const screen of screens) {
    const places = Array.from({ length: 10 }, (_, number) => placeOn(screen, game, number));
    for (const { left, top, width, height } of places) {
      assert.ok(left >= screen.left && left + width <= screen.left + screen.width);
      assert.ok(top >= screen.top + TITLE_BAR && top + height <= screen.top + screen.height);
    }
    assert.equal(new Set(places.map(({ left, top }) => `${left} ${top}`)).size, 10);
    const rightEdges = places.map(({ left, width }) => left + width);
    assert.deepEqual(
      rightEdges,
      rightEdges.toSorted((a, b) => a - b),
      'The close button of a lower window sticks out.',
    );
  }
});

test('a new window takes the place of one that has closed', () => {
  assert.equal(freeNumber([]), 0);
  assert.equal(freeNumber([0, 3, 1]), 2);
});
