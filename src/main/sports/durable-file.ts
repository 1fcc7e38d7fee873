import { mkdir, open, rename } from 'node:fs/promises';
import { dirname } from 'node:path';

/**
 * Replaces a file whole. When this has ended, the new text outlives a crash of the computer; until then, and when
 * it fails, the old one stands.
 */
export async function writeDurably(path: string, text: string): Promise<void> {
  const fresh = `${path}.new`;
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  await flush(fresh, 'w', text);
  await rename(fresh, path);
  // The new name lies in the folder. Windows flushes no folders, and keeps names in order by itself.
  if (process.platform !== 'win32') await flush(dirname(path), 'r');
}

async function flush(path: string, flags: 'w' | 'r', text?: string): Promise<void> {
  const file = await open(path, flags, 0o600);
  try {
    if (text !== undefined) await file.writeFile(text);
    await file.sync();
  } finally {
    await file.close();
  }
}
