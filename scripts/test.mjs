// npm test: types, lint and arrows, unit tests, end-to-end tests. One word picks a part: check, unit, e2e.
// Further words pick test files by a piece of their path. What a bare clone lacks is set up first.
import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { prepareBrowser, prepareBuild, preparePackages } from './prepare.mjs';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
const parts = ['check', 'unit', 'e2e'];
const [first, ...rest] = process.argv.slice(2);
const wanted = parts.includes(first) ? [first] : parts;
const pieces = parts.includes(first) ? rest : process.argv.slice(2);

const run = (command, ...args) => {
  const { status } = spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' });
  if (status !== 0) process.exit(status ?? 1);
};

const testFiles = (folders) =>
  folders
    .filter((folder) => existsSync(folder))
    .flatMap((folder) => readdirSync(folder, { recursive: true }).map((file) => join(folder, String(file))))
    .filter((file) => file.endsWith('.test.ts') && pieces.every((piece) => file.includes(piece)))
    .sort();

const runTests = (folders, ...flags) => {
  const files = testFiles(folders);
  if (files.length) run(process.execPath, '--import', 'tsx', '--test', ...flags, ...files);
  else console.log(`No test file in ${folders.join(', ')} matches.`);
};

preparePackages();
for (const part of wanted) {
  if (part === 'check') {
    run('npx', 'tsc');
    run('npx', 'biome', 'check', '--error-on-warnings', '.');
    run(process.execPath, 'scripts/arrows.mjs');
  } else if (part === 'unit') {
    runTests(['src', 'simulator', 'bench']);
  } else {
    await prepareBuild();
    await prepareBrowser();
    // Each end-to-end file has a browser of its own; a few at a time keep their timing honest.
    runTests(['e2e'], '--test-concurrency=3', '--test-timeout=600000');
  }
}
