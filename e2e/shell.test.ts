import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { after, test } from 'node:test';
import { childrenWith, killNetworkProcess } from '../practice/processes.ts';
import { removeFolder, until } from '../practice/until.ts';
import type { Json } from '../src/common/json.ts';
import { Emitter, next } from '../src/common/signal.ts';
import { findBrowser, startBrowser } from '../src/shell/chromium/browser.ts';
import { type ChromiumShell, startChromium } from '../src/shell/chromium/chromium.ts';
import { connect } from '../src/shell/chromium/connection.ts';
import type { ChromiumHiddenPage } from '../src/shell/chromium/hidden-page.ts';
import type { ChromiumWindow } from '../src/shell/chromium/window.ts';
import { type LoadFailure, pageAddress, type Sender } from '../src/shell/shell.ts';

const folder = mkdtempSync(join(tmpdir(), 'vorn-shell-'));
const pagesFolder = join(folder, 'pages');
mkdirSync(pagesFolder);
for (const page of ['one', 'two']) {
  writeFileSync(join(pagesFolder, `${page}.html`), '<!doctype html><script src="first.js"></script>');
}
writeFileSync(
  join(pagesFolder, 'first.js'),
  `const found = Object.getOwnPropertyNames(window).filter((name) => /vorn/i.test(name));
  const heard = [];
  const leave = vornMessages.listen('news', (news) => heard.push(news));`,
);

const BODIES: Readonly<Record<string, string>> = {
  // These elements never load.
  '/picture': '<img src="/silent">',
  '/script': '<script defer src="/silent"></script>',
  '/endless': '<script>for (;;);</script>',
};
const seen: { path: string; headers: IncomingHttpHeaders }[] = [];
/** A page has closed, or has gone on to another address, while it was waiting for its picture. */
const left = new Emitter<string>();
const server = createServer(({ url: path = '', headers }, response) => {
  seen.push({ path, headers });
  if (path === '/silent') return void response.on('close', () => left.emit(headers.referer ?? ''));
  if (headers.host?.startsWith('provider.')) {
    // The provider only answers its own pages. They may send cookies and JSON.
    const isOwn = headers.origin === 'http://provider.test';
    response.writeHead(isOwn ? 200 : 403, {
      'Access-Control-Allow-Origin': 'http://provider.test',
      'Access-Control-Allow-Credentials': 'true',
      'Access-Control-Allow-Headers': 'content-type',
    });
    return response.end('the provider');
  }
  if (path === '/away') response.writeHead(302, { Location: `${elsewhere}/there` });
  else if (path === '/file') response.writeHead(200, { 'Content-Disposition': 'attachment' });
  else response.writeHead(200, { 'Content-Type': 'text/html', 'Set-Cookie': 'own=1; HttpOnly' });
  response.end(`${BODIES[path] ?? ''}<script>var found = typeof vornMessages + typeof vornPost</script>`);
});
await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
const { port } = server.address() as AddressInfo;
const site = `http://site.test:${port}`;
const elsewhere = `http://elsewhere.test:${port}`;

const start = {
  profileFolder: join(folder, 'profile'),
  browser: process.env.VORN_BROWSER ?? '',
  flags: ['--host-resolver-rules=MAP *.test 127.0.0.1', '--disable-features=LocalNetworkAccessChecks'],
  headless: true,
  pagesFolder,
};
const shell = await startChromium(start);
after(async () => {
  await shell.quit();
  server.close().closeAllConnections();
  await removeFolder(folder);
});

async function open(url: string, options = {}, on: ChromiumShell = shell): Promise<ChromiumWindow> {
  const window = on.openWindow({ url, kind: 'app', width: 600, height: 400, ...options });
  await next(window.loaded);
  return window;
}

const hidden = { origin: site, width: 1280, height: 900, noticeFunction: 'tellShell', patienceMs: 60_000 };

async function openHidden(path: string, more: object = {}): Promise<ChromiumHiddenPage> {
  const page = shell.openHiddenPage({ ...hidden, ...more });
  await Promise.all([next(page.loaded), page.navigate(site + path)]);
  return page;
}

const home = shell.openWindow({ url: pageAddress('one'), kind: 'app', width: 600, height: 400 });

/** For tests that would wait forever if they failed. */
const patience = { timeout: 60_000 };

