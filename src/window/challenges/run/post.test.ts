import assert from 'node:assert/strict';
import { test } from 'node:test';
import { LEDGER_KEY } from '../../../common/challenges/post-ledger.ts';
import type { ChatAnswer } from '../../casino/chat.ts';
import { storageIn } from '../../storage-double.ts';
import { type Posted, type PosterOptions, type PostObjection, type PostResult, postBet } from './post.ts';

const bet = { accountKey: 'ada', sessionId: 'news:7', ordinal: 1, gameId: 'dice', internalBetId: 'bet:1' };

function setUp(stored?: string) {
  const texts = new Map<string, string>(stored === undefined ? [] : [[LEDGER_KEY, stored]]);
  const said: string[] = [];
  const world = {
    answer: { fate: 'answered', why: '' } as ChatAnswer,
    objection: null as PostObjection | null,
    now: 0,
  };
  let turn: Promise<unknown> = Promise.resolve();
  const options: PosterOptions = {
    async say(message) {
      said.push(message);
      return world.answer;
    },
    objection: () => world.objection,
    storage: storageIn(texts),
    locks: {
      request: (_name: string, work: () => unknown) => {
        turn = turn.then(work);
        return turn;
      },
    } as unknown as LockManager,
    now: () => world.now,
  };
  return { options, said, world };
}

test('if two windows have a bet for the same game, only one of them is posted', async () => {
  const { options, said } = setUp();
  const other = { ...bet, internalBetId: 'bet:2' };
  const results = await Promise.all([postBet(bet, 'casino:1', options), postBet(other, 'casino:2', options)]);
  assert.deepEqual(results, [{ result: 'posted' }, { result: 'already-posted' }]);
  assert.deepEqual(await postBet({ ...bet, ordinal: 2 }, 'casino:3', options), { result: 'posted' });
  assert.deepEqual(await postBet({ ...bet, accountKey: 'bob' }, 'casino:4', options), { result: 'posted' });
  assert.deepEqual(said, ['casino:1', 'casino:3', 'casino:4']);
});

test('no bet is posted twice, and another one only if the first was certainly not posted', async () => {
  const other = { ...bet, internalBetId: 'bet:2' };
  const muted = { fate: 'refused', why: 'You are muted.' } as const;
  const cases: readonly [answer: ChatAnswer, first: Posted, next: PostResult][] = [
    [muted, { result: 'post-rejected', why: 'You are muted.' }, 'posted'],
    [{ fate: 'not sent', why: 'Away.' }, { result: 'post-rejected', why: 'Away.' }, 'posted'],
    [{ fate: 'uncertain', why: 'Lost.' }, { result: 'post-unconfirmed' }, 'already-posted'],
  ];
  for (const [answer, first, next] of cases) {
    const { options, said, world } = setUp();
    world.answer = answer;
    assert.deepEqual(await postBet(bet, 'casino:1', options), first);
    world.answer = { fate: 'answered', why: '' };
    assert.deepEqual(await postBet(bet, 'casino:1', options), { result: 'already-posted' });
    assert.equal((await postBet(other, 'casino:2', options)).result, next);
    assert.deepEqual(said, next === 'posted' ? ['casino:1', 'casino:2'] : ['casino:1']);
  }
});

test('nothing is posted if the player has turned it off, or if the ledger is invalid or full', async () => {
  const off = setUp();
  off.world.objection = 'posting-disabled';
  assert.equal((await postBet(bet, 'casino:1', off.options)).result, 'posting-disabled');
  const entry = (at: number) => ({ key: `x${at}`, at });
  const full = JSON.stringify({ version: 1, entries: Array.from({ length: 4096 }, (_, at) => entry(at)) });
  const cases: readonly [stored: string, now: number, result: string][] = [
    ['{"version":2,"entries":[]}', 0, 'invalid-post-ledger'],
    ['nonsense', 0, 'invalid-post-ledger'],
    [full, 0, 'post-ledger-full'],
    // Old entries are deleted to make room.
    [full, 91 * 24 * 3600 * 1000, 'posted'],
  ];
  for (const [stored, now, result] of cases) {
    const { options, said, world } = setUp(stored);
    world.now = now;
    assert.equal((await postBet(bet, 'casino:1', options)).result, result);
    assert.equal(said.length, result === 'posted' ? 1 : 0);
  }
});
