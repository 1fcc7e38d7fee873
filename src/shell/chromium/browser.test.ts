import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { ManualClock } from '../../common/clock.ts';
import { findBrowser } from './browser.ts';
import { startChromium } from './chromium.ts';

const cases: {
  platform: NodeJS.Platform;
  env: Record<string, string>;
  present: string[];
  found: string | null;
}[] = [
  {
    platform: 'linux',
    env: { PATH: '/usr/bin:/opt/bin' },
    present: ['/usr/bin/chromium', '/opt/bin/google-chrome'],
    found: '/opt/bin/google-chrome',
  },
  { platform: 'linux', env: { PATH: '' }, present: ['/usr/bin/chromium'], found: null },
  {
    platform: 'darwin',
    env: { HOME: '/Users/ana' },
    present: ['/Users/ana/Applications/Chromium.app/Contents/MacOS/Chromium'],
    found: '/Users/ana/Applications/Chromium.app/Contents/MacOS/Chromium',
  },
  {
    platform: 'win32',
    env: { PROGRAMFILES: 'C:\\Programs' },
    present: ['C:\\Programs\\Microsoft\\Edge\\Application\\msedge.exe'],
    found: 'C:\\Programs\\Microsoft\\Edge\\Application\\msedge.exe',
  },
];

for (const { platform, env, present, found } of cases) {
  test(`on ${platform} with ${present} the browser is ${found}`, () => {
    assert.equal(
      findBrowser(platform, env, (path) => present.includes(path)),
      found,
    );
  });
}

test('if the program is not a browser, the start fails and says so', {
  skip: process.platform === 'win32' && 'The programs are shell scripts.',
}, async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'vorn-no-browser-'));
  t.after(() => rmSync(folder, { recursive: true }));
  const cases: [script: string, waited: number, words: RegExp][] = [
    ['exec sleep 1000', 60_000, /program does not answer\. Is it Chrome, Chromium or/],
    ['echo "No such option" >&2', 0, /program did not start\. No such option$/],
    ['exit 0', 0, /program did not start\. It ended at once\.$/],
  ];
  for (const [place, [script, waited, words]] of cases.entries()) {
    const browser = join(folder, 'program');
    writeFileSync(browser, `#!/bin/sh\n${script}\n`, { mode: 0o700 });
    const clock = new ManualClock();
    const profileFolder = join(folder, `${place}`);
    const options = { profileFolder, browser, flags: [], headless: true, pagesFolder: folder };
    let said = '';
    startChromium(options, clock).catch(({ message }: Error) => {
      said = message;
    });
    const end = Date.now() + 10_000;
    while (!said && Date.now() < end) await clock.pass(waited);
    assert.match(said, words);
  }
});
