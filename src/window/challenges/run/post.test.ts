import assert from 'node:assert/strict';
import { test } from 'node:test';
import { LEDGER_KEY } from '../../../common/challenges/post-ledger.ts';
import type { Fate } from '../../../common/fate.ts';
import { storageIn } from '../../storage-double.ts';
import { type PosterOptions, type PostObjection, postBet } from './post.ts';

const bet = { accountKey: 'ada', sessionId: 'news:7', ordinal: 1, gameId: 'dice', internalBetId: 'bet:1' };

function setUp(stored?: string) {
  const texts = new Map<string, string>(stored === undefined ? [] : [[LEDGER_KEY, stored]]);
  const said: string[] = [];
  const world = { fate: 'answered' as Fate, objection: null as PostObjection | null, now: 0 };
  let turn: Promise<unknown> = Promise.resolve();
  const options: PosterOptions = {
    async say(message) {
      said.push(message);
      return world.fate;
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

test('two windows that have found a bet for one game send in one of them', async () => {
  const { options, said } = setUp();
  const other = { ...bet, internalBetId: 'bet:2' };
  const results = await Promise.all([postBet(bet, 'casino:1', options), postBet(other, 'casino:2', options)]);
  assert.deepEqual(results, ['posted', 'already-posted']);
  assert.equal(await postBet({ ...bet, ordinal: 2 }, 'casino:3', options), 'posted');
  assert.equal(await postBet({ ...bet, accountKey: 'bob' }, 'casino:4', options), 'posted');
  assert.deepEqual(said, ['casino:1', 'casino:3', 'casino:4']);
});

test('a message that may have arrived is never sent again', async () => {
  const { options, said, world } = setUp();
  world.fate = 'uncertain';
  assert.equal(await postBet(bet, 'casino:1', options), 'post-unconfirmed');
  world.fate = 'answered';
  assert.equal(await postBet(bet, 'casino:1', options), 'already-posted');
  assert.equal(said.length, 1);
});

test('nothing is sent against the wish of the player, or without a sound ledger', async () => {
  const off = setUp();
  off.world.objection = 'posting-disabled';
  assert.equal(await postBet(bet, 'casino:1', off.options), 'posting-disabled');
  const entry = (at: number) => ({ key: `x${at}`, at });
  const full = JSON.stringify({ version: 1, entries: Array.from({ length: 4096 }, (_, at) => entry(at)) });
  const cases: readonly [stored: string, now: number, result: string][] = [
    ['{"version":2,"entries":[]}', 0, 'invalid-post-ledger'],
    ['nonsense', 0, 'invalid-post-ledger'],
    [full, 0, 'post-ledger-full'],
    // Old entries make room.
    [full, 91 * 24 * 3600 * 1000, 'posted'],
  ];
  for (const [stored, now, result] of cases) {
    const { options, said, world } = setUp(stored);
    world.now = now;
    assert.equal(await postBet(bet, 'casino:1', options), result);
    assert.equal(said.length, result === 'posted' ? 1 : 0);
  }
});
