import { readdirSync } from 'node:fs';
import { basename } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Script } from 'node:vm';
import { build } from 'esbuild';

const folder = fileURLToPath(new URL('../../src/window', import.meta.url));

/** The bundled script of each of our pages, by page name. */
export type Scripts = Readonly<Record<string, Script>>;

export async function bundlePages(): Promise<Scripts> {
  const files = readdirSync(folder, { recursive: true }).map(String);
  // Pages load these modules by their address: `dice.game.ts` as `/games/dice.js`.
  const loaded = files.filter((file) => /\.(game|challenge)\.ts$/.test(file));
  const addressOf = (file: string) => `/games/${basename(file, '.ts').replace('.game', '')}.js`;
  const table = loaded.map((file) => `'${addressOf(file)}': () => import('./${file}')`);
  const challenges = loaded.flatMap((file) => /(\w+)\.challenge\.ts$/.exec(file)?.[1] ?? []);
  const bundle = async (page: string) => {
    const { outputFiles } = await build({
      stdin: {
        contents: `globalThis.importByAddress = (address) => ({ ${table} })[address]();\nimport('${page}');`,
        resolveDir: folder,
      },
      bundle: true,
      write: false,
      format: 'iife',
      target: 'es2022',
      define: { 'globalThis.BUILT_CHALLENGES': JSON.stringify(challenges) },
      logLevel: 'error',
    });
    return new Script(outputFiles[0]!.text.replaceAll(/\bimport\(`/g, 'importByAddress(`'));
  };
  return {
    originals: await bundle('./home/page.ts'),
    'originals-game': await bundle('./frame/page.ts'),
  };
}
