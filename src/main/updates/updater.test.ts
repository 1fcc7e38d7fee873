import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { after, test } from 'node:test';
import { ManualClock } from '../../common/clock.ts';
import type { UpdateCheckResult, UpdaterStatus } from '../../common/updates.ts';
import { ShellDouble } from '../../shell/double.ts';
import type { Fetch } from '../fetch.ts';
import { Hub } from '../hub.ts';
import { version } from '../version.ts';
import { Windows } from '../windows.ts';
import { compareVersions, normalizeUpdatePayload } from './manifest.ts';
import { type SignatureCheck, signatureCheck } from './signature.ts';
import { installUpdater, safeFileName } from './updater.ts';

const SETTINGS = {
  manifestUrl: 'https://updates.test/manifest.json',
  installerUrl: 'https://updates.test/default.exe',
  installerFile: 'setup.exe',
  downloadFolder: 'vorn-updates',
  publisher: 'Vorn',
};
/** The system's temporary folder in this test. Another program has already made the download folder. */
const folder = mkdtempSync(join(tmpdir(), 'vorn-updater-'));
process.env[process.platform === 'win32' ? 'TEMP' : 'TMPDIR'] = folder;
mkdirSync(join(folder, SETTINGS.downloadFolder));
after(() => rmSync(folder, { recursive: true }));

type Answers = Readonly<Record<string, () => Response>>;

/** Opens two home windows, and simulates an update server that gives these answers. */
function begin(answers: Answers, isSigned: SignatureCheck | null = async () => true) {
  const shell = new ShellDouble();
  const windows = new Windows(shell);
  const hub = new Hub(shell, () => windows.open);
  const clock = new ManualClock();
  const agents = new Set<string | null>();
  const fetch: Fetch = async (input, init) => {
    agents.add(new Headers(init?.headers).get('user-agent'));
    return answers[String(input)]?.() ?? new Response('', { status: 404 });
  };
  const quit = () => void shell.quit();
  installUpdater({
    shell,
    hub,
    windows,
    settings: SETTINGS,
    quit,
    fetch,
    clock,
    isSigned,
  });
  windows.createOriginalsWindow();
  windows.createOriginalsWindow();
  const [home, other] = shell.windows as [(typeof shell.windows)[0], (typeof shell.windows)[0]];
  const statuses = () => home.received.map(({ payload }) => payload as UpdaterStatus);
  return { shell, home, other, clock, agents, statuses };
}

const noLine = () => {
  throw new TypeError('fetch failed', { cause: new Error('connect ECONNREFUSED') });
};
const redirect = (to: string) => () => new Response('', { status: 302, headers: { location: to } });

test('versions are compared number by number', () => {
  const cases: [string, string, number][] = [
    ['1.0.35', '1.0.34', 1],
    ['1.0.34', '1.0.34', 0],
    ['1.1', '1.0.34', 1],
    ['1.0.34.1', '1.0.34', 1],
    ['1.0.0-beta', '1', 0],
    ['v2.0', '1.0.34', -1],
    ['', '0.0.1', -1],
  ];
  for (const [a, b, order] of cases) assert.equal(compareVersions(a, b), order, `${a} against ${b}`);
});

test('a manifest may leave out anything', () => {
  const empty = { version: '', url: 'default', title: '', notes: '', changelog: [] };
  assert.deepEqual(normalizeUpdatePayload(undefined, 'default'), empty);
  assert.deepEqual(normalizeUpdatePayload({ url: ' ', changelog: 'x' }, 'default'), empty);
  assert.deepEqual(normalizeUpdatePayload({ version: 2, changelog: [' a ', null, ''] }, '').changelog, ['a']);
});

