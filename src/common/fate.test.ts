import assert from 'node:assert/strict';
import { test } from 'node:test';
import { stakeRequestNotSent, wasNotSent } from './fate.ts';

test('an error is marked as not sent, and anything else becomes such an error', () => {
  const error = new TypeError('x');
  assert.equal(stakeRequestNotSent(error), error);
  assert.ok(wasNotSent(error));
  assert.equal(stakeRequestNotSent('x').message, 'x');
  assert.ok(!wasNotSent(new Error('x')));
});
