import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { BridgeGraphqlRequest } from '../../common/bridge.ts';
import { ManualClock } from '../../common/clock.ts';
import { replyWith, scriptBridge } from '../casino/test-bridge.ts';
import { secretsIn, storageIn } from '../storage-double.ts';
import { readUserName, signIn } from './login.ts';
import { Profiles } from './profiles.ts';
import { readBetInterval } from './settings.ts';
import { StoredLogin } from './stored-login.ts';

function memory(entries: Record<string, string> = {}) {
  const stored = new Map(Object.entries(entries));
  const kept = new Map<string, string>();
  return { stored, storage: storageIn(stored), kept, secrets: secretsIn(kept) };
}

test("the account's name comes from the reply, else from the token", () => {
  const token = (payload: object) => `head.${Buffer.from(JSON.stringify(payload)).toString('base64')}.tail`;
  const cases: [reply: unknown, token: string, name: string][] = [
    [{ data: { me: { user: { name: 'Me' } }, user: { name: 'User' } } }, 'x', 'Me'],
    [{ data: { user: { name: 'User' } } }, token({ name: 'Token' }), 'User'],
    [{ data: { user: null } }, token({ username: 'José' }), 'José'],
    [{ data: { user: { name: '' } } }, token({ name: '', user: 'Third' }), 'Third'],
    [{ data: null }, 'no-dots', 'Unknown'],
    [{ data: null }, 'a.!!.b', 'Unknown'],
  ];
  for (const [reply, accessToken, name] of cases) assert.equal(readUserName(reply, accessToken), name);
});

test('a login fails if the casino does not answer, but does not need the balances and rates', async () => {
  const logIn = async (answered: string) => {
    scriptBridge({
      'casino-view:cookies': () => ({ cookies: '', userAgent: '' }),
      'set-casino-auth-context': () => true,
      'stake-graphql-request': ({ requestBody }: BridgeGraphqlRequest) =>
        requestBody.operationName === answered
          ? replyWith(200, '{"data":{"user":{"name":"ada"}}}')
          : new Promise(() => {}),
    });
    const clock = new ManualClock();
    const login = signIn('stake.test', 'token', clock).catch(({ message }: Error) => message);
    await clock.pass(120_000);
    return login;
  };
  assert.equal(await logIn('nothing'), 'The casino does not answer.');
  const session = await logIn('UserDetails');
  assert.ok(typeof session === 'object');
  assert.deepEqual([session.userName, session.balances, session.currencyConfig], ['ada', [], null]);
});

test('running games hear of a login only when the casino knows the key', async () => {
  const payload = Buffer.from('{"name":"eve"}').toString('base64');
  const somebody = '{"data":{"user":{"balances":[]}}}';
  const nobody = '{"data":{"user":null},"errors":[{"message":"Who are you?"}]}';
  for (const [accessToken, details, balances, expected] of [
    ['mistyped', nobody, nobody, null],
    [`a.${payload}.mistyped`, nobody, nobody, null],
    ['mistyped', '{"data":{"user":null}}', '{"data":{"user":null}}', null],
    [`a.${payload}.b`, '{"data":{"user":null}}', somebody, 'eve'],
    ['nameless', '{"data":{"user":null}}', somebody, 'Unknown'],
    ['known', '{"data":{"user":{"name":"ada"}}}', nobody, 'ada'],
  ] as const) {
    const { asked } = scriptBridge({
      'casino-view:cookies': () => ({ cookies: '', userAgent: '' }),
      'set-casino-auth-context': () => true,
      'stake-graphql-request': ({ requestBody }: BridgeGraphqlRequest) =>
        replyWith(200, requestBody.operationName === 'UserDetails' ? details : balances),
    });
    const session = await signIn('stake.test', accessToken).catch(({ message }: Error) => {
      assert.equal(message, 'The casino does not know this API key.');
      return null;
    });
    assert.equal(session?.userName ?? null, expected, accessToken);
    const isTold = asked.some(({ channel }) => channel === 'set-casino-auth-context');
    assert.equal(isTold, expected !== null, accessToken);
  }
});

test('a login keeps the cookies that the casino has renewed during it', async () => {
  let cookies = 'session=old';
  scriptBridge({
    'casino-view:cookies': () => ({ cookies, userAgent: '' }),
    'set-casino-auth-context': () => true,
    'stake-graphql-request': () => {
      cookies = 'session=new';
      return replyWith(200, '{"data":{"user":{"name":"ada"}}}');
    },
  });
  assert.equal((await signIn('stake.test', 'token')).cookieHeader, 'session=new');
});

