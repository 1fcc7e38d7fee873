import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { until } from '../practice/until.ts';
import { type BridgeReply, REQUEST_NOT_SENT } from '../src/common/bridge.ts';
import type { PageMessages } from '../src/common/messages.ts';
import { next } from '../src/common/signal.ts';

const MIRROR = 'https://mirror.practice.test';

let play: Playing;
before(async () => {
  play = await startPlaying({
    hasBlankPages: true,
    settings: { mirrors: ['stake.practice.test', 'mirror.practice.test', 'nobody.invalid'] },
  });
});
after(() => play.stop());

declare const vornMessages: PageMessages;
declare const events: unknown[];

/** Sends a GraphQL request as our pages do. */
function ask(page: PageHandle, origin = play.simulator.url): Promise<BridgeReply> {
  return page.run(
    (url, accessToken) =>
      vornMessages.request('stake-graphql-request', {
        apiUrl: `${url}/_api/graphql`,
        accessToken,
        requestBody: { operationName: 'UserBalances', query: 'query UserBalances { user { id } }' },
      }),
    origin,
    play.simulator.account.token,
  );
}

test('a request travels from a window through the casino page and back', async () => {
  const { ok, status, body } = await ask(play.home);
  assert.deepEqual([ok, status], [true, 200]);
  assert.ok(JSON.parse(body).data.user.id);
});

test('requests carry the cookies of the profile and those of the login', async () => {
  const { shell, simulator, openGame, home } = play;
  await shell.cookies.write(simulator.url, { name: 'a', value: '1' });
  await shell.cookies.write(simulator.url, { name: 'b', value: '2' });
  await openGame('dice', { cookieHeader: 'b=3; c=4' });
  await ask(home);
  const { headers } = simulator.requests.at(-1)!;
  assert.equal(headers.cookie, 'a=1; b=3; c=4');
  assert.equal(headers.origin, simulator.url);
  assert.equal(headers['user-agent'], await home.run(() => navigator.userAgent));
});

test('a site in its own window gets neither the cookies nor the access token of the login', async () => {
  const { shell, simulator } = play;
  const site = shell.openWindow({ url: `${MIRROR}/site`, kind: 'site', width: 600, height: 400 });
  await new Promise<void>((resolve) => site.loaded.listen(resolve));
  const { headers } = simulator.requests.findLast(({ path }) => path === '/site')!;
  assert.deepEqual([headers.cookie, headers['x-access-token']], [undefined, undefined]);
  site.close();
});

test('each casino address gets one hidden page, and opening it does not close a live socket', async () => {
  const { simulator, home } = play;
  await home.run(
    (serverUri) => {
      const heard: unknown[] = [];
      Object.assign(globalThis, { events: heard });
      vornMessages.listen('stake-ws-event', (event) => heard.push(event));
      return vornMessages.request('stake-ws-open', { clientId: 'live', serverUri });
    },
    `${simulator.url.replace('https', 'wss')}/_api/websockets`,
  );
  await home.waitFor(() => events.length === 1);
  // The casino closes a socket that doesn't send its access token within ten seconds.
  const greeting = { type: 'connection_init', payload: { accessToken: simulator.account.token } };
  await home.run(
    (data) => vornMessages.request('stake-ws-send', { clientId: 'live', data }),
    JSON.stringify(greeting),
  );
  await home.waitFor(() => events.length === 2);
  const { headers } = simulator.requests.findLast(({ path }) => path === '/_api/websockets')!;
  assert.equal(headers.cookie, 'a=1; b=3; c=4');

  const loads = () =>
    simulator.requests.filter(({ host, path }) => host === 'mirror.practice.test' && path === '/');
  const replies = await Promise.all([ask(home, MIRROR), ask(home, MIRROR), ask(home), ask(home, MIRROR)]);
  assert.deepEqual(
    replies.map(({ status }) => status),
    [200, 200, 200, 200],
  );
  assert.equal(loads().length, 1);
  assert.deepEqual(await home.run(() => events), [
    { clientId: 'live', type: 'open' },
    { clientId: 'live', type: 'message', data: '{"type":"connection_ack"}' },
  ]);
});

test('a request to an address without a server counts as not sent, and the next request works', async () => {
  const failure = await play.home.run(
    (apiUrl) =>
      vornMessages
        .request('stake-request', { apiUrl })
        .then(String, ({ message, code }) => ({ message, code })),
    'https://nobody.invalid/x',
  );
  assert.deepEqual(failure, {
    message: 'Failed to load https://nobody.invalid/: -105 net::ERR_NAME_NOT_RESOLVED',
    code: REQUEST_NOT_SENT,
  });
  assert.equal((await ask(play.home)).status, 200);
});

test('an account has one sports window, which closes when its page has ended its work', async () => {
  const { application, shell, openGame, params } = play;
  const sports = await openGame('sports');
  const open = shell.windows.length;
  assert.equal(application.openGame(params('sports', { userName: 'PLAYER ' })), sports.window);
  assert.equal(shell.windows.length, open);

  await sports.run(() => {
    const ended = new Promise<void>((resolve) => Object.assign(globalThis, { endWork: resolve }));
    globalThis.vornBeforeClose = () => {
      document.title = 'ending';
      return ended;
    };
  });
  application.windows.closeAllGameWindows();
  await sports.waitFor(() => document.title === 'ending');
  const closed = next(sports.window.closed);
  assert.equal(sports.window.isClosed, false);
  await sports.run(() => (globalThis as unknown as { endWork(): void }).endWork());
  await closed;
});

test('a crash of the casino page fails all open requests, and the next request works', async () => {
  const { simulator, home, casinoPages } = play;
  const before = simulator.requests.length;
  const pages = casinoPages.length;
  simulator.misbehave({ on: 'UserBalances', answer: 'nothing', times: 10 });
  const running = Promise.allSettled(Array.from({ length: 10 }, () => ask(home)));
  await until(() => simulator.requests.length >= before + 10, 'The requests do not arrive.');
  const { session } = await casinoPages[0]!.page.attached;
  session.send('Page.crash').catch(() => {});
  assert.deepEqual(new Set((await running).map(({ status }) => status)), new Set(['rejected']));
  assert.equal((await ask(home)).status, 200);
  assert.equal(casinoPages.length, pages + 1);
  assert.deepEqual(await home.run(() => events.at(-1)), {
    clientId: 'live',
    type: 'close',
    code: 1006,
    reason: 'Stake page crashed',
    wasClean: false,
  });
});

test('a cookie renewed by the casino replaces the one from the login', async () => {
  const { simulator, home } = play;
  const renew = async (value: string) => {
    const cookie = `wall=${value}; Path=/; Secure; HttpOnly; SameSite=None; Partitioned`;
    simulator.misbehave({ on: 'UserBalances', cookie });
    await ask(home);
  };
  await renew('1');
  for (const known of ['1', '0']) {
    await home.run(
      (apiUrl, cookieHeader) => vornMessages.request('set-casino-auth-context', { apiUrl, cookieHeader }),
      `${simulator.url}/_api/graphql`,
      `wall=${known}`,
    );
    await renew('2');
    await ask(home);
    const { cookie = '' } = simulator.requests.at(-1)!.headers;
    assert.deepEqual(cookie.match(/wall=./g), ['wall=2']);
  }
});
