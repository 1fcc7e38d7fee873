// npm test: types, lint and arrows, unit tests, end-to-end tests. One word picks a part: check, unit, e2e.
// Further words pick test files by a piece of their path. What a bare clone lacks is set up first.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, sep } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { prepareBrowser, prepareBuild, prepareDisplay, preparePackages } from './prepare.mjs';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
const parts = ['check', 'unit', 'e2e'];
const [first, ...rest] = process.argv.slice(2);
const wanted = parts.includes(first) ? [first] : parts;
const pieces = parts.includes(first) ? rest : process.argv.slice(2);

/** Without a shell, which would take a path apart at its blanks. */
const run = (...args) => {
  const { status } = spawnSync(process.execPath, args, { stdio: 'inherit' });
  if (status !== 0) process.exit(status ?? 1);
};

const testFiles = (folders) =>
  folders
    .filter((folder) => existsSync(folder))
    .flatMap((folder) => readdirSync(folder, { recursive: true }).map((file) => join(folder, String(file))))
    .map((file) => file.replaceAll(sep, '/'))
    .filter((file) => file.endsWith('.test.ts') && pieces.every((piece) => file.includes(piece)))
    .sort();

const runTests = (files, ...flags) => {
  if (files.length) run('--import', 'tsx', '--test', ...flags, ...files);
  else console.log('No test file matches.');
};

/** A process of its own costs a file more than its tests do: those of a folder share one. Gives a file for each folder. */
const bundleFolders = (files, load) => {
  const place = mkdtempSync(join(tmpdir(), 'vorn-tests-'));
  process.on('exit', () => rmSync(place, { recursive: true }));
  return [...new Set(files.map(dirname))].map((folder) => {
    const entry = join(place, `${folder.replaceAll('/', '.')}.test.mjs`);
    const own = files.filter((file) => dirname(file) === folder);
    writeFileSync(entry, [`import { describe } from 'node:test';`, ...own.map(load)].join('\n'));
    return entry;
  });
};

const loadAtOnce = (file) => `await import('${pathToFileURL(file)}');`;
/** No hook of a file reaches the tests of another one. It costs the many small files of the unit tests ten seconds. */
const loadAsSuite = (file) => `describe('${file}', () => import('${pathToFileURL(file)}'));`;

preparePackages();
for (const part of wanted) {
  if (part === 'check') {
    run('node_modules/typescript/bin/tsc');
    run('node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings', '.');
    run('scripts/arrows.mjs');
  } else if (part === 'unit') {
    runTests(bundleFolders(testFiles(['src', 'simulator', 'bench', 'scripts']), loadAtOnce));
  } else {
    await prepareBuild();
    await prepareBrowser();
    prepareDisplay();
    // Each of our windows has a process of its own, which costs as much as the rest of its opening. Here they share one; a
    // test for which that would be another application asks for browserFlags: [].
    process.env.VORN_BROWSER_FLAGS ??= '--process-per-site';
    // Each end-to-end file has a browser of its own, and those of a folder share one; a few at a time keep their timing
    // honest. Whatever a test waits for ends in words of its own; the limit is for a file that hangs, and leaves a busy
    // machine its time.
    const files = testFiles(['e2e']);
    const alone = files.filter((file) => dirname(file) === 'e2e');
    const inFolders = files.filter((file) => dirname(file) !== 'e2e');
    const together = bundleFolders(inFolders, loadAsSuite);
    runTests([...together, ...alone], '--test-concurrency=5', '--test-timeout=1800000');
  }
}
