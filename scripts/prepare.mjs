// Prepares what the commands need on a machine that has only Node. Each step does only what is missing.
import { spawnSync } from 'node:child_process';
import { closeSync, existsSync, openSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import './output.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Brings a running application to the front and ends here: new packages or a new build would break it. */
export async function leaveToRunning() {
  if (!existsSync(join(root, 'dist/readiness.js'))) return;
  // An old build may lack `wakeRunning`. The query keeps this module apart from that of a later build.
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
  // No package needs a script of its own for this, and npm would warn of it.
  run('npm ci --include=dev --no-audit --no-fund --ignore-scripts') ||
    stop('The packages could not be fetched.');
}

/** Returns a library that is in use. Windows can't delete it, and half of the packages would be missing. */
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

/** Call this after `prepareBuild`: the build knows where to look for browsers. */
export async function prepareBrowser() {
  const { missing } = await import('../dist/readiness.js');
  // A bare machine has no fonts, and then the browser shows no text.
  if (missing() === 'browser') installOnDebian('chromium', 'fonts-dejavu-core');
  if (missing() === 'browser') stop('No browser found: please install Chromium or Google Chrome.');
}

/** Installs what the test on a real display needs. Without it, the test is skipped with a message. */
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

/** Returns when a file, or the latest file in a folder, was changed. 0: it doesn't exist. */
function changed(name) {
  const path = join(root, name);
  const entry = statSync(path, { throwIfNoEntry: false });
  if (!entry?.isDirectory()) return entry?.mtimeMs ?? 0;
  return Math.max(entry.mtimeMs, ...readdirSync(path).map((child) => changed(join(name, child))));
}

/** Uses a shell, because Windows can't find npm without one. */
function run(command) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  return spawnSync(command, { cwd: root, env, stdio: 'inherit', shell: true }).status === 0;
}
