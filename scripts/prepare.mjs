// What the commands need on a machine that has Node alone. Each step does only what is still to be done.
import { spawnSync } from 'node:child_process';
import { closeSync, existsSync, openSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import './output.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

/** With new packages and a new build below it, an application that runs would break: it only comes to the front. */
export async function leaveToRunning() {
  if (!existsSync(join(root, 'dist/readiness.js'))) return;
  // The present build tells it, or is too old for that. The question mark tells it from the one that may be made now.
  const { wakeRunning } = await import('../dist/readiness.js?present');
  await wakeRunning?.().catch(({ message }) => stop(message));
}

export function preparePackages() {
  if (Number(process.versions.node.split('.')[0]) < 20) {
    stop(`Vorn Vizirivar needs Node 20 or newer; this is ${process.version}.`);
  }
  if (changed('package-lock.json') <= changed('node_modules/.package-lock.json')) return;
  const used = libraryInUse();
  if (used) stop(`There are new packages to fetch. Please close Vorn Vizirivar first: ${used} is in use.`);
  console.log('Fetching the packages...');
  run('npm ci --include=dev --no-audit --no-fund') || stop('The packages could not be fetched.');
}

/** Windows deletes none that is loaded: half of the packages would be gone, and below a game that plays. */
function libraryInUse() {
  const folder = join(root, 'node_modules');
  if (process.platform !== 'win32' || !existsSync(folder)) return undefined;
  const libraries = readdirSync(folder, { recursive: true }).filter((file) => /\.(node|exe)$/.test(file));
  return libraries.find((file) => {
    try {
      closeSync(openSync(join(folder, file), 'r+'));
      return false;
    } catch {
      return true;
    }
  });
}

export async function prepareBuild() {
  const parts = ['src', 'pages', 'images', 'assets', 'scripts', 'package.json'];
  if (parts.every((part) => changed(part) <= changed('dist/main.js'))) return;
  console.log('Building...');
  const { buildApplication } = await import('./build.mjs');
  await buildApplication();
}

/** Needs the build, which knows where browsers are. */
export async function prepareBrowser() {
  const { missing } = await import('../dist/readiness.js');
  // Without a font of its own the browser draws no letters on a bare machine.
  if (missing() === 'browser') installOnDebian('chromium', 'fonts-dejavu-core');
  if (missing() === 'browser') stop('No browser found: please install Chromium or Google Chrome.');
}

/** For the test on a real display. Where they can't be installed, it says so and is left out. */
export function prepareDisplay() {
  const packages = ['xvfb', 'openbox', 'xdotool', 'x11-utils'];
  if (spawnSync('dpkg', ['--status', ...packages]).status !== 0) installOnDebian(...packages);
}

function installOnDebian(...packages) {
  if (!existsSync('/etc/debian_version') || process.getuid?.() !== 0) return;
  console.log(`Installing ${packages.join(', ')}...`);
  run('apt-get update -q') && run(`apt-get install -y -q --no-install-recommends ${packages.join(' ')}`);
}

export function stop(sentence) {
  console.error(sentence);
  process.exit(1);
}

/** When a file, or the latest file in a folder, was changed; 0 without one. */
function changed(name) {
  const path = join(root, name);
  const entry = statSync(path, { throwIfNoEntry: false });
  if (!entry?.isDirectory()) return entry?.mtimeMs ?? 0;
  return Math.max(entry.mtimeMs, ...readdirSync(path).map((child) => changed(join(name, child))));
}

/** Through a shell, because Windows finds npm in no other way. */
function run(command) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  return spawnSync(command, { cwd: root, env, stdio: 'inherit', shell: true }).status === 0;
}
