/*
 * Checks which past challenges are listed and how the loosely typed data of a past game is read.
 * The first test passes a state and a fixed time to `pastDays` and compares the session IDs day by
 * day; the second feeds mixed forms to `readPastGame`.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { PastChallenge } from '../../common/challenges/feed.ts';
import { pastDays, readPastGame } from './history.ts';
import type { MonitorState } from './monitor.ts';

const NOW = new Date(2026, 4, 10, 15).getTime();
/**
 * Uses local time, as `NOW` does, so the borders between days don't depend on the time zone of the
 * machine.
 */
const startedAt = (day: number, hour: number) => new Date(2026, 4, day, hour).toISOString();
const challenge = (sessionId: string, startMessageAt: string, games: PastChallenge['games'] = [{}]) => ({
  sessionId,
  startMessageAt,
  games,
});

test('the challenges of the last five days are shown, the latest first, including one that has just ended', () => {
  // The list is out of order and covers both borders: midnight on the 6th is the earliest start
  // still shown on the 10th, and an hour before that is too old.
  const history = [
    challenge('today', startedAt(10, 9)),
    challenge('now', startedAt(10, 12), []),
    challenge('first', startedAt(6, 0)),
    challenge('too old', startedAt(5, 23)),
    challenge('to come', startedAt(10, 16)),
    challenge('empty', startedAt(9, 9), []),
  ];
  const state = { ...challenge('now', startedAt(10, 12)), history, minUSD: 1 };
  const shown = (phase: MonitorState['phase']) =>
    pastDays({ ...state, phase } as unknown as MonitorState, NOW).map(({ challenges }) =>
      challenges.map(({ sessionId }) => sessionId),
    );
  // The feed's entry for `now` has no games, but the state has one, so it is shown once the
  // challenge has ended.
  assert.deepEqual(shown('ended'), [['now', 'today'], ['first']]);
  assert.deepEqual(shown('active'), [['today'], ['first']]);

  // The feed may already list the challenge that is being played.
  const listed = { ...state, history: [challenge('now', startedAt(10, 12))], phase: 'active' };
  assert.equal(pastDays(listed as unknown as MonitorState, NOW).length, 0);

  // The messages have named no games, but the feed knows them.
  const unnamed = { ...state, games: [], history: [challenge('now', startedAt(10, 12))], phase: 'ended' };
  assert.equal(pastDays(unnamed as unknown as MonitorState, NOW).length, 1);
});

test('the numbers and rules of a past game are read in every form that the service uses', () => {
  const rules = ['Hit 2x', { text: 'Bet ID must be odd' }, { label: 'High risk' }, 7];
  // The position counts from 0 and the index from 1, so 1 becomes 2. The rule 7 is neither text
  // nor an object with text, and is left out.
  const read = readPastGame({ name: 'Plinko', winners: '5', capacity: 5, rules }, 1, '0.10');
  const { index, game, winners, capacity, minUSD } = read;
  assert.deepEqual([index, game, winners, capacity, minUSD], [2, 'plinko', 5, 5, 0.1]);
  assert.equal(read.rules, 'Hit 2x\nBet ID must be odd\nHigh risk');
  const unknown = readPastGame({ rules: 'Hit 3x', winners: 'some' }, 0, null);
  assert.deepEqual([unknown.rules, unknown.winners, unknown.minUSD], ['Hit 3x', null, null]);
});
