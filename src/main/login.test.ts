import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ShellDouble } from '../shell/double.ts';
import { CasinoAuthorization } from './auth.ts';
import { joinCookies, mergeCookieHeaders, splitCookieHeader } from './cookie-header.ts';
import { casinoHeaders } from './headers.ts';

const LOGIN = {
  apiUrl: 'https://stake.test/_api/graphql',
  accessToken: 'token',
  cookieHeader: 'b=3; c=4',
  userAgent: 'Browser/1',
};

function signIn(login: Partial<typeof LOGIN> = LOGIN) {
  const { cookies } = new ShellDouble();
  let accounts = 1;
  const authorization = new CasinoAuthorization(cookies, () => {
    accounts += 1;
  });
  authorization.updateCasinoAuthFromParams(login);
  const rewrite = casinoHeaders(authorization, {
    mirrors: ['mirror.test', 'Other.test:8443'],
    gameProviders: [{ addressPrefix: 'https://games.test/', origin: 'https://provider.test' }],
  });
  const send = (url: string, headers = {}, isFromHiddenPage = true) =>
    rewrite({ url, headers, isFromHiddenPage });
  return { authorization, cookies, send, accounts: () => accounts };
}

test('a casino request carries the login, and what it brings itself stays', () => {
  const { send } = signIn();
  assert.deepEqual(
    send('https://stake.test/x', { accept: '*/*', cookie: 'a=1; b=2', 'x-access-token': '' }),
    {
      accept: '*/*',
      cookie: 'a=1; b=3; c=4',
      origin: 'https://stake.test',
      referer: 'https://stake.test/',
      'user-agent': 'Browser/1',
      'x-access-token': 'token',
    },
  );
  assert.equal(send('https://stake.test/x', { 'x-access-token': 'own' })['x-access-token'], 'own');
  assert.ok(!('cookie' in signIn({ ...LOGIN, cookieHeader: '' }).send('https://stake.test/x')));
});

test('nobody but the player’s casino and his mirrors gets the login', () => {
  const { send } = signIn();
  const own = { accept: '*/*' };
  const gets = (url: string, isFromHiddenPage = true) => send(url, own, isFromHiddenPage) !== own;
  assert.deepEqual(
    {
      casino: gets('https://stake.test/x'),
      mirror: gets('https://mirror.test/x'),
      mirrorWithPort: gets('https://other.test:8443/x'),
      alikeName: gets('https://stake.evil.test/x'),
      longerName: gets('https://stake.test.evil.test/x'),
      otherPort: gets('https://stake.test:8443/x'),
      inTheClear: gets('http://stake.test/x'),
      noAddress: gets('x'),
      siteInAWindow: gets('https://stake.test/x', false),
    },
    {
      casino: true,
      mirror: true,
      mirrorWithPort: true,
      alikeName: false,
      longerName: false,
      otherPort: false,
      inTheClear: false,
      noAddress: false,
      siteInAWindow: false,
    },
  );
  assert.deepEqual(send('https://games.test/play'), { origin: 'https://provider.test' });
});

test('a new login replaces the old one; another account is told apart by its token', () => {
  const { authorization, accounts } = signIn({ ...LOGIN, accessToken: '' });
  authorization.updateCasinoAuthFromParams({ ...LOGIN, apiUrl: 'nonsense', accessToken: 'x' });
  assert.equal(authorization.context?.accessToken, '');
  authorization.updateCasinoAuthFromParams(LOGIN);
  authorization.updateCasinoAuthFromParams({ ...LOGIN });
  assert.equal(accounts(), 1);

  authorization.amend({ accessToken: 'other', cookieHeader: '' });
  assert.equal(accounts(), 2);
  assert.deepEqual(authorization.context, { ...LOGIN, accessToken: 'other', origin: 'https://stake.test' });

  authorization.updateCasinoAuthFromParams({ apiUrl: 'https://mirror.test/_api/graphql' });
  assert.deepEqual(authorization.context, {
    apiUrl: 'https://mirror.test/_api/graphql',
    origin: 'https://mirror.test',
    accessToken: '',
    cookieHeader: '',
    userAgent: '',
  });
});

test('the login’s cookies move into the profile, where the casino may renew them', async () => {
  const { authorization, cookies, send } = signIn({ ...LOGIN, cookieHeader: 'a=1; refused=2; c=3' });
  const write = cookies.write.bind(cookies);
  cookies.write = async (url, cookie) => {
    if (cookie.name === 'refused') throw new Error('refused');
    await write(url, cookie);
  };
  await authorization.syncCookieHeaderToSession();
  assert.equal(joinCookies(await cookies.read('https://stake.test/')), 'a=1; c=3');
  await cookies.write('https://stake.test/', { name: 'a', value: 'new' });

  // The next game window brings the cookies of the login once more.
  authorization.updateCasinoAuthFromParams({ ...LOGIN, cookieHeader: 'a=1; refused=2; c=3' });
  await authorization.syncCookieHeaderToSession();
  const cookie = joinCookies(await cookies.read('https://stake.test/'));
  assert.equal(send('https://stake.test/x', { cookie }).cookie, 'a=new; c=3; refused=2');
  assert.equal(send('https://mirror.test/x', { cookie: 'a=0' }).cookie, 'a=1; refused=2; c=3');

  authorization.updateCasinoAuthFromParams(LOGIN);
  assert.equal(send('https://stake.test/x', { cookie: 'a=new' }).cookie, 'a=new; b=3; c=4');
});

test('cookie headers', () => {
  assert.deepEqual(splitCookieHeader(' k = v=w ;; flag; =x; empty='), [
    { name: 'k', value: 'v=w' },
    { name: 'empty', value: '' },
  ]);
  assert.equal(mergeCookieHeaders('a=1; b=2; a=3', 'b=4; d=5'), 'a=3; b=4; d=5');
  assert.equal(mergeCookieHeaders(undefined, 'a=1'), 'a=1');
});
