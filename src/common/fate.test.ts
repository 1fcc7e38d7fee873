import assert from 'node:assert/strict';
import { test } from 'node:test';
import { endingOf, HttpError, stakeRequestNotSent, wasNotSent } from './fate.ts';
import { REFUSED } from './refusals.ts';

const BET = '{"diceRoll":{"id":"a"}}';
const errors = (message: string) => `"errors":[{"message":"${message}"}]`;

test('every request ends in one of four ways', async () => {
  for (const [reply, fate, message] of [
    [BET, 'answered', undefined],
    [`{"data":{"user":null}}`, 'answered', undefined],
    [`{"diceRoll":{"id":"a"},${errors('Late')}}`, 'answered', undefined],
    [`{${errors('Insufficient balance')}}`, 'refused', 'Insufficient balance'],
    [`{${errors('Something broke')}}`, 'uncertain', 'Something broke'],
    ['<html>', 'uncertain', 'The casino sent no readable reply.'],
    [new HttpError(422, ''), 'refused', 'HTTP error! status: 422'],
    [new HttpError(500, `{${errors('Insufficient balance')}}`), 'uncertain', 'HTTP error! status: 500'],
    [stakeRequestNotSent('Betting has stopped.'), 'not sent', 'Betting has stopped.'],
    [new Error('Failed to fetch'), 'uncertain', 'Failed to fetch'],
  ] as const) {
    const text = typeof reply === 'string' ? Promise.resolve(reply) : Promise.reject(reply);
    const ending = await endingOf(text, REFUSED.slide);
    assert.equal(ending.fate, fate, String(reply));
    assert.equal(ending.fate === 'answered' ? undefined : ending.error.message, message);
  }
});

test('an error is marked in place, anything else becomes one', () => {
  const error = new TypeError('x');
  assert.equal(stakeRequestNotSent(error), error);
  assert.ok(wasNotSent(error));
  assert.equal(stakeRequestNotSent('x').message, 'x');
  assert.ok(!wasNotSent(new Error('x')));
});
