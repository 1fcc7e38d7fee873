import promises from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';

/**
 * Keeps the files of this process in memory. A real disk takes real time, so a walk could not be repeated.
 * Returns a function that restores the disk.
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
