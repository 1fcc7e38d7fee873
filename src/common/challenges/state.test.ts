import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { VerifiedChallengeState } from './challenge.ts';
import { derive } from './derive.ts';
import { getAutomationTarget, getConfig } from './target.ts';

const CHANNEL = 'Stakelivechallenges';
const at = (time: string) => Date.parse(`2026-01-31T${time}Z`);
let lastId = 0;

function message(time: string, text: string, more: object = {}) {
  lastId += 1;
  const publishedAt = new Date(at(time)).toISOString();
  return { id: String(lastId), channel: CHANNEL, text, publishedAt, ...more };
}

const announced = message('12:00:00', 'Stake Vizirivar Challenge begins in 30 minutes! Min bet $0.10');
const started = message(
  '12:30:00',
  'Let the Stake Vizirivar Challenge begin!\nGame 1: Plinko\nHit at least 2x\nGame 2 & 3: To be revealed',
);
const read = (time: string, ...messages: readonly object[]) =>
  derive(messages, '@stakeliveChallenges', at(time));

test('a countdown lasts until the challenge starts, and is stale after some hours', () => {
  const early = read('12:10:00', announced);
  assert.equal(early.phase, 'countdown');
  assert.equal(early.countdownTo, '2026-01-31T12:30:00.000Z');
  assert.equal(early.countdownRemainingMs, 1_200_000);
  assert.deepEqual([early.channel, early.minUSD], ['stakelivechallenges', 0.1]);
  const late = read('12:45:00', announced);
  assert.deepEqual([late.phase, late.countdownRemainingMs], ['countdown', 0]);
  assert.deepEqual(read('19:00:00', announced).reviewReasons, ['stale-session']);
  assert.equal(read('11:59:59', announced).phase, 'waiting');
});

test('a challenge moves from one game to the next, and ends after the last', () => {
  const full = 'Status: Finished\nWinners (5/5)';
  const steps: readonly [phase: string, active: number | null, ...messages: object[]][] = [
    ['active', 1],
    ['intermission', 2, message('12:40:00', `Originals Challenge\nGame 1: Plinko\nHit at least 2x\n${full}`)],
    ['active', 2, message('12:41:00', 'Game 2: Dice\nWin the bet')],
    ['intermission', 3, message('12:50:00', `Game 2: Dice\nWin the bet\n${full}`)],
    ['active', 3, message('12:51:00', 'Game 3: Keno\nHit 3 numbers')],
    ['ended', null, message('12:59:00', `Game 3: Keno\nHit 3 numbers\n${full}`)],
  ];
  const messages: object[] = [announced, started];
  for (const [phase, active, ...more] of steps) {
    messages.push(...more);
    const state = read('13:00:00', ...messages);
    assert.deepEqual([state.phase, state.activeGameIndex, state.reviewReasons], [phase, active, []]);
  }
  const winners = message('12:55:00', 'Winners and Prizes HERE: https://example.com/winners');
  assert.equal(read('13:00:00', announced, started, winners).phase, 'ended');
  const slots = message('12:54:00', 'Slots challenge starts in 5 minutes');
  assert.equal(read('13:00:00', announced, started, slots, winners).phase, 'active');
});

test('editing an older message does not undo a newer one', () => {
  const revealed = message(
    '12:41:00',
    'Game 1: Plinko\nHit at least 2x\nWinners 5/5\nGame 2: Dice\nWin the bet',
  );
  const edited = { ...started, text: `${started.text}\nGood luck!`, editedAt: '2026-01-31T12:45:00Z' };
  const state = read('13:00:00', announced, started, revealed, edited);
  assert.deepEqual([state.phase, state.activeGameIndex, state.activeGame?.game], ['active', 2, 'dice']);
});

test('a message with only the winners keeps the rules of the game', () => {
  const told = (tally: string) => message('12:41:00', `Game 1: Plinko\nWinners (${tally}): ada, bob`);
  const state = read('13:00:00', announced, started, told('2/5'));
  assert.deepEqual([state.phase, state.activeGame?.winners], ['active', 2]);
  assert.ok(state.activeGame?.config);
  assert.equal(read('13:00:00', announced, started, told('5/5')).phase, 'intermission');
  assert.deepEqual(read('13:00:00', announced, started, told('2/9')).reviewReasons, ['invalid-winner-count']);
});

test('a rule that only says "all" and "game" is one of its game', () => {
  const text =
    'Let the challenge begin!\nGame 1: Keno\nHit all 3 numbers in the game\nYour Bet ID must be even';
  assert.equal(read('12:31:00', announced, message('12:30:00', text)).phase, 'active');
});

test('what follows the rules may speak of all games, and the winners may be counted with marks', () => {
  const text =
    'Let the challenge begin!\nGame 1: Dice\nWin the bet\nYour Bet ID must be even\nWinners (1/5): ✅❌❌❌❌\n\n' +
    'The challenge ends when all games have 5 winners';
  assert.equal(read('12:31:00', announced, message('12:30:00', text)).phase, 'active');
});

test('winners that are only counted with marks end the game like a number', () => {
  const told = (marks: string) => message('12:41:00', `Game 1: Plinko\nWinners: ${marks}`);
  const state = read('13:00:00', announced, started, told('✅✅❌❌❌'));
  assert.deepEqual([state.phase, state.activeGame?.winners], ['active', 2]);
  assert.equal(read('13:00:00', announced, started, told('✅✅✅✅✅')).phase, 'intermission');
});

