import { mkdir, open, rename } from 'node:fs/promises';
import { dirname } from 'node:path';
import { systemClock, wait } from '../../common/clock.ts';

const MOST_TRIES = 20;
const PAUSE_MS = 100;

/**
 * Replaces a file whole. When this has ended, the new text outlives a crash of the computer; until then, and when
 * it fails, the old one stands.
 */
export async function writeDurably(path: string, text: string, move = rename): Promise<void> {
  const fresh = `${path}.new`;
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  await flush(fresh, 'w', text);
  await patiently(() => move(fresh, path));
  // The new name lies in the folder. Windows flushes no folders: there a file takes its name along to the disk.
  if (process.platform === 'win32') await patiently(() => flush(path, 'r+'));
  else await flush(dirname(path), 'r');
}

/** Windows neither replaces nor opens a file that another program holds, as a virus scanner holds a new one. */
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
