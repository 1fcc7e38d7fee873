import { readdirSync } from 'node:fs';

/**
 * Returns what each file of a folder exports under the file's own name. A new file needs no other entry. The
 * files must not import the module that calls this: both would wait for each other forever.
 */
export async function readFolder<T>(folder: URL): Promise<ReadonlyMap<string, T>> {
  const names = readdirSync(folder)
    .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'))
    .map((file) => file.slice(0, -'.ts'.length));
  return new Map(
    await Promise.all(
      names.map(async (name): Promise<[string, T]> => {
        const module = await import(new URL(`${name}.ts`, folder).href);
        if (!module[name]) throw new Error(`${folder.pathname}${name}.ts must export "${name}".`);
        return [name, module[name]];
      }),
    ),
  );
}
