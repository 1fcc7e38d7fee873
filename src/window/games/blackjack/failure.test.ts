import assert from 'node:assert/strict';
import { test } from 'node:test';
import { HttpError } from '../../../common/fate.ts';
import { NoResult } from '../../casino/answer.ts';
import { describeFault, describeNoBet } from './failure.ts';
import { FAILURES } from './texts.ts';

test("a failure record contains only known fields and values of the casino's answer", () => {
  const hand = (rank: string) => ({
    value: 11,
    actions: ['hit', '<b>'],
    cards: [{ rank, suit: 'H' }],
    note: 'x',
  });
  const response = {
    id: 'secret',
    active: true,
    amount: '2',
    amountMultiplier: 2,
    state: { player: [hand('10'), hand('11'), hand('A')], dealer: [hand('K')] },
  };
  const { response: seen, ...record } = describeFault('hit', null, response, 'cards');
  assert.deepEqual(record, { action: 'hit', status: 200, code: 'cards', errorTypes: [], before: null });
  assert.deepEqual(seen?.player, [
    { value: 11, actions: ['hit', '?'], cards: ['10H'] },
    { value: 11, actions: ['hit', '?'], cards: ['?'] },
  ]);
  assert.deepEqual([seen?.amount, seen?.amountMultiplier, seen?.payout], [null, 2, null]);
  assert.doesNotMatch(JSON.stringify(seen), /secret|note/);
});

test('a failure record has a code that says why there is no bet', () => {
  const errors = [...Array(6).fill({ errorType: 'tooFast' }), {}].reverse();
  const refused = describeNoBet('bet', null, new NoResult('refused', 'No.', { errors }, 400));
  assert.deepEqual([refused.code, refused.status, refused.errorTypes.length], ['http', 400, 5]);
  assert.deepEqual(refused.errorTypes.slice(0, 2), ['?', 'tooFast']);
  assert.equal(describeNoBet('bet', null, new NoResult('refused', 'No.', { errors }, 200)).code, 'api');
  const broken = describeNoBet('bet', null, new HttpError(500, 'Down.'));
  assert.match(FAILURES.unconfirmed(broken), /^The deal could not be confirmed.* \[bet:http\/500\]$/);
  const lost = describeNoBet('hit', null, new Error('lost'));
  assert.match(FAILURES.unconfirmed(lost), /^The action could not be confirmed.* \[hit:request\/0\]$/);
});
