import promises from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';

/**
 * From here on the disk of this process is a map. The true one takes its time from the true clock, and no walk would be
 * the same again. Gives the function that ends it.
 */
export function keepFilesInMemory(): () => void {
  const files = new Map<string, string>();
  const before = { ...promises };
  Object.assign(promises, {
    mkdir: async () => {},
    async readFile(path: string) {
      const text = files.get(path);
      if (text === undefined) throw Object.assign(new Error(`No file ${path}`), { code: 'ENOENT' });
      return text;
    },
    async rename(from: string, to: string) {
      files.set(to, files.get(from)!);
      files.delete(from);
    },
    open: async (path: string) => ({
      writeFile: async (text: string) => void files.set(path, text),
      sync: async () => {},
      close: async () => {},
    }),
  });
  syncBuiltinESMExports();
  return () => {
    Object.assign(promises, before);
    syncBuiltinESMExports();
  };
}
