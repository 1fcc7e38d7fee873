/*
 * Checks when `accountOf` and `playerOf` take two sessions for the same player.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { accountOf, playerOf } from './session.ts';

test('a player is recognised by the casino’s id, and without one by the name', () => {
  // `Unknown` counts as no name, so without an id only the access token is left to tell players
  // apart.
  const nameless = { userName: 'Unknown', accessToken: 'key' };
  const cases: [what: string, one: object, other: object, isSame: boolean][] = [
    ['a new key', { ...nameless, userId: '1' }, { ...nameless, userId: '1', accessToken: 'new' }, true],
    ['a new name', { userName: 'ada', userId: '1' }, { userName: 'eve', userId: '1' }, true],
    ['two accounts without a name', { ...nameless, userId: '1' }, { ...nameless, userId: '2' }, false],
    ['no ids', { userName: 'Ada ' }, { userName: 'ada' }, true],
  ];
  // Both functions must agree in each case. `Ada ` equals `ada`, so case and outer spaces of a
  // name don't matter.
  for (const [what, one, other, isSame] of cases) {
    assert.equal(accountOf(one) === accountOf(other), isSame, what);
    assert.equal(playerOf(one) === playerOf(other), isSame, what);
  }
  // The access token is secret, so no data may be stored under it.
  assert.deepEqual([accountOf(nameless), playerOf(nameless)], ['', 'key']);
});
