// Bundles the application into dist/: the main process, our pages with their scripts, the simulator.
import { cpSync, existsSync, rmSync } from 'node:fs';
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
  rmSync(`${root}dist`, { recursive: true, force: true });
  await Promise.all([
    build({
      ...shared,
      entryPoints: { main: 'src/main/main.ts' },
      outdir: 'dist',
      platform: 'node',
      packages: 'external',
    }),
    build({
      ...shared,
      entryPoints: {
        originals: 'src/window/home/page.ts',
        'originals-game': 'src/window/frame/page.ts',
      },
      outdir: 'dist/pages',
      // Each game is a chunk of its own that a game window loads when it opens.
      splitting: true,
      chunkNames: 'chunks/[name]-[hash]',
    }),
  ]);
  for (const folder of ['pages', 'images', 'assets']) {
    if (!existsSync(`${root}${folder}`)) continue;
    cpSync(`${root}${folder}`, `${root}dist/pages${folder === 'pages' ? '' : `/${folder}`}`, {
      recursive: true,
    });
  }
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildApplication();
