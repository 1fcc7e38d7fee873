import assert from 'node:assert/strict';
import { test } from 'node:test';
import { needsPlayer } from '../casino/answer.ts';
import { openBets } from './open-bets.ts';

test('an open hand is found by its ID, even if the casino has another name for the game', async () => {
  const activeCasinoBets = [
    { id: 'a', game: 'hilo' },
    { id: 'b', game: 'high-low' },
    { id: 'c', game: 'blackjack' },
  ];
  const query = async () => JSON.stringify({ data: { user: { activeCasinoBets } } });
  assert.deepEqual(await openBets(query, 'hilo'), ['a']);
  assert.deepEqual(await openBets(query, 'hilo', 'b'), ['a', 'b']);
  await assert.rejects(openBets(async () => '{"data":{"user":null}}', 'hilo'));
  for (const answer of [query, async () => '<!doctype html>']) {
    await assert.rejects(
      openBets(answer, 'hilo', 'd', () => true),
      needsPlayer,
    );
  }
});
