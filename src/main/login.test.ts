import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ShellDouble } from '../shell/double.ts';
import { CasinoAuthorization, isCasinoAddress } from './auth.ts';
import { joinCookies, splitCookieHeader } from './cookie-header.ts';

const LOGIN = {
  apiUrl: 'https://stake.test/_api/graphql',
  accessToken: 'token',
  cookieHeader: 'b=3; c=4',
  userAgent: 'Browser/1',
};
const MIRROR = { ...LOGIN, apiUrl: 'https://mirror.test/_api/graphql', accessToken: 'other' };

function signIn(login: Partial<typeof LOGIN> = LOGIN) {
  const { cookies } = new ShellDouble();
  let accounts = 1;
  const authorization = new CasinoAuthorization(cookies, () => {
    accounts += 1;
  });
  authorization.updateCasinoAuthFromParams(login);
  const cookiesAt = async (origin: string) => {
    await authorization.cookiesStored(origin);
    return joinCookies(await cookies.read(`${origin}/`));
  };
  return { authorization, cookies, cookiesAt, accounts: () => accounts };
}

test('only the hosts that the player trusts are the casino, and only over https', () => {
  const cases: [address: string, isCasino: boolean][] = [
    ['https://stake.test/x', true],
    ['https://other.test:8443/x', true],
    ['https://stake.evil.test/x', false],
    ['https://stake.test.evil.test/x', false],
    ['https://stake.test:8443/x', false],
    ['http://stake.test/x', false],
    ['x', false],
  ];
  for (const [address, isCasino] of cases) {
    assert.equal(isCasinoAddress(address, ['stake.test', 'Other.test:8443']), isCasino, address);
  }
});

test('a new login replaces the old one, and a new token is reported', () => {
  const { authorization, accounts } = signIn({ ...LOGIN, accessToken: '' });
  authorization.updateCasinoAuthFromParams({ ...LOGIN, apiUrl: 'nonsense', accessToken: 'x' });
  assert.equal(authorization.context?.accessToken, '');
  authorization.updateCasinoAuthFromParams(LOGIN);
  authorization.updateCasinoAuthFromParams({ ...LOGIN });
  assert.equal(accounts(), 1);

  authorization.amend({ accessToken: 'other', cookieHeader: '' });
  assert.equal(accounts(), 2);
  assert.deepEqual(authorization.context, { ...LOGIN, accessToken: 'other', origin: 'https://stake.test' });

  authorization.updateCasinoAuthFromParams({ apiUrl: 'https://stake.test/_api/graphql' });
  assert.deepEqual(authorization.context, {
    apiUrl: 'https://stake.test/_api/graphql',
    origin: 'https://stake.test',
    accessToken: '',
    cookieHeader: '',
    userAgent: '',
  });
});

test('a new token is reported as that of the same player or of another one', () => {
  const heard: boolean[] = [];
  const authorization = new CasinoAuthorization(new ShellDouble().cookies, (isSame) => heard.push(isSame));
  for (const [userId, accessToken] of [
    ['ada', 'first'],
    ['ada', 'second'],
    ['bob', 'third'],
  ] as const)
    authorization.updateCasinoAuthFromParams({ ...LOGIN, userId, accessToken });
  authorization.amend({ accessToken: 'fourth' });
  authorization.amend({ accessToken: 'fifth', userId: 'ada' });
  assert.deepEqual(heard, [true, false, true, false]);
});

test('each address of the casino keeps a login and cookies of its own', async () => {
  const { authorization, cookiesAt } = signIn();
  authorization.updateCasinoAuthFromParams({ ...MIRROR, cookieHeader: 'b=5' });
  assert.deepEqual(
    [authorization.loginAt('https://stake.test'), authorization.loginAt('https://mirror.test')].map(
      (login) => login?.accessToken,
    ),
    ['token', 'other'],
  );
  assert.equal(await cookiesAt('https://stake.test'), 'b=3; c=4');
  assert.equal(await cookiesAt('https://mirror.test'), 'b=5');
});

test('the cookies of a login are written only once, because the casino may renew them', async () => {
  const { authorization, cookies, cookiesAt } = signIn({});
  const write = cookies.write.bind(cookies);
  cookies.write = async (url, cookie) => {
    if (cookie.name === 'refused') throw new Error('refused');
    await write(url, cookie);
  };
  const login = { ...LOGIN, cookieHeader: 'a=1; refused=2; c=3' };
  authorization.updateCasinoAuthFromParams(login);
  assert.equal(await cookiesAt('https://stake.test'), 'a=1; c=3');
  await cookies.write('https://stake.test/', { name: 'a', value: 'new' });

  // The next game window sends the same cookies again.
  authorization.updateCasinoAuthFromParams({ ...login });
  assert.equal(await cookiesAt('https://stake.test'), 'a=new; c=3');
  authorization.updateCasinoAuthFromParams(LOGIN);
  assert.equal(await cookiesAt('https://stake.test'), 'a=new; c=4; b=3');
});

test('a cookie header is split into names and values', () => {
  assert.deepEqual(splitCookieHeader(' k = v=w ;; flag; =x; empty='), [
    { name: 'k', value: 'v=w' },
    { name: 'empty', value: '' },
  ]);
});
