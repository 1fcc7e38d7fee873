// Bundles the application into dist/: the main process and our pages with their scripts.
import { cpSync, existsSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const root = fileURLToPath(new URL('..', import.meta.url));

const shared = {
  absWorkingDir: root,
  bundle: true,
  format: 'esm',
  target: 'es2022',
  sourcemap: true,
  logLevel: 'warning',
};

export async function buildApplication() {
  // Builds in a new folder and moves it into place at the end, so a running application misses no file.
  const fresh = `dist-${process.pid}`;
  // `planner.worker.ts` becomes the worker `/planner.worker.js`, `dice.game.ts` the game `/games/dice.js`.
  const workers = findEntries('.worker.ts', (name) => `${name}.worker`);
  const games = findEntries('.game.ts', (name) => `games/${name}`);
  const challenges = findEntries('.challenge.ts', (name) => `games/${name}.challenge`);
  const challengeIds = Object.keys(challenges).map((name) => basename(name, '.challenge'));
  const pages = {
    ...shared,
    define: { 'globalThis.BUILT_CHALLENGES': JSON.stringify(challengeIds) },
    outdir: `${fresh}/pages`,
    chunkNames: 'chunks/[name]-[hash]',
  };
  const kit = findScripts('src/window/games/kit').filter((file) => !basename(file).includes('test'));
  try {
    await Promise.all([
      build({
        ...shared,
        entryPoints: { main: 'src/main/main.ts', readiness: 'src/main/readiness.ts' },
        outdir: fresh,
        platform: 'node',
        packages: 'external',
      }),
      build({
        ...pages,
        entryPoints: { originals: 'src/window/home/page.ts' },
        splitting: true,
        plugins: [inOnePiece('src/window/home/page.ts')],
      }),
      build({
        ...pages,
        entryPoints: { 'originals-game': 'src/window/frame/page.ts', ...games },
        splitting: true,
        plugins: [inOnePiece('src/window/frame/page.ts', kit)],
      }),
      build({ ...pages, entryPoints: { ...workers, ...challenges } }),
      // The code that surrounds a player's script in its engine. The worker reads it as text.
      build({
        ...shared,
        entryPoints: { 'script-engine': 'src/window/code/engine/inside/inside.ts' },
        outdir: `${fresh}/pages`,
        minify: true,
        sourcemap: false,
      }),
    ]);
    const quickjs = import.meta.resolve('@jitl/quickjs-wasmfile-release-sync/wasm');
    cpSync(fileURLToPath(quickjs), `${root}${fresh}/pages/quickjs.wasm`);
    for (const folder of ['pages', 'images', 'assets']) {
      if (!existsSync(`${root}${folder}`)) continue;
      cpSync(`${root}${folder}`, `${root}${fresh}/pages${folder === 'pages' ? '' : `/${folder}`}`, {
        recursive: true,
      });
    }
    await replace(`${root}dist`, `${root}${fresh}`);
  } finally {
    rmSync(`${root}${fresh}`, { recursive: true, force: true });
  }
}

/**
 * Builds a page from a few large files. They load faster than fifty small ones, because each file goes
 * through the main process. Scripts that are loaded later share one chunk with the page and its `companions`.
 * So a module of the kit must do nothing when it is loaded: every game loads them all.
 */
function inOnePiece(page, companions = []) {
  const everywhere = [page, ...companions]
    .map((file) => `import ${JSON.stringify(join(root, file))};`)
    .join(' ');
  return {
    name: 'in-one-piece',
    setup({ onLoad, onResolve }) {
      const loadedAlone = new Set();
      onResolve({ filter: /\.ts$/ }, ({ kind, path, resolveDir }) => {
        if (kind !== 'import-statement') loadedAlone.add(join(resolveDir, path));
      });
      onLoad({ filter: /\.ts$/ }, ({ path }) => {
        if (!loadedAlone.has(path)) return;
        return { contents: `${readFileSync(path, 'utf8')}\n${everywhere}`, loader: 'ts' };
      });
    },
  };
}

/** Finds the scripts that pages load by their address. They are marked by the ending of their names. */
function findEntries(ending, addressOf) {
  const files = findScripts('src/window').filter((file) => file.endsWith(ending));
  return Object.fromEntries(files.map((file) => [addressOf(basename(file, ending)), file]));
}

function findScripts(folder) {
  const files = readdirSync(join(root, folder), { recursive: true }).map(String);
  return files.filter((file) => file.endsWith('.ts')).map((file) => join(folder, file));
}

async function replace(folder, fresh) {
  const old = `${fresh}-old`;
  if (existsSync(folder)) await move(folder, old);
  await move(fresh, folder);
  rmSync(old, { recursive: true, force: true, maxRetries: 5 });
}

/** Tries again, because Windows can't move a folder while a virus scanner reads its new files. */
async function move(from, to) {
  for (let tries = 1; ; tries++) {
    try {
      return renameSync(from, to);
    } catch (error) {
      if (tries === 100 || !['EPERM', 'EACCES', 'EBUSY'].includes(error.code)) throw error;
    }
    await pause(100);
  }
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildApplication();