test('the ten profiles that were used last are kept, and a removed profile loses its token', async () => {
  const { stored, storage, kept, secrets } = memory();
  const profiles = new Profiles(storage, secrets);
  for (let n = 1; n <= 11; n += 1) await profiles.save({ name: `p${n}`, server: 'a', apiKey: `key-${n}` });
  await profiles.save({ name: 'p5', server: 'a', apiKey: 'new-key' });
  const names = profiles.list().map(({ name }) => name);
  assert.deepEqual(names, ['p5', 'p11', 'p10', 'p9', 'p8', 'p7', 'p6', 'p4', 'p3', 'p2']);
  assert.equal(await profiles.tokenOf(profiles.list()[0]!), 'new-key');
  assert.equal(kept.size, 10);
  assert.doesNotMatch(stored.get('VornProfiles')!, /key/);

  await profiles.remove(profiles.list()[0]!);
  assert.equal(profiles.list().length, 9);
  assert.equal(kept.size, 9);
});

test("a player is identified by the casino's ID, and a new API key replaces the old one", async () => {
  const { storage, secrets } = memory();
  const profiles = new Profiles(storage, secrets);
  const user = { id: 'a', balances: [] };
  for (const [details, name] of [
    [{ user: null }, 'Unknown'],
    [{ user: { id: 'a', name: 'ada' } }, 'ada'],
  ] as const) {
    scriptBridge({
      'casino-view:cookies': () => ({ cookies: '', userAgent: '' }),
      'set-casino-auth-context': () => true,
      'stake-graphql-request': ({ requestBody }: BridgeGraphqlRequest) =>
        replyWith(
          200,
          JSON.stringify({ data: requestBody.operationName === 'UserDetails' ? details : { user } }),
        ),
    });
    const { userId, userName } = await signIn('stake.test', 'token');
    assert.deepEqual([userId, userName], ['a', name]);
  }
  for (const apiKey of ['old', 'new']) {
    await profiles.save({ name: 'Unknown', userId: 'a', server: 'a', apiKey });
    await profiles.save({ name: 'Unknown', userId: 'b', server: 'a', apiKey: 'of another player' });
  }
  const tokens = await Promise.all(profiles.list().map((profile) => profiles.tokenOf(profile)));
  assert.deepEqual(tokens, ['of another player', 'new']);
});

test("without the casino's ID, a profile is identified by mirror and name, or by its token", async () => {
  const { storage, secrets } = memory();
  const profiles = new Profiles(storage, secrets);
  const logins = [
    ['ada', 'a', '1'],
    ['ada', 'b', '1'],
    ['ada', 'a', '2'],
    ['Unknown', 'a', '3'],
    ['Unknown', 'a', '4'],
    ['Unknown', 'a', '3'],
    ['', 'a', '5'],
    ['eve', 'a', ''],
  ] as const;
  for (const [name, server, apiKey] of logins) await profiles.save({ name, server, apiKey });
  const kept = await Promise.all(
    profiles.list().map(async (one) => `${one.name} ${one.server} ${await profiles.tokenOf(one)}`),
  );
  assert.deepEqual(kept, ['Unknown a 3', 'Unknown a 4', 'ada a 2', 'ada b 1']);
});

test('tokens that an older version left in plain text move to the protected storage', async () => {
  const old = { name: 'ada', server: 'a', apiKey: 'profile-key', lastUsedAt: 5 };
  const oldest = { name: 'eve', apiKey: 'oldest-key' };
  const { stored, storage, secrets } = memory({
    ApiKey: 'last-key',
    VornProfiles: JSON.stringify([old, oldest]),
    vornOriginalsAccessToken: 'last-key',
    vornOriginalsCookieHeader: 'session=1',
  });
  const login = new StoredLogin(storage, secrets);
  const profiles = new Profiles(storage, secrets);
  const moved = profiles.protectOldTokens();
  assert.deepEqual(
    profiles.list().map(({ name }) => name),
    ['ada', 'eve'],
    'the player finds his profiles from the first moment',
  );
  // The player signs in before all old tokens have moved. No profile is lost.
  await profiles.save({ name: 'bob', server: 'a', apiKey: 'new-key' });
  await moved;
  assert.deepEqual(
    profiles.list().map(({ name }) => name),
    ['bob', 'ada', 'eve'],
  );
  assert.equal(await login.readApiKey(), 'last-key');
  assert.equal(await login.readApiKey(), 'last-key');
  const tokens = await Promise.all(profiles.list().map((profile) => profiles.tokenOf(profile)));
  assert.deepEqual(tokens, ['new-key', 'profile-key', 'oldest-key']);
  assert.deepEqual([...stored.keys()], ['VornProfiles']);
  assert.doesNotMatch(stored.get('VornProfiles')!, /key/i);
});

test('the bet interval is a number of milliseconds, and may be 0', () => {
  const cases: [unknown, number | null][] = [
    ['250', 250],
    [0, 0],
    ['0.5', 0.5],
    ['-1', null],
    ['', null],
    ['soon', null],
    [undefined, null],
  ];
  for (const [value, expected] of cases) assert.equal(readBetInterval(value), expected, String(value));
});
