import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { BridgeGraphqlRequest, BridgeReply } from '../../common/bridge.ts';
import { ManualClock } from '../../common/clock.ts';
import { stakeRequestNotSent } from '../../common/fate.ts';
import { HttpService } from './http-service.ts';
import { replyWith, scriptBridge } from './test-bridge.ts';

const CASINO = 'https://stake.test';
const QUERY = { query: 'query {\\n  user\\n}' };
const BET = { query: 'mutation PlinkoBet { plinkoBet }' };
const fail = (error: Error) => () => Promise.reject(error);

test('a request is repeated only if it cannot take effect twice', async () => {
  const timeout = fail(new Error('timeout'));
  const notSent = fail(stakeRequestNotSent('Betting has stopped.'));
  const chat = (service: HttpService) => service.sendChatMessageAsync('1', 'Hi');
  const ask = (body: typeof QUERY) => (service: HttpService) => service.sendGraphQLRequestAsync(CASINO, body);
  const cases: [string, (service: HttpService) => Promise<unknown>, () => unknown, number][] = [
    ['a query that was refused', ask(QUERY), () => replyWith(403), 5],
    ['a query without an answer', ask(QUERY), timeout, 5],
    ['a query with a server error', ask(QUERY), () => replyWith(500), 1],
    ['a query that was not sent', ask(QUERY), notSent, 1],
    ['a refused bet', ask(BET), () => replyWith(404), 5],
    ['a bet without an answer', ask(BET), timeout, 1],
    ['a bet with a server error', ask(BET), () => replyWith(500), 1],
    ['a chat message without an answer', chat, timeout, 1],
    ['a refused chat message', chat, () => replyWith(403), 5],
    ['user details', (service) => service.fetchUserDetailsAsync(), timeout, 5],
  ];
  for (const [name, send, reply, attempts] of cases) {
    const clock = new ManualClock();
    const { asked } = scriptBridge({ 'stake-graphql-request': reply });
    const outcome = send(new HttpService('token', '', '', CASINO, '', clock)).then(
      () => 'answered',
      () => `failed after ${clock.now()} ms`,
    );
    await clock.pass(60_000);
    assert.equal(asked.length, attempts, name);
    assert.equal(await outcome, `failed after ${attempts > 1 ? attempts * 2000 : 0} ms`, name);
  }
});

test('a query gets its address, token and line breaks, and returns the first successful answer', async () => {
  const replies = [replyWith(404), replyWith(200, 'first'), replyWith(200, 'second')];
  const { asked } = scriptBridge({ 'stake-graphql-request': () => replies.shift() });
  const clock = new ManualClock();
  const service = new HttpService('token', '', '', `${CASINO}:8443/x`, '', clock);
  const answer = service.sendGraphQLRequestAsync(undefined, QUERY);
  await clock.pass(2000);
  assert.equal(await answer, 'first');
  await service.sendGraphQLRequestAsync('https://mirror.test/_api/graphql?x', QUERY, 'other');
  const requests = asked.map(({ payload }) => payload as BridgeGraphqlRequest);
  assert.deepEqual(
    requests.slice(1).map(({ apiUrl, accessToken }) => [apiUrl, accessToken]),
    [
      [`${CASINO}/_api/graphql`, 'token'],
      ['https://mirror.test/_api/graphql?x', 'other'],
    ],
  );
  assert.equal(requests[0]?.requestBody.query, 'query {\n  user\n}');
});

test('a chat message needs a chat, a text and an address', async () => {
  const { asked } = scriptBridge({ 'stake-graphql-request': () => replyWith(200, 'sent') });
  const service = new HttpService('token', '', '', CASINO);
  assert.equal(await service.sendChatMessageAsync('', 'Hi'), null);
  assert.equal(await service.sendChatMessageAsync('1', ''), null);
  assert.equal(await new HttpService('token').sendChatMessageAsync('1', 'Hi'), null);
  assert.equal(asked.length, 0);
  assert.equal(await service.sendChatMessageAsync('1', 'Hi'), 'sent');
  const { requestBody } = asked[0]!.payload as BridgeGraphqlRequest;
  assert.deepEqual(
    [requestBody.operationName, requestBody.variables],
    ['SendMessage', { chatId: '1', message: 'Hi' }],
  );
  await assert.rejects(
    new HttpService().fetchUserDetailsAsync(CASINO),
    /^Error: The access token cannot be empty$/,
  );
});

test('web pages instead of data are counted, and a refused access token has its own error', async () => {
  let body = '';
  scriptBridge({ 'stake-graphql-request': () => replyWith(200, body) });
  let alarms = 0;
  const counter = { count: 0, threshold: 3, onThreshold: () => void alarms++ };
  const call = (text: string, session: { origin: string } | null = { origin: CASINO }) => {
    body = text;
    return new HttpService().callGraphQLForUser('{ user }', {}, 'User', 'token', session, counter);
  };
  const page = '\n<!DOCTYPE html><p>Are you there?';
  for (const [text, count] of [
    [page, 1],
    ['{"data":{}}', 0],
    [page, 1],
    ['<html>', 2],
    [page, 0],
  ] as const) {
    assert.deepEqual(await call(text), text.startsWith('{') ? { data: {} } : null);
    assert.equal(counter.count, count);
  }
  assert.equal(alarms, 1);
  assert.equal(await call('{}', null), null);
  await assert.rejects(call('{"errors":[{"message":"Unauthorized"}]}'), /access token/);
  assert.deepEqual(await call('{"errors":[{"message":"Other"}]}'), { errors: [{ message: 'Other' }] });
  scriptBridge({});
  await assert.rejects(call(''), /https:\/\/stake\.test is not accessible$/);
});

test('plain requests also go through the bridge, with the token of the account', async (t) => {
  t.mock.timers.enable({ apis: ['Date'], now: 17 });
  let reply: BridgeReply = replyWith(200, 'ok');
  const { asked } = scriptBridge({ 'stake-request': () => reply });
  const service = new HttpService('token');
  const fields = [{ name: 'a b', value: 'x&y' }, { name: 'c' }];
  assert.equal(await service.sendPostRequestAsync(CASINO, fields), 'ok');
  const form = { 'x-access-token': 'token', 'Content-Type': 'application/x-www-form-urlencoded' };
  assert.deepEqual(asked[0]?.payload, {
    apiUrl: CASINO,
    options: { method: 'POST', headers: form, body: 'a%20b=x%26y&c=' },
    letGoAt: 17,
  });
  reply = replyWith(404);
  await assert.rejects(service.getTextAsync(CASINO), /^Error: Request failed with status code 404$/);
});
