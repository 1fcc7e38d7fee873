import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, realpathSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** The longest path of a socket file that works on all systems, in bytes. */
const LONGEST_PATH = 100;

export class AlreadyRunning extends Error {
  constructor() {
    super('Vorn Vizirivar is already running, and was asked to show its window.');
  }
}

/**
 * Lets only one application at a time use the profile, until the returned function is called. A second start
 * wakes the first one and fails. The lock of a killed application is ignored.
 */
export async function takeProfile(folder: string, onSecondStart: () => void): Promise<() => void> {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    if (await wakeOwner(folder)) throw new AlreadyRunning();
    const address = lockAddress(folder);
    if (process.platform !== 'win32') rmSync(address, { force: true });
    return await lock(address, onSecondStart);
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    // The address is in use: another start was faster.
    if (error instanceof AlreadyRunning || code === 'EADDRINUSE') throw new AlreadyRunning();
    throw new Error(`The profile folder ${folder} cannot be used. ${message}`);
  }
}

/** Whether an application uses the profile. The question also wakes it. */
export async function wakeOwner(folder: string): Promise<boolean> {
  return existsSync(folder) && (await isAnswered(lockAddress(folder)));
}

async function lock(address: string, onSecondStart: () => void): Promise<() => void> {
  const server = createServer((socket) => {
    socket.on('error', () => {}).end();
    onSecondStart();
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(address, resolve);
  });
  server.unref();
  return () => server.close();
}

function lockAddress(profile: string): string {
  // The same folder can be written in several ways, on Windows also in capitals.
  const folder = realpathSync.native(profile);
  const name = `vorn-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  const path = join(folder, 'running');
  return Buffer.byteLength(path) <= LONGEST_PATH ? path : join(tmpdir(), name);
}

export function isAnswered(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address);
    socket.once('connect', () => {
      socket.end();
      resolve(true);
    });
    socket.once('error', () => resolve(false));
  });
}
