import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ShellDouble } from '../shell/double.ts';
import { PAGES_ORIGIN, pageAddress, type Sender } from '../shell/shell.ts';
import { Hub } from './hub.ts';

function begin() {
  const shell = new ShellDouble();
  const open = (page: string) =>
    shell.openWindow({ url: pageAddress(page, 'gameId=dice'), kind: 'app', width: 1, height: 1 });
  const [home, game, closed, site] = [
    open('originals'),
    open('originals-game'),
    open('originals'),
    open('originals'),
  ];
  const hub = new Hub(shell, () => [home, game, closed]);
  hub.answer('get-app-version', () => '1');
  hub.answer('get-webview-cookies', () => 'a=1');
  closed.end();
  return { hub, home, game, closed, site };
}

test('a message is only accepted from the top frame of our own windows, on a page that may send it', async () => {
  const { home, game, closed, site } = begin();
  const asked = async (window: typeof home, channel: string, sender?: Partial<Sender>) =>
    window.request(channel, undefined, sender).then(
      () => true,
      () => false,
    );
  assert.deepEqual(
    {
      home: await asked(home, 'get-webview-cookies'),
      gameForAnyPage: await asked(game, 'get-app-version'),
      gameForHomeOnly: await asked(game, 'get-webview-cookies'),
      frame: await asked(home, 'get-app-version', { isTopFrame: false }),
      otherSite: await asked(home, 'get-app-version', { url: 'https://stake.com/originals.html' }),
      otherPage: await asked(home, 'get-app-version', { url: `${PAGES_ORIGIN}/images/originals.html` }),
      closedWindow: await asked(closed, 'get-app-version'),
      siteWindow: await asked(site, 'get-app-version'),
      unknownMessage: await asked(home, 'constructor'),
      unanswered: await asked(home, 'stake-request'),
    },
    {
      home: true,
      gameForAnyPage: true,
      gameForHomeOnly: false,
      frame: false,
      otherSite: false,
      otherPage: false,
      closedWindow: false,
      siteWindow: false,
      unknownMessage: false,
      unanswered: false,
    },
  );
});

test('a notice that fails is only logged', (t) => {
  const error = t.mock.method(console, 'error', () => {});
  const { hub, home, game } = begin();
  hub.hear('close-all-game-windows', () => {
    throw new Error('broken');
  });
  home.notify('close-all-game-windows');
  game.notify('originals-wss-event', {});
  assert.equal(error.mock.callCount(), 2);
});
