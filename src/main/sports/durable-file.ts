import { mkdir, open, rename } from 'node:fs/promises';
import { dirname } from 'node:path';
import { systemClock, wait } from '../../common/clock.ts';

const MOST_TRIES = 20;
const PAUSE_MS = 100;

/**
 * Replaces a whole file. When this resolves, the new text survives a crash of the computer. Until then, the
 * file holds the old text or the new one, never a mixture.
 */
export async function writeDurably(path: string, text: string, move = rename): Promise<void> {
  const fresh = `${path}.new`;
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  await flush(fresh, 'w', text);
  await patiently(() => move(fresh, path));
  // The folder holds the new name. Windows can't flush folders, but saves the name together with the file.
  if (process.platform === 'win32') await patiently(() => flush(path, 'r+'));
  else await flush(dirname(path), 'r');
}

/** Tries again while another program holds the file. On Windows, virus scanners do so with new files. */
async function patiently(act: () => Promise<void>): Promise<void> {
  for (let tries = 1; ; tries++) {
    try {
      return await act();
    } catch (error) {
      const isHeld = ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '');
      if (!isHeld || tries === MOST_TRIES) throw error;
    }
    await wait(PAUSE_MS, systemClock);
  }
}

async function flush(path: string, flags: 'w' | 'r' | 'r+', text?: string): Promise<void> {
  const file = await open(path, flags, 0o600);
  try {
    if (text !== undefined) await file.writeFile(text);
    await file.sync();
  } finally {
    await file.close();
  }
}