test('anything unclear in the messages puts the challenge into review', () => {
  const cases: readonly [reason: string, ...messages: unknown[]][] = [
    ['invalid-snapshot', announced, { ...started, publishedAt: 'yesterday' }],
    ['invalid-snapshot', announced, { ...announced, editedAt: '2026-01-31T11:00:00Z' }],
    ['conflicting-minimum-bet', announced, started, message('12:31:00', 'Originals Challenge: min bet $1')],
    ['conflicting-minimum-bet', message('12:00:00', 'Originals Challenge starts in 30 min, min bet $0,10')],
    [
      'eligibility-unconfirmed',
      message(
        '12:00:00',
        'Originals Challenge starts in 30 min. Winners from the previous two parts cannot participate',
      ),
    ],
    [
      'eligibility-unconfirmed',
      message('12:00:00', 'Originals Challenge starts in 30 min. Only VIP users (Gold VIP and above)'),
    ],
    [
      'deadline-unconfirmed',
      message('12:00:00', 'Originals Challenge starts in 30 min. The challenge ends at 13 PM UTC'),
    ],
    [
      'unsupported-game-count',
      message(
        '12:00:00',
        'Originals Challenge starts in 30 min, played across 4 different Stake Vizirivar games',
      ),
    ],
    [
      'incomplete-game-list',
      announced,
      message('12:30:00', 'Let the challenge begin!\nGame 2: Dice\nWin the bet'),
    ],
    ['unsupported-rules', announced, message('12:30:00', 'Let the challenge begin!\nGame 1: Dice\nBe lucky')],
    [
      'shared-rules',
      announced,
      started,
      message('12:31:00', 'Originals Challenge: your Bet ID must end with "7"!'),
    ],
    [
      'shared-rules',
      announced,
      { ...started, text: `${started.text}\n\nIn all games, your Bet ID must be even` },
    ],
    [
      'shared-rules',
      announced,
      message(
        '12:30:00',
        'Let the challenge begin!\nGame 1: Dice\nWin the bet\nGame 2: Limbo\nHit 2x\nAll Bet IDs must be odd in all games',
      ),
    ],
    [
      'shared-rules',
      announced,
      message(
        '12:30:00',
        'Let the challenge begin!\nGame 1: Dice\nWin the bet\nGame 2: Limbo\nHit 2x\nYour Bet ID must be odd\n(for all games)',
      ),
    ],
    [
      'shared-rules',
      announced,
      message(
        '12:30:00',
        'Let the challenge begin!\nGame 1: Dice\nWin the bet\nGame 2: Limbo\nHit 2x\nYour Bet ID must be odd in each of the games',
      ),
    ],
    [
      'shared-rules',
      announced,
      message(
        '12:30:00',
        'Let the challenge begin!\nGame 1: Dice\nWin the bet\nThe challenge ends at 6 PM UTC. Your Bet ID must be odd',
      ),
    ],
    [
      'shared-rules',
      announced,
      message(
        '12:30:00',
        'Let the challenge begin!\nGame 1: Dice\nWin the bet\nGame 2: Limbo\nHit 2x\nYour Bet ID must be odd\n' +
          'The challenge ends at 6 PM UTC. The same rule applies to all games',
      ),
    ],
    ...['must be even', 'are even', 'have to be even', 'have to end with 7'].map(
      (rule): [string, ...unknown[]] => [
        'shared-rules',
        announced,
        message(
          '12:30:00',
          `Let the challenge begin!\nBet IDs ${rule} in all games\nGame 1: Dice\nWin the bet`,
        ),
      ],
    ),
  ];
  for (const [reason, ...messages] of cases) {
    const { phase, reviewReasons } = derive(messages, CHANNEL, at('13:00:00'));
    assert.deepEqual(
      [phase, reviewReasons.includes(reason)],
      ['review', true],
      `${reason}: ${reviewReasons}`,
    );
  }
});

test('the deadline is the next time that the announced hour comes in UTC', () => {
  const ends = (hour: string) =>
    read(
      '19:10:00',
      message('19:00:00', `Originals Challenge starts in 30 min. Challenge ends at ${hour} UTC`),
    );
  assert.equal(ends('6 PM').deadlineAt, '2026-02-01T18:00:00.000Z');
  assert.equal(ends('12 AM').deadlineAt, '2026-02-01T00:00:00.000Z');
  assert.equal(ends('21:30').deadlineAt, '2026-01-31T21:30:00.000Z');
});

test('a message full of white space is read within two seconds', () => {
  const [blanks, lines] = [' ', '\n'].map((space) => space.repeat(600));
  const winners = message('12:55:00', `Winners and Prizes${blanks}soon${lines}Winners${lines}!`);
  const begun = performance.now();
  assert.equal(read('13:00:00', announced, started, winners).phase, 'active');
  assert.ok(performance.now() - begun < 2000);
});

test('a game is only played if its state is at most 30 seconds old', () => {
  const now = at('13:00:00');
  const verified = (age: number, error: string | null = null): VerifiedChallengeState => ({
    ...read('13:00:00', announced, started),
    updatedAt: new Date(now - age).toISOString(),
    error,
  });
  const target = getAutomationTarget(verified(30_000), now);
  assert.deepEqual([target?.index, target?.gameId, target?.config.minUSD], [1, 'plinko', 0.1]);
  assert.equal(getAutomationTarget(verified(30_001), now), null);
  assert.equal(getAutomationTarget(verified(-1), now), null);
  // If the feed fails for a moment, no new run starts, but a current one goes on.
  assert.equal(getAutomationTarget(verified(5000, 'network'), now), null);
  assert.ok(getAutomationTarget(verified(5000, 'network'), now, { isPlaying: true }));
  assert.equal(getAutomationTarget(verified(30_001, 'network'), now, { isPlaying: true }), null);

  // The rules stay the same after the record has travelled between processes as JSON.
  const game = JSON.parse(JSON.stringify(verified(0).activeGame));
  assert.deepEqual(getConfig({ ...game, config: null }), target?.config);
});
