import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { CopyRecord, OwnSportBet } from '../../common/sports/copies.ts';
import { failureOf } from './failure.ts';
import { OwnBets, summarize, UNCONFIRMED } from './own-bets.ts';

function own(id: string, more: Partial<OwnSportBet> = {}): OwnSportBet {
  return {
    id,
    iid: null,
    amount: 1,
    currency: 'usdt',
    status: 'confirmed',
    active: true,
    payout: null,
    payoutMultiplier: null,
    potentialMultiplier: 2,
    createdAt: 'Wed, 30 Dec 2026 10:00:00 GMT',
    updatedAt: '',
    event: 'A - B',
    outcomes: [],
    ...more,
  };
}

function copy(id: string | null, more: Partial<CopyRecord> = {}): CopyRecord {
  return {
    key: `key-${id}`,
    id,
    source: `sport:${id}`,
    event: 'A - B',
    keys: [],
    amount: 1,
    currency: 'usdt',
    state: 'accepted',
    createdAt: '2026-12-30T10:00:00.000Z',
    sessionId: 'now',
    ...more,
  };
}

function follow(
  records: readonly CopyRecord[],
  active: readonly OwnSportBet[],
  history: readonly OwnSportBet[],
) {
  const asked: string[] = [];
  const books = {
    records,
    async keep(changed: readonly CopyRecord[]) {
      const news = new Map(changed.map((record) => [record.key, record]));
      books.records = books.records.map((record) => news.get(record.key) ?? record);
    },
  };
  const bets = new OwnBets(
    {
      getActive: async () => active,
      getHistory: async () => history,
      async lookupOwn(id) {
        asked.push(id);
        throw new Error('Not found');
      },
    },
    books,
  );
  return { bets, books, asked };
}

const settled = (id: string, payout: number, createdAt = '') =>
  own(id, { active: false, status: 'settled', payout, createdAt });

test("the casino's lists settle copies, and confirm those that were uncertain", async () => {
  const records = [
    copy('a', { row: own('a') }),
    copy('b', { state: 'uncertain' }),
    copy(null, { state: 'uncertain' }),
  ];
  const { bets, books } = follow(records, [own('b')], [settled('a', 2)]);
  assert.equal(await bets.refresh(), null);
  assert.deepEqual(
    books.records.map(({ state }) => state),
    ['settled', 'accepted', 'uncertain'],
  );
  const { active, history } = bets.lists;
  assert.deepEqual(
    active.map(({ status }) => status),
    ['confirmed', UNCONFIRMED],
  );
  assert.deepEqual(
    history.map(({ id }) => id),
    ['a'],
  );
});

test('if both lists fail, the player reads why and what to do', async () => {
  const refuse = async () => {
    throw failureOf([{ type: 'notAuthenticated', message: 'Who are you?', isAfterwards: false }]);
  };
  const casino = { getActive: refuse, getHistory: refuse, lookupOwn: refuse };
  const bets = new OwnBets(casino, { records: [], keep: refuse });
  assert.match(String(await bets.refresh()), /Who are you\? Sign in again/);
});

test('results are sorted by their time, not by the text of their date', async () => {
  const { bets } = follow(
    [],
    [],
    [
      settled('first', 1, 'Wed, 30 Dec 2026 23:59:00 GMT'),
      settled('last', 1, 'Fri, 01 Jan 2027 00:01:00 GMT'),
      settled('middle', 1, '2026-12-31T12:00:00.000Z'),
    ],
  );
  await bets.refresh();
  assert.deepEqual(
    bets.lists.history.map(({ id }) => id),
    ['last', 'middle', 'first'],
  );
});

test('copies that are missing from the lists are looked up in turn, ten at a time', async () => {
  const records = Array.from({ length: 25 }, (_, place) => copy(`${place}`));
  const { bets, asked } = follow(records, [], []);
  for (let round = 0; round < 3; round++) await bets.refresh();
  assert.equal(asked.length, 30);
  assert.deepEqual([new Set(asked).size, asked.slice(25)], [25, ['0', '1', '2', '3', '4']]);
});

test('the totals include the copies of this session in the current currency', () => {
  const records = [
    copy('won', { row: settled('won', 3) }),
    copy('lost', { row: settled('lost', 0) }),
    copy('back', { row: settled('back', 1) }),
    copy('open', { row: own('open') }),
    copy('before', { row: settled('before', 9), sessionId: 'before' }),
    copy('other', { row: own('other', { currency: 'btc' }) }),
    copy(null, { state: 'uncertain', sessionId: 'before' }),
  ];
  const sums = summarize(records, 'now', 'usdt');
  assert.deepEqual(sums, { copies: 4, staked: 4, returned: 4, profit: 1, wins: 1, losses: 1, uncertain: 1 });
});
