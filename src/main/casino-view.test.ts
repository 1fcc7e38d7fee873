/*
 * Plays the casino view and the login secrets against a shell double and a manual clock, so that
 * loads, failures and passing time happen by hand. Every test gets a fresh set from `begin` and
 * sends requests as a page would. A request to open settles with the next phase other than
 * 'loading', so a new window must be given its outcome before the request is awaited. After
 * `navigate` the double reports a load by itself.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ManualClock } from '../common/clock.ts';
import { ShellDouble, type WindowDouble } from '../shell/double.ts';
import { pageAddress } from '../shell/shell.ts';
import { installCasinoView } from './casino-view.ts';
import { Hub } from './hub.ts';
import { installLoginSecrets } from './login-secrets.ts';

function begin() {
  const shell = new ShellDouble();
  const open = (page: string) =>
    shell.openWindow({ url: pageAddress(page), kind: 'app', width: 1, height: 1 });
  // The home window is opened first, so a casino window opened next has index 1 in
  // `shell.windows`.
  const home = open('originals');
  const hub = new Hub(shell, () => shell.windows);
  const clock = new ManualClock();
  installCasinoView({ shell, hub, mirrors: ['stake.test', 'mirror.test'], clock });
  installLoginSecrets(hub, shell.secrets);
  const phases = () => home.received.map(({ payload }) => (payload as { phase: string }).phase);
  return { shell, home, open, clock, phases };
}

test('the casino window shows the chosen mirror, and closes with its home window', async () => {
  const { shell, home, phases } = begin();
  const opened = home.request('casino-view:open', 'stake.test');
  const [, site] = shell.windows;
  site!.loaded.emit();
  assert.equal(await opened, true);
  assert.equal(await home.request('casino-view:open', 'mirror.test'), true);
  assert.equal(shell.windows.length, 2);
  assert.equal(site!.url, 'https://mirror.test/');
  assert.equal(site!.options.kind, 'site');
  home.end();
  assert.equal(site!.isClosed, true);
  // There is no 'closed' at the end: the home window leaves the askers before the casino window
  // closes, so nobody is left to get that phase.
  assert.deepEqual(phases(), ['loading', 'ready', 'loading', 'ready']);
});

test('the casino window stays open until every window that asked for it is closed', async () => {
  const { shell, home, open, phases } = begin();
  const game = open('originals-game');
  const opened = game.request('casino-view:open', 'stake.test');
  const site = shell.windows.at(-1)!;
  site.loaded.emit();
  await opened;
  await home.request('casino-view:open', 'stake.test');
  game.end();
  // The first load is missing from this list, since the home window gets phases only after it has
  // asked for the view itself.
  assert.deepEqual([site.isClosed, phases()], [false, ['loading', 'ready']]);
  home.end();
  assert.equal(site.isClosed, true);
});

test('a load that fails without a clear reason is tried again, and an aborted one is not a failure', async () => {
  const cases = [
    { code: -3, description: 'net::ERR_ABORTED', isFailure: false, reloads: false },
    { code: -2, description: 'net::ERR_FAILED', isFailure: true, reloads: true },
    { code: -105, description: 'net::ERR_NAME_NOT_RESOLVED', isFailure: true, reloads: false },
  ];
  for (const { code, description, isFailure, reloads } of cases) {
    const { shell, home, clock, phases } = begin();
    // The rejection becomes a plain message at once, because it comes while the clock is still
    // being moved.
    const opened = home.request('casino-view:open', 'stake.test').catch((error: Error) => error.message);
    const site = shell.windows[1]!;
    site.failed.emit({ url: site.url, code, description });
    // One millisecond short of the 2000 ms delay, so the reload must not have begun.
    await clock.pass(1999);
    assert.deepEqual(phases(), isFailure ? ['loading', 'failed'] : ['loading']);
    await clock.pass(1);
    assert.equal(phases().at(-1), reloads ? 'ready' : isFailure ? 'failed' : 'loading');
    // The aborted load has left its request waiting, and this settles it. The other requests were
    // rejected earlier, so a late 'ready' can't change them.
    site.loaded.emit();
    assert.equal(await opened, isFailure ? `stake.test could not be loaded: ${description}` : true);
  }
});

test('the page that failed is tried again, unless the player has gone on to another', async () => {
  const help = 'https://stake.test/help';
  const cases: [goOn: (site: WindowDouble, home: WindowDouble) => Promise<unknown>, shown: string][] = [
    [async () => {}, help],
    [(site) => site.navigate('https://stake.test/rules'), 'https://stake.test/rules'],
    [(_, home) => home.request('casino-view:open', 'mirror.test'), 'https://mirror.test/'],
  ];
  for (const [goOn, shown] of cases) {
    const { shell, home, clock } = begin();
    home.request('casino-view:open', 'stake.test').catch(() => {});
    const site = shell.windows[1]!;
    // The failed address is not the one that was asked for, so the reload has to take it from the
    // signal.
    site.failed.emit({ url: help, code: -2, description: 'net::ERR_FAILED' });
    // Half of the 2000 ms delay, so the reload is still pending when the player goes on.
    await clock.pass(1000);
    await goOn(site, home);
    await clock.pass(5000);
    assert.equal(site.url, shown);
  }
});

// The last host only begins with a mirror's name. Comparing the start of the name would let it
// through.
test("only the player's mirrors are opened, and only their own cookies are read", async () => {
  const { shell, home } = begin();
  await shell.cookies.write('https://stake.test/', { name: 'session', value: 'a=b' });
  await shell.cookies.write('https://stake.test/', { name: 'check', value: '1' });
  await shell.cookies.write('https://elsewhere.test/', { name: 'other', value: '2' });
  const cookies = (host: string) => home.request('casino-view:cookies', host);
  assert.deepEqual(await cookies('stake.test'), { cookies: 'session=a=b; check=1', userAgent: 'Double/1.0' });
  assert.deepEqual(await cookies('mirror.test'), { cookies: '', userAgent: 'Double/1.0' });
  await assert.rejects(cookies('elsewhere.test'), /not among your mirrors/);
  await assert.rejects(
    home.request('casino-view:open', 'stake.test.elsewhere.test'),
    /not among your mirrors/,
  );
});

test('the home page reaches the secrets of the login and no others', async () => {
  const { home } = begin();
  await home.request('login-secret:write', { name: 'VornProfiles:a-1', secret: 'token' });
  assert.equal(await home.request('login-secret:read', 'VornProfiles:a-1'), 'token');
  // Writing null removes the secret, and the next read gives null instead of an error.
  await home.request('login-secret:write', { name: 'VornProfiles:a-1', secret: null });
  assert.equal(await home.request('login-secret:read', 'VornProfiles:a-1'), null);
  await assert.rejects(home.request('login-secret:read', 'other'), /no secret of the login/);
});
