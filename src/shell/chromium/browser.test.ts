import assert from 'node:assert/strict';
import { test } from 'node:test';
import { findBrowser } from './browser.ts';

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
