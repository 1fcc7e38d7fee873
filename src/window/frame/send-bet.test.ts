import assert from 'node:assert/strict';
import { test } from 'node:test';
import { stakeRequestNotSent } from '../../common/fate.ts';
import type { GameParams } from '../../common/session.ts';
import { findBet, readFailure } from '../casino/answer.ts';
import { tellStranger } from '../casino/stranger.ts';
import { replyWith, scriptBridge } from '../casino/test-bridge.ts';
import { betSender } from './send-bet.ts';

const CASINO = 'https://stake.test';
const send = betSender({ apiUrl: `${CASINO}/_api/graphql`, accessToken: 'token' } as GameParams, CASINO);

test('a bet of another player is recognised by its user, but not by an ID of another kind', async () => {
  const [own, other] = ['a', 'b'].map((sign) => `${sign.repeat(8)}-0000-4000-8000-${sign.repeat(12)}`);
  const cases: [user: object | undefined, isStranger: boolean][] = [
    [{ id: own, name: 'ada' }, false],
    [{ id: other, name: 'bob' }, true],
    [{ id: other }, true],
    [{ id: other, name: 'Ada' }, false],
    [{ id: '7', name: 'bob' }, false],
    [undefined, false],
  ];
  for (const [user, isStranger] of cases) {
    const params = { apiUrl: `${CASINO}/_api/graphql`, userId: own, userName: 'ada' } as GameParams;
    const told: (string | null)[] = [];
    const sendOwn = betSender(params, CASINO, (one) => told.push(tellStranger(one, params)));
    for (const [gameId, reply] of [
      ['dice', { diceRoll: { id: 'bet', user } }],
      ['slide', { data: { slideBets: [{ id: 'bet', user }] } }],
    ] as const) {
      const answer = () => replyWith(200, JSON.stringify(reply));
      scriptBridge({ 'stake-request': answer, 'stake-graphql-request': answer });
      await sendOwn(gameId, { query: 'mutation { slideBets { id } }' });
    }
    assert.deepEqual(
      told.map((why) => why !== null),
      [isStranger, isStranger],
      JSON.stringify(user),
    );
  }
});

test('if a bet has no result, the player reads whether it was placed', async () => {
  const noFunds = '{"errors":[{"errorType":"insufficientBalance","message":"No funds"}]}';
  const tooLow = '{"errors":[{"errorType":"minimumBet","message":"Bet more"}]}';
  const nobody = '{"errors":[{"errorType":"notAuthenticated","message":"No."}]}';
  const page = '<!DOCTYPE html><p>Are you there?';
  const cases: [what: string, reply: () => unknown, told: RegExp][] = [
    ['refused with a reason', () => replyWith(400, tooLow), /^The casino refused .*Bet more/],
    ['refused with a good status', () => replyWith(200, tooLow), /^The casino refused .*Bet more/],
    ['no money', () => replyWith(400, noFunds), /^The casino refused .*: You do not have enough balance/],
    ['an expired login', () => replyWith(401, nobody), /^The casino refused .*No\. Sign in again/],
    ['refused with a page', () => replyWith(403, page), /^The casino refused .*you are a person/],
    ['refused with a sentence', () => replyWith(429, 'Too many requests'), /^The casino refused .*slow down/],
    ['a page in place of a result', () => replyWith(200, page), /^Nobody knows .*you are a person/],
    ['a server error', () => replyWith(502, 'Bad gateway'), /^Nobody knows .*: HTTP error! status: 502$/],
    ['an empty answer', () => replyWith(200, '{}'), /^Nobody knows .*no result/],
    ['no answer', () => Promise.reject(new Error('Failed to fetch')), /^Nobody knows .*Failed to fetch/],
    [
      'a bet that was not sent',
      () => Promise.reject(stakeRequestNotSent('No page')),
      /^The last bet was not sent: No page/,
    ],
  ];
  for (const gameId of ['dice', 'plinko']) {
    for (const [what, reply, told] of cases) {
      scriptBridge({ 'stake-request': reply, 'stake-graphql-request': reply });
      const failure = await send(gameId, { query: 'mutation { plinkoBet { id } }' })
        .then((answer) => findBet(gameId, answer))
        .then(
          () => assert.fail('There is no bet.'),
          (error) => readFailure(error).text,
        );
      assert.match(failure, told, `${gameId}: ${what}`);
    }
  }
});
