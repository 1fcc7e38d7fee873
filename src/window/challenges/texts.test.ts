import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ChallengeEnd } from '../../common/challenges/ends.ts';
import { describeAutomation, describeEnd } from './texts.ts';

test('the message at the end of a run names a bet that met the rules, whatever ended the run', () => {
  const publicBetId = 'casino:7';
  const cases: readonly [end: ChallengeEnd, sentence: string][] = [
    [{ reason: 'game-over' }, 'This game is over.'],
    [
      { reason: 'game-over', publicBetId },
      'This game is over. Bet casino:7 fulfils the rules. Its bet ID was not posted.',
    ],
    [
      { reason: 'post-rejected', publicBetId, error: 'You are muted' },
      'Bet casino:7 fulfils the rules. You are muted. Bet ID was not posted. Check the challenge rules and connection.',
    ],
    [{ reason: 'automation-closed' }, 'You have switched accounts.'],
    [
      { reason: 'automation-closed', publicBetId },
      'You have switched accounts. Bet casino:7 fulfils the rules. The challenge or account changed before posting.',
    ],
    [{ reason: 'posted', publicBetId }, 'Bet ID posted to the Challenges chat. It is casino:7.'],
    [
      { reason: 'other', publicBetId, error: 'Your limit is $1.' },
      'Your limit is $1. Bet casino:7 fulfils the rules. Its bet ID was not posted.',
    ],
    // The number of one bet did not arrive in time, and the number of another one came after that.
    [
      { reason: 'public-id-unconfirmed', publicBetId },
      'A bet fulfils the rules, but its bet ID did not arrive. Bet casino:7 fulfils the rules. Its bet ID was not posted.',
    ],
  ];
  for (const [end, sentence] of cases) assert.equal(describeEnd(end, { isHere: true }), sentence);
});

test('only the home window tells the player to look at the game window', () => {
  const end: ChallengeEnd = { reason: 'native-stop' };
  assert.deepEqual(describeAutomation({ status: 'review', ...end }, 'Dice'), [
    'Your turn',
    'The game has stopped, and no bet was posted. Look at its window. Turn the switch off and on to try again.',
  ]);
  assert.equal(describeEnd(end, { isHere: true }), 'The game has stopped, and no bet was posted.');
});