test('a second window can be opened while the first one is still loading', patience, async () => {
  const early = await open(pageAddress('two'));
  early.close();
  assert.equal(await home.run('() => location.pathname'), '/one.html');
});

test('a window can be opened while the first one is reloading', patience, async () => {
  for (let time = 0; time < 3; time++) {
    home.run('() => void setTimeout(() => location.reload())').catch(() => {});
    const window = await open(pageAddress('two'));
    window.close();
    await next(window.closed);
  }
});

test('a page has vornMessages before its first script runs, and no other global of the shell', async () => {
  assert.deepEqual(await home.run('() => found'), ['vornMessages']);
  assert.equal(await home.run('() => Object.isFrozen(vornMessages)'), true);
});

test('requests are answered, errors keep their code, and pushes reach only current listeners', async () => {
  const senders: Sender[] = [];
  shell.receiveMessages((sender, { kind, channel, payload }) => {
    senders.push(sender);
    if (channel === 'fail') throw Object.assign(new Error('No seed'), { code: 'SEED_NOT_BOUND' });
    return [kind, channel, payload];
  });
  const odd = { text: '</script>\u2028"\'`$0', list: [1, null, JSON.parse('{"__proto__":1}')] };
  const ask = `async (payload) => [
    await vornMessages.request('ask', payload),
    await vornMessages.request('fail').catch(({ message, code }) => [message, code]),
  ]`;
  assert.deepEqual(await home.run(ask, odd), [
    ['request', 'ask', odd],
    ['No seed', 'SEED_NOT_BOUND'],
  ]);
  assert.equal(senders[0]?.window, home);
  assert.deepEqual([senders[0]?.url, senders[0]?.isTopFrame], [pageAddress('one'), true]);

  home.send('news', odd, 'and more');
  await home.run('() => leave()');
  home.send('news', 'too late');
  assert.deepEqual(await home.run('() => heard'), [odd, 'and more']);
});

test('a page cannot pretend to be another page by changing its address', async () => {
  const senders: Sender[] = [];
  shell.receiveMessages((sender) => senders.push(sender));
  const window = await open(pageAddress('two'));
  await window.run(`() => { history.pushState(null, '', '/one.html'); return vornMessages.request('who') }`);
  assert.equal(senders[0]?.url, pageAddress('two'));
  window.close();
  await next(window.closed);
});

test('a late reply to a page does not reach the next page of the same window', async () => {
  const answers: ((answer: string) => void)[] = [];
  shell.receiveMessages(() => new Promise((resolve) => answers.push(resolve)));
  const window = await open(pageAddress('two'));
  const ask = `() => { window.answer = vornMessages.request('wait') }`;
  await window.run(ask);
  await Promise.all([next(window.loaded), window.navigate(pageAddress('two'))]);
  await window.run(ask);
  answers[0]?.('for the first');
  await window.run('() => 0');
  answers[1]?.('for the second');
  assert.equal(await window.run('() => answer'), 'for the second');
  window.close();
  await next(window.closed);
});

test('a site has no access to our messages', async () => {
  const window = await open(`${site}/`, { kind: 'site' });
  assert.equal(await window.run('() => found'), 'undefinedundefined');
  window.close();
  await next(window.closed);
});

test('a page opened by a site closes with the site', patience, async () => {
  const window = await open(`${site}/`, { kind: 'site' });
  await window.page.run(`() => void open('/picture', '', 'noopener')`, [], true);
  const isOpen = () => seen.some(({ headers }) => headers.referer === `${site}/picture`);
  await until(isOpen, 'The other page has not opened.');
  const closed = next(left, (page) => page === `${site}/picture`);
  window.close();
  await closed;
});

test('a hidden page sends notices, its timers are not slowed down, and dialogs do not block it', async () => {
  const page = await openHidden('/');
  const notice = next(page.notices);
  const ms = await page.run<number>(`async () => {
    const { stringify } = JSON;
    JSON.stringify = () => 'no JSON';
    tellShell({ hello: 0 });
    JSON.stringify = stringify;
    tellShell({ hello: 1 });
    alert('Welcome');
    if (confirm('Agree?') || window.open('/')) return Infinity;
    const began = performance.now();
    for (let ticks = 0; ticks < 30; ticks++) await new Promise((resolve) => setTimeout(resolve, 10));
    return performance.now() - began;
  }`);
  assert.deepEqual(await notice, { hello: 1 });
  // If the browser slows a hidden page down, each tick takes a second.
  assert.ok(ms < 15_000, `${ms} ms`);
  page.close();
});

