// npm test: checks types, lint and imports, then runs unit and end-to-end tests. The first word may pick a
// part: check, unit, e2e. Further words pick files by a piece of their path. Installs what is missing.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { availableParallelism, tmpdir } from 'node:os';
import { dirname, join, sep } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { prepareBrowser, prepareBuild, prepareDisplay, preparePackages } from './prepare.mjs';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
const parts = ['check', 'unit', 'e2e'];
const [first, ...rest] = process.argv.slice(2);
const wanted = parts.includes(first) ? [first] : parts;
const pieces = parts.includes(first) ? rest : process.argv.slice(2);

/** Uses no shell, which would split paths at their spaces. */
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
  if (files.length) run('--import', 'tsx', '--import', './scripts/assert.mjs', '--test', ...flags, ...files);
  else console.log('No test file matches.');
};

/** Joins the test files of each folder into one: a process for each would cost more than its tests. */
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
/** Keeps the hooks of a file away from other files. For the unit tests, this would take ten seconds more. */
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
    // Each of our windows has its own process, which takes half of the time to open it. In the tests, the
    // windows share one. A test that needs the usual processes sets `browserFlags: []`.
    process.env.VORN_BROWSER_FLAGS ??= '--process-per-site';
    // The files of a folder share a browser, all others have their own. The cores decide how many run at the
    // same time, because more would disturb their timing. The time limit is only for files that hang. It is
    // long, because the machine may be busy.
    const atOnce = Math.min(5, Math.round(availableParallelism() * 0.6));
    const files = testFiles(['e2e']);
    const alone = files.filter((file) => dirname(file) === 'e2e');
    const inFolders = files.filter((file) => dirname(file) !== 'e2e');
    const together = bundleFolders(inFolders, loadAsSuite);
    runTests([...together, ...alone], `--test-concurrency=${atOnce}`, '--test-timeout=1800000');
  }
}