test('the update check follows redirects only to https, and only a few times', async () => {
  const manifest = () => new Response(JSON.stringify({ version: '99.0' }));
  const cases: [name: string, answers: Answers, expected: object | RegExp][] = [
    [
      'redirected',
      { [SETTINGS.manifestUrl]: redirect('/new.json'), 'https://updates.test/new.json': manifest },
      { ok: true, updateAvailable: true, version: '99.0', url: SETTINGS.installerUrl },
    ],
    [
      'redirected to http',
      { [SETTINGS.manifestUrl]: redirect('http://updates.test/'), 'http://updates.test/': manifest },
      /https only/,
    ],
    ['redirected in a circle', { [SETTINGS.manifestUrl]: redirect(SETTINGS.manifestUrl) }, /without end/],
    ['missing', {}, /status 404/],
    ['no JSON', { [SETTINGS.manifestUrl]: () => new Response('<html>') }, /JSON/],
    ['unreachable', { [SETTINGS.manifestUrl]: noLine }, /ECONNREFUSED/],
  ];
  for (const [name, answers, expected] of cases) {
    const { home, agents } = begin(answers);
    const result = (await home.request('updater:check')) as { error: string; currentVersion: string };
    assert.equal(result.currentVersion, version);
    if (expected instanceof RegExp) assert.match(result.error, expected, name);
    else assert.deepEqual({ ...result, ...expected }, result, name);
    assert.deepEqual([...agents], [`VornOriginals/${version}`]);
  }
});

const INSTALLER = 'https://updates.test/files/new%20setup.exe';

test('a signed installer is started, and then the application quits', async () => {
  const body = 'x'.repeat(100);
  const { shell, home, other, clock, statuses } = begin({
    [INSTALLER]: () => new Response(body, { headers: { 'content-length': '80' } }),
  });
  assert.deepEqual(await home.request('updater:download-and-install', { url: INSTALLER }), { ok: true });
  const [file] = shell.openedFiles as [string];
  assert.equal(basename(file), '0-new_setup.exe');
  const { mode } = statSync(dirname(file));
  if (process.platform !== 'win32') assert.equal(mode & 0o777, 0o700);
  assert.equal(dirname(dirname(file)), folder);
  assert.deepEqual(readdirSync(join(folder, SETTINGS.downloadFolder)), []);
  assert.equal(readFileSync(file, 'utf8'), body);
  assert.deepEqual(
    statuses().map(({ stage, progress }) => [stage, progress]),
    [
      ['preparing', 0],
      ['downloading', 100],
      ['launching', 100],
    ],
  );
  assert.deepEqual([other.isClosed, home.isClosed, home.isShown, shell.hasQuit], [true, false, false, false]);
  await clock.pass(250);
  assert.equal(shell.hasQuit, true);
});

test('an installer that is incomplete or not signed is deleted and never started', async () => {
  const broken = () =>
    new Response(
      new ReadableStream({
        start(stream) {
          stream.enqueue(new Uint8Array(10));
        },
        pull(stream) {
          stream.error(new Error('The line is dead.'));
        },
      }),
    );
  const cases: [answer: () => Response, isSigned: boolean, error: RegExp][] = [
    [() => new Response('x'), false, /failed verification/],
    [broken, true, /line is dead/],
    [() => new Response('', { status: 500 }), true, /status 500/],
  ];
  for (const [answer, isSigned, error] of cases) {
    const before = readdirSync(folder);
    const { shell, home, statuses } = begin({ [INSTALLER]: answer }, async () => isSigned);
    const reply = (await home.request('updater:download-and-install', { url: INSTALLER })) as {
      error: string;
    };
    assert.match(reply.error, error);
    assert.deepEqual(statuses().at(-1), { stage: 'error', progress: null, message: reply.error });
    assert.deepEqual(shell.openedFiles, []);
    assert.deepEqual(readdirSync(folder), before);
    assert.equal(home.isShown, true);
  }
});

test('no update is offered if its signature cannot be checked', async () => {
  const manifest = () => new Response(JSON.stringify({ version: '99.0' }));
  const { home } = begin({ [SETTINGS.manifestUrl]: manifest }, signatureCheck('Vorn', 'linux'));
  const { ok, updateAvailable } = (await home.request('updater:check')) as UpdateCheckResult;
  assert.deepEqual([ok, updateAvailable], [true, false]);
  assert.equal(signatureCheck('', 'win32'), null);
});

test('the name of the downloaded file is safe on every system', () => {
  const name = safeFileName('https://updates.test/a/..%2F..%2Fx;rm%20$(y)&.exe?z=1');
  assert.match(name, /^[\w.-]+\.exe$/);
  // The system could not open such a file, or would run a script that is hidden in a signed installer.
  for (const path of ['', 'latest', 'download/1.0.35', 'update.hta', 'setup.exe.jar', 'setup.exe%2Ehta']) {
    assert.equal(safeFileName(`https://updates.test/${path}`), '', path);
  }
});