test('our pages hold a lock, so that the browser does not freeze them in the background', async () => {
  const window = await open(pageAddress('one'));
  const held = await window.run('async () => (await navigator.locks.query()).held.map(({ mode }) => mode)');
  assert.deepEqual(held, ['shared', 'shared'], 'one for each window');
  window.close();
});

test('a hidden page finishes loading even if a picture or a script never arrives', patience, async () => {
  const pages = await Promise.all(['/picture', '/script'].map((path) => openHidden(path)));
  for (const page of pages) {
    assert.equal(page.isLoading, false);
    assert.equal(await page.run('() => found'), 'undefinedundefined');
    page.close();
  }
});

test('calls in a page fail when the page navigates, crashes or closes', async () => {
  const ends: [string, (page: ChromiumHiddenPage) => unknown][] = [
    ['leaves', (page) => page.navigate(`${site}/next`)],
    ['crashes', async (page) => (await page.page.attached).session.send('Page.crash').catch(() => {})],
    ['closes', (page) => page.close()],
  ];
  for (const [name, end] of ends) {
    const page = await openHidden('/');
    const calls = Array.from({ length: 10 }, () => page.run(`() => fetch('/silent')`));
    const results = Promise.allSettled(calls);
    await page.run('() => 0');
    end(page);
    const statuses = (await results).map(({ status }) => status);
    assert.deepEqual(new Set(statuses), new Set(['rejected']), name);
    page.close();
  }
  const page = await openHidden('/again');
  assert.equal(await page.run('() => location.pathname'), '/again');
  page.close();
});

test('a failed load is reported once, with its reason', async () => {
  const page = await openHidden('/');
  const failures: LoadFailure[] = [];
  page.failed.listen((failure) => failures.push(failure));
  await Promise.all([next(page.failed), page.navigate('http://nowhere.invalid/')]);
  await Promise.all([next(page.loaded), page.navigate(`${site}/back`)]);
  const url = 'http://nowhere.invalid/';
  assert.deepEqual(failures, [{ url, description: 'net::ERR_NAME_NOT_RESOLVED', code: -105 }]);
  page.close();
});

test('a hidden page that is led to another site closes, and nothing runs there', async () => {
  const ways: ((page: ChromiumHiddenPage) => unknown)[] = [
    (page) => page.navigate(`${site}/away`),
    (page) => page.run(`(url) => { location.href = url }`, `${elsewhere}/there`),
  ];
  for (const lead of ways) {
    const page = await openHidden('/');
    const [strayed, closed] = [next(page.strayed), next(page.closed)];
    lead(page);
    assert.equal(await strayed, `${elsewhere}/there`);
    await assert.rejects(page.run('() => location.href'));
    await closed;
  }
});

test('downloads and links that open a new window do not disturb a hidden page', async () => {
  const click = (attributes: string) => `() => {
    document.body.innerHTML = '<a ${attributes}><b>x</b></a>';
    document.querySelector('b').click();
    return location.pathname;
  }`;
  const page = await openHidden('/');
  assert.equal(await page.run(click('href="/" target="ad"')), '/');
  assert.equal(await page.run(click('href="/file"')), '/');
  page.close();
});

test('a hidden page that hangs is ended, and the next one gets a new process', patience, async () => {
  const page = shell.openHiddenPage({ ...hidden, patienceMs: 900 });
  // On a busy computer, the page may be ended before it has loaded.
  page.navigate(`${site}/endless`).catch(() => {});
  await next(page.crashed);
  await assert.rejects(page.run('() => 0'));
  const successor = await openHidden('/again');
  assert.equal(await successor.run('() => location.pathname'), '/again');
  successor.close();
});

