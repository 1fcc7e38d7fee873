import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ManualClock } from '../../common/clock.ts';
import { getGame } from '../../common/games.ts';
import type { ChatAnswer } from '../casino/chat.ts';
import { HouseBets } from '../casino/house-bets.ts';
import { BetIdPosts } from './posts.ts';
import { PublicIds } from './public-ids.ts';

function sit(game: string) {
  const clock = new ManualClock();
  const houseBets = new HouseBets(clock);
  const ids = new PublicIds(getGame(game)!, houseBets);
  const tell = (betId: string, number: string) =>
    houseBets.hear({ betId, internalId: `house:${number}`, betIdNumber: number });
  return { ids, clock, tell };
}

test('the public number of a bet is found if it arrives early or late, and fails if it never does', async () => {
  const { ids, clock, tell } = sit('dice');
  tell('early', '11');
  assert.equal(await ids.wait('early'), 'casino:11');
  const late = ids.wait('late');
  tell('late', '12');
  assert.equal(await late, 'casino:12');

  const never = assert.rejects(ids.wait('never'), /did not arrive/);
  await clock.pass(15_000);
  await never;
  for (let bet = 0; bet < 128; bet++) ids.wait(`open ${bet}`).catch(() => {});
  await assert.rejects(ids.wait('one more'), /^ScriptError: Too many bets are waiting/);

  const round = sit('crash');
  round.tell('bet', '13');
  assert.equal(round.ids.find('bet'), 'house:13');
});

test('a script can post only its own bets, and each one only once in a chat room', async () => {
  const said: string[] = [];
  const told: unknown[] = [];
  let answer: ChatAnswer = { fate: 'answered', why: '' };
  const posts = new BetIdPosts({
    labelOf: async (betId) => `casino:${betId}`,
    isCompleted: (betId) => betId !== 'strange',
    async say(_, message) {
      said.push(message);
      return answer;
    },
    log: ({ args }) => told.push(args?.[0]),
  });
  const done = () => new Promise((resolve) => setImmediate(resolve));
  for (const channel of ['Challenges', 'CHALLENGES', 'English', 'Nowhere']) posts.post('1', channel);
  posts.post('strange', 'English');
  await done();
  assert.deepEqual(said, ['casino:1', 'casino:1']);
  assert.deepEqual(told, [
    'Nothing was posted: the bet or the chat room "Nowhere" is not known.',
    'Nothing was posted: the bet or the chat room "English" is not known.',
    'Posted casino:1 to Challenges.',
    'Posted casino:1 to English.',
  ]);

  answer = { fate: 'refused', why: 'You are muted.' };
  for (let bet = 2; bet < 35; bet++) posts.post(String(bet), 'English');
  assert.equal(told.at(-1), 'Too many bet IDs are waiting to be posted.');
  await done();
  assert.equal(said.length, 34);
  assert.equal(told.at(-1), 'Bet ID post failed: You are muted.');

  // A refused post can be tried again, but not one that may be in the chat.
  answer = { fate: 'uncertain', why: 'Nobody knows whether it was posted.' };
  for (let time = 0; time < 2; time++) {
    posts.post('2', 'English');
    await done();
  }
  assert.deepEqual(said.slice(34), ['casino:2']);
});
