import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { GameParams } from '../common/session.ts';
import { ShellDouble } from '../shell/double.ts';
import { startApplication } from './application.ts';
import { readStart } from './settings.ts';

test('the cookies of a login are stored before its window gets the reply', async () => {
  const shell = new ShellDouble();
  startApplication(shell, readStart({ VORN_PROFILE: '/nowhere' }));
  const home = shell.windows[0]!;
  const cookiesOf = (address: string) => home.request('get-webview-cookies', address);

  assert.equal(await cookiesOf('https://stake.com/'), '');
  const login = { apiUrl: 'https://stake.com/_api/graphql', accessToken: 'token', cookieHeader: 'a=1; b=2' };
  assert.equal(await home.request('set-casino-auth-context', login), true);
  assert.equal(await cookiesOf('https://stake.com/'), 'a=1; b=2');

  // An invalid login changes nothing, and the request still succeeds.
  assert.equal(await home.request('set-casino-auth-context', { apiUrl: 'nonsense' }), true);
  assert.equal(await cookiesOf('https://stake.com/'), 'a=1; b=2');
});

test('cookies that cannot be read are null', async (t) => {
  t.mock.method(console, 'error', () => {});
  const shell = new ShellDouble();
  startApplication(shell, readStart({ VORN_PROFILE: '/nowhere' }));
  assert.equal(await shell.windows[0]!.request('get-webview-cookies', 'nonsense'), null);
});

test('a game window shows the pages about scripts that the settings name, and no other', async () => {
  const shell = new ShellDouble();
  const start = readStart({ VORN_PROFILE: '/nowhere' });
  const scripts = { enabled: true, docsUrl: 'https://docs.test/code', communityUrl: 'file:///etc/passwd' };
  const { openGame } = startApplication(shell, { ...start, settings: { ...start.settings, scripts } });
  openGame({ gameId: 'dice' } as GameParams);
  const game = shell.windows.at(-1)!;
  for (const page of ['docs', 'community', 'constructor']) {
    game.notify('open-scripts-page', { page, gameId: 'dice' });
  }
  game.notify('open-scripts-page', { page: 'docs', gameId: '../../' });
  const docs = 'https://docs.test/code#game-dice';
  assert.deepEqual(shell.openedFiles, [docs]);

  shell.openFile = async () => 'The system knows no browser.';
  game.notify('open-scripts-page', { page: 'docs', gameId: 'dice' });
  await new Promise(setImmediate);
  assert.equal(shell.windows.at(-1)?.url, docs);
});