test('writing a cookie replaces the one that the site has set, even for the whole domain', async () => {
  const page = await openHidden('/');
  await page.run(`() => { document.cookie = 'b=2; domain=site.test; path=/'; }`);
  for (const [name, value] of [
    ['own', '5'],
    ['b', '6'],
    ['a', 'b=c'],
  ] as const) {
    await shell.cookies.write(site, { name, value });
  }
  await page.run(`() => fetch('/cookies')`);
  const { headers } = seen.findLast(({ path }) => path === '/cookies')!;
  assert.deepEqual(headers.cookie?.split('; ').sort(), ['a=b=c', 'b=6', 'own=5']);
  assert.equal(await page.run('() => document.cookie.includes("own")'), false);
  page.close();
});

const skip = process.platform !== 'linux' && 'The network process can only be found on Linux.';

test('cookies can be read and written even if the network process dies', {
  ...patience,
  skip,
}, async () => {
  await shell.cookies.write(site, { name: 'session', value: '0' });
  for (const value of ['1', '2', '3']) {
    const before = shell.cookies.read(site);
    killNetworkProcess();
    await Promise.all([
      before,
      shell.cookies.restore(),
      shell.cookies.write(site, { name: 'session', value }),
    ]);
    const found = (await shell.cookies.read(site)).filter(({ name }) => name === 'session');
    assert.deepEqual(found, [{ name: 'session', value }]);
  }
});

test('if the network process dies while a window loads, the window loads at most once more', {
  skip,
}, async () => {
  writeFileSync(join(pagesFolder, 'slow.html'), '<!doctype html><script src="slow.js"></script>');
  // On a slow computer, all pages take this long.
  const script = 'for (const end = Date.now() + 1500; Date.now() < end; );\nvar hasRun = true;';
  writeFileSync(join(pagesFolder, 'slow.js'), script);
  for (const lost of ['slow.html', 'slow.js']) {
    const window = shell.openWindow({ url: pageAddress('slow'), kind: 'app', width: 600, height: 400 });
    const { session } = await window.page.attached;
    const asked: string[] = [];
    session.on('Fetch.requestPaused', ({ request }) => {
      const file = request.url.split('/').at(-1)!;
      if (file === lost && !asked.includes(lost)) killNetworkProcess();
      asked.push(file);
    });
    await until(() => window.run('() => globalThis.hasRun').catch(() => false), `${asked}`);
    // The first load may still succeed.
    const loads = asked.filter((file) => file === 'slow.html').length;
    assert.ok(loads === 1 || loads === 2, `${loads} loads`);
    window.close();
  }
});

test('a window whose process dies at the start either closes or loads its page', { skip }, async () => {
  const pages = () => childrenWith('--type=renderer');
  const before = pages();
  const window = shell.openWindow({ url: pageAddress('two'), kind: 'app', width: 600, height: 400 });
  const fresh = await until(() => pages().find((id) => !before.includes(id)), 'No process has started.');
  process.kill(fresh, 'SIGKILL');
  await Promise.race([next(window.closed), next(window.loaded)]);
  window.close();
});

test('a request that matches a rule gets the origin of the rule, and the page can read the answer', async () => {
  const other = await startChromium({ ...start, profileFolder: join(folder, 'rules') });
  const provider = `http://provider.test:${port}/`;
  other.replaceOrigins(
    [`${site}/games?`, provider].map((addressPrefix) => ({ addressPrefix, origin: 'http://provider.test' })),
  );
  await open(pageAddress('one'), {}, other);
  const page = other.openHiddenPage(hidden);
  await Promise.all([next(page.loaded), page.navigate(site)]);
  await page.run(`async () => {
    for (const url of ['/games?1', '/gamesX1']) await fetch(url, { method: 'POST' });
  }`);
  const originOf = (path: string) => seen.findLast((request) => request.path === path)?.headers.origin;
  assert.deepEqual([originOf('/games?1'), originOf('/gamesX1')], ['http://provider.test', site]);

  const ask = (init: { [name: string]: Json }) =>
    page.run(
      '(url, init) => fetch(url, init).then((answer) => answer.text(), () => "unreadable")',
      provider,
      init,
    );
  assert.equal(await ask({}), 'the provider');
  const json = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: '{}' };
  assert.equal(await ask(json), 'the provider');
  assert.equal(await ask({ credentials: 'include' }), 'unreadable', 'an answer to a request with cookies');
  await other.quit();
});

