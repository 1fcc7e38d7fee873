// npm start. Does what is still to be done, the first time everything, and opens the application.
// --practice: at a casino on this machine (simulator/practice.ts). --bench: measures; a name picks one file of bench/.
import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

if (Number(process.versions.node.split('.')[0]) < 20) {
  stop(`Vorn Vizirivar needs Node 20 or newer; this is ${process.version}.`);
}

const isPractice = take('--practice');
const isBench = take('--bench');
if (isBench || process.argv.includes('--headless')) process.env.VORN_HEADLESS = '1';

if (changed('package-lock.json') > changed('node_modules/.package-lock.json')) {
  console.log('Fetching the packages...');
  run('npm', 'ci', '--include=dev', '--no-audit', '--no-fund') || stop('The packages could not be fetched.');
}
if (
  ['src', 'pages', 'images', 'assets', 'scripts', 'package.json'].some(
    (part) => changed(part) > changed('dist/main.js'),
  )
) {
  console.log('Building...');
  const { buildApplication } = await import('./build.mjs');
  await buildApplication();
}

try {
  const { missing } = await import('../dist/readiness.js');
  if (missing() === 'browser' && existsSync('/etc/debian_version') && process.getuid?.() === 0) {
    console.log('No browser found: installing chromium...');
    run('apt-get', 'update', '-q') && run('apt-get', 'install', '-y', '-q', 'chromium');
  }
  if (missing() === 'browser') stop('No browser found: please install Chromium or Google Chrome.');
  if (missing() === 'display') {
    stop('There is no display for its windows; without one, try: npm run practice -- --headless');
  }

  if (isPractice || isBench) {
    const { register } = await import('tsx/esm/api');
    register();
    const named = process.argv[2];
    const benches = named ? [named] : ['statistics', 'road', 'windows', 'seeds'];
    const parts = isBench ? benches.map((name) => `bench/${name}`) : ['simulator/practice'];
    for (const part of parts) await import(`../${part}.ts`);
  } else {
    await import('../dist/main.js');
  }
} catch ({ message }) {
  // What stops the application here, the player can mend: a sentence helps him, a stack does not.
  stop(message);
}

/** Whether the flag was given; what starts next does not see it. */
function take(flag) {
  const place = process.argv.indexOf(flag);
  if (place > 0) process.argv.splice(place, 1);
  return place > 0;
}

/** When a file, or the latest file in a folder, was changed; 0 without one. */
function changed(name) {
  const path = join(root, name);
  const entry = statSync(path, { throwIfNoEntry: false });
  if (!entry?.isDirectory()) return entry?.mtimeMs ?? 0;
  return Math.max(entry.mtimeMs, ...readdirSync(path).map((child) => changed(join(name, child))));
}

function run(program, ...args) {
  const isWindows = process.platform === 'win32';
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  return spawnSync(program, args, { cwd: root, env, stdio: 'inherit', shell: isWindows }).status === 0;
}

function stop(sentence) {
  console.error(sentence);
  process.exit(1);
}
