import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

/** The engine's two files as the build makes them. */
export async function loadEngine() {
  const wasm = await readFile(fileURLToPath(import.meta.resolve('@jitl/quickjs-wasmfile-release-sync/wasm')));
  const entry = fileURLToPath(new URL('inside/inside.ts', import.meta.url));
  const bundle = await build({
    entryPoints: [entry],
    bundle: true,
    format: 'esm',
    target: 'es2022',
    write: false,
  });
  return { wasmBinary: new Uint8Array(wasm).buffer, insideSource: bundle.outputFiles[0]!.text };
}