test('a window closes only if it is allowed to, and reloads without asking', async () => {
  let mayClose = false;
  const asked = new Emitter();
  const window = await open(pageAddress('two'), {
    mayClose: async () => {
      asked.emit();
      return mayClose;
    },
  });
  const { session } = await window.page.attached;
  const pressClose = () => session.send('Page.close').catch(() => {});
  const settle = () => window.run('() => 0');
  await settle();
  await Promise.all([next(asked), pressClose()]);
  await settle();
  await Promise.all([next(window.loaded), session.send('Page.reload')]);
  assert.equal(window.isClosed, false);
  mayClose = true;
  await settle();
  await Promise.all([next(window.closed), pressClose()]);
  assert.ok(!shell.windows.includes(window));
});

test('a window can be closed while its page is still loading', async () => {
  for (let round = 0; round < 2; round++) {
    const windows = Array.from({ length: 5 }, () =>
      shell.openWindow({ url: pageAddress('two'), kind: 'app', width: 600, height: 400 }),
    );
    await Promise.all(
      windows.map(async (window) => {
        const closed = next(window.closed);
        await next(window.navigated);
        window.close();
        await closed;
      }),
    );
  }
});

test("the mouse's back button does not leave our pages", async () => {
  const window = await open(pageAddress('one'));
  const { session } = await window.page.attached;
  const click = { x: 300, y: 200, button: 'back', clickCount: 1 } as const;
  await session.send('Input.dispatchMouseEvent', { ...click, type: 'mousePressed' });
  await session.send('Input.dispatchMouseEvent', { ...click, type: 'mouseReleased' });
  // This fails if the window leaves its page.
  await window.run('() => new Promise((resolve) => setTimeout(resolve, 300))');
  assert.equal(window.url, pageAddress('one'));
  window.close();
});

test('new windows can be opened after the first one has crashed', patience, async () => {
  await Promise.all([next(home.page.crashed), home.navigate('chrome://crash').catch(() => {})]);
  const first = await open(pageAddress('two'));
  const second = await open(pageAddress('two'));
  assert.equal(await second.run('() => location.pathname'), '/two.html');
  for (const window of [first, second]) window.close();
});

test('a start waits until the browser of a killed or closing application has ended', async () => {
  const profileFolder = join(folder, 'again');
  const program = start.browser || findBrowser()!;
  const old = startBrowser({ ...start, program, profile: join(profileFolder, 'browser') });
  const [commands, events] = old.stdio.slice(3) as [Writable, Readable];
  const { browser } = connect(commands, events);
  // A browser with more pages takes longer to close.
  const blank = { url: 'about:blank', newWindow: true };
  await Promise.all(Array.from({ length: 12 }, () => browser.send('Target.createTarget', blank)));
  for (const pipe of [commands, events]) pipe.destroy();

  const second = await startChromium({ ...start, profileFolder });
  await open(pageAddress('one'), {}, second);
  const closing = second.quit();
  const third = await startChromium({ ...start, profileFolder });
  await Promise.all([closing, third.quit()]);
});

test('only one application can use a profile, and it notices when its browser crashes', async () => {
  const profileFolder = join(folder, 'second');
  const first = await startChromium({ ...start, profileFolder });
  await assert.rejects(startChromium({ ...start, profileFolder }), /already running/);
  const window = await open(pageAddress('one'), {}, first);
  const call = assert.rejects(window.run('() => new Promise(() => {})'));
  const lost = next(first.lost);
  const closed = next(first.allWindowsClosed);
  const { session } = await window.page.attached;
  session.send('Browser.crash').catch(() => {});
  await Promise.all([call, lost, closed]);
  await first.quit();

  const second = await startChromium({ ...start, profileFolder });
  const last = await open(pageAddress('one'), {}, second);
  const unseen = second.openHiddenPage(hidden);
  await unseen.page.attached;
  last.close();
  await next(second.allWindowsClosed);
  await second.quit();
  assert.equal(unseen.isClosed, true);
});

const hasNoName = process.platform === 'win32' && 'On Windows, the lock has no name.';

test('a browser lock that was left under another host name does not prevent a start', {
  skip: hasNoName,
}, async () => {
  const profileFolder = join(folder, 'moved');
  mkdirSync(join(profileFolder, 'browser'), { recursive: true });
  symlinkSync('name-in-another-network-1', join(profileFolder, 'browser/SingletonLock'));
  const moved = await startChromium({ ...start, profileFolder });
  await moved.quit();
});
