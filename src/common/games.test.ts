import assert from 'node:assert/strict';
import { test } from 'node:test';
import { findGame, ROUTES } from '../../simulator/games.ts';
import { GAMES, getGame, HOME_CARDS, RESULT_KEYS, type Speaker } from './games.ts';

test('no two games share a home card or a result key', () => {
  assert.equal(new Set(HOME_CARDS.map((card) => card.id)).size, HOME_CARDS.length);
  for (const { id, bet, next, cashout, otherResultKeys = [] } of GAMES) {
    const keys = [bet, next, cashout].flatMap((transport) => transport?.resultKey ?? []);
    for (const key of [...keys, ...otherResultKeys]) assert.equal(RESULT_KEYS.get(key)?.id, id, key);
  }
});

test('the practice casino knows each request of a game, and answers under the expected result key', () => {
  for (const { id, bet, next, cashout, course } of GAMES) {
    if (course === 'live') continue;
    const requests = [bet, next, cashout].filter((request) => request !== undefined);
    for (const { kind, path, resultKey } of requests) {
      const route = ROUTES.get(path.replace('/_api/casino/', ''));
      const answer = kind === 'rest' ? [route?.id, route?.reply] : [id, findGame(id).mutation];
      assert.deepEqual(answer, [id, resultKey], path);
    }
  }
});

test('the accepted names of a game depend on who writes them', () => {
  const cases: [name: unknown, speaker: Speaker, id: string | undefined][] = [
    ['Dragon Tower', 'casino', 'dragontower'],
    ['slots-samurai', 'casino', 'samurai'],
    ['primedice_x', 'casino', 'primedice'],
    ['video-poker', 'casino', 'videopoker'],
    ['coinflip', 'casino', undefined],
    ['ruleta', 'casino', undefined],
    ['sports', 'casino', undefined],
    ['constructor', 'casino', undefined],
    ['__proto__', 'casino', undefined],
    [`dice${' '.repeat(61)}`, 'casino', undefined],
    [null, 'casino', undefined],
    ['🎯 ¡Ruleta!', 'announcement', 'roulette'],
    ['Rock-Paper-Scissors', 'announcement', 'rockpaperscissors'],
    ['crash', 'announcement', undefined],
    ['Dragon-Tower', 'catalog', 'dragontower'],
    ['coinflip', 'catalog', undefined],
    ['CoinFlip', 'script', 'flip'],
    ['tower', 'script', 'dragontower'],
    [' dice', 'script', undefined],
  ];
  for (const [name, speaker, id] of cases) {
    assert.equal(getGame(name, speaker)?.id, id, `${speaker}: ${name}`);
  }
});
