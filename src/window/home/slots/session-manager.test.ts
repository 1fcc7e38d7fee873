import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ManualClock } from '../../../common/clock.ts';
import { secretsIn, storageIn } from '../../storage-double.ts';
import { SessionManager, type WebService } from './session-manager.ts';

const PAGE = 'https://stake.test/';

function begin(webview: WebService['webview'], cookies = '', saved?: string) {
  const kept = new Map<string, string>();
  const plain = new Map(saved === undefined ? [] : [['VornCasinoSession', saved]]);
  const clock = new ManualClock();
  const webService = { webview, getCookiesForUrl: async () => ({ cookies, userAgent: 'Browser/1' }) };
  const manager = new SessionManager(webService, secretsIn(kept), storageIn(plain), clock);
  return { manager, clock, kept, plain };
}

test('the session is saved when the site has set its cookies, or fails with a reason', async () => {
  const cases: [webview: WebService['webview'], cookies: string, ms: number, said: string[], end: string][] =
    [
      [null, '', 15_000, ['Could not get session. Please close and try again.'], 'Timeout'],
      [{ src: PAGE, url: PAGE }, 'a=1; b=2;', 2000, ['Session captured: 2 cookies'], 'captured: 2 cookies'],
      [{ src: PAGE, url: '' }, 'a=1', 45_000, ['Waiting for page to load... (Attempt 1)'], 'Timeout'],
      [{ src: PAGE, url: PAGE }, '', 45_000, ['Waiting for session cookies... (Attempt 1)'], 'Timeout'],
    ];
  for (const [webview, cookies, ms, said, end] of cases) {
    const { manager, clock } = begin(webview, cookies);
    const heard: string[] = [];
    let ended = '';
    const finish = ({ message }: { message: string }) => {
      ended = message;
    };
    manager.pollForSession((text) => heard.push(text)).then(finish, finish);
    await clock.pass(ms - 1);
    assert.equal(ended, '');
    await clock.pass(1);
    assert.ok(ended.includes(end), ended);
    assert.deepEqual(heard.slice(0, 1), said);
  }
});

test('a saved session is restored only for a supported host, and moves to the protected storage', async () => {
  const record = JSON.stringify({
    cookies: 'a=1',
    userAgent: 'x',
    origin: 'https://stake.test',
    timestamp: 1,
  });
  const cases: [saved: string, hosts: string[], success: boolean, message: RegExp][] = [
    [record, ['stake.test'], true, /still there/],
    [record, ['mirror.test'], false, /session for stake\.test is no longer supported/],
    [record.replace('https', 'http'), ['stake.test'], false, /no longer supported/],
    ['{"cookies":"a=1"}', ['stake.test'], false, /Invalid session format/],
    ['{', ['stake.test'], false, /Error loading session/],
  ];
  for (const [saved, hosts, success, message] of cases) {
    const { manager, kept, plain } = begin(null, '', saved);
    const result = await manager.loadSavedSession(hosts);
    assert.equal(result.success, success);
    assert.match(result.message ?? '', message);
    assert.equal(plain.size, 0);
    assert.equal(kept.get('VornCasinoSession'), success ? record : undefined);
  }
  assert.deepEqual(await begin(null).manager.loadSavedSession([]), { success: false, message: null });
});
