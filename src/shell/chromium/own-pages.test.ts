import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { PAGES_ORIGIN } from '../shell.ts';
import { answerOwnPage } from './own-pages.ts';

const folder = mkdtempSync(join(tmpdir(), 'vorn-own-pages-'));
const pages = join(folder, 'pages');
mkdirSync(join(pages, 'images'), { recursive: true });
mkdirSync(join(folder, 'pages-private'));
for (const file of ['pages/a b.html', 'pages/images/c.svg', 'secret.html', 'pages-private/secret.html']) {
  writeFileSync(join(folder, file), file);
}
after(() => rmSync(folder, { recursive: true }));

const cases: [path: string, status: number, type?: string][] = [
  ['/a%20b.html?q=1', 200, 'text/html; charset=utf-8'],
  ['/images/c.svg', 200, 'image/svg+xml'],
  ['/images/../a%20b.html', 200, 'text/html; charset=utf-8'],
  ['/none.html', 404],
  ['/images', 404],
  ['/', 404],
  ['/%2e%2e%2fsecret.html', 404],
  ['/images/..%2f..%2fsecret.html', 404],
  ['/..%2fpages-private%2fsecret.html', 404],
  ['/..%5csecret.html', 404],
  ['/a%20b.html%00.svg', 404],
  ['/%E0%A4%A', 404],
];

for (const [path, status, type] of cases) {
  test(`${path} is answered with ${status}`, async () => {
    const answer = await answerOwnPage(pages, PAGES_ORIGIN + path);
    assert.equal(answer.status, status);
    if (type) assert.equal(answer.headers['Content-Type'], type);
    assert.ok(!answer.body?.includes('secret'));
  });
}
