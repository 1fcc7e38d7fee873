import { spawn } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { CERTIFICATE_FILE, readCertificate } from './certificate.ts';

export const HOST = 'stake.practice.test';
export const CERTIFIED_HOSTS = [HOST, '*.practice.test', 'localhost'];

/** Returns the folder of the practice casino's certificate. Undefined: this process does not trust one. */
export function trustedFolder(): string | undefined {
  const file = process.env.NODE_EXTRA_CA_CERTS ?? '';
  return basename(file) === CERTIFICATE_FILE && existsSync(file) ? dirname(file) : undefined;
}

/**
 * Node reads additional certificates only when it starts. So this function starts the program again with the
 * practice casino's certificate, and waits until the new process ends.
 */
export async function startTrusting(moduleUrl: string): Promise<void> {
  if (trustedFolder()) return;
  const folder = mkdtempSync(join(tmpdir(), 'vorn-trust-'));
  readCertificate(CERTIFIED_HOSTS, folder);
  const env = { ...process.env, NODE_EXTRA_CA_CERTS: join(folder, CERTIFICATE_FILE) };
  const args = ['--import', 'tsx', fileURLToPath(moduleUrl), ...process.argv.slice(2)];
  const again = spawn(process.execPath, args, { env, stdio: 'inherit' });
  // Ctrl+C reaches both processes. A second signal would end the other one before it has cleaned up.
  process.on('SIGINT', () => {});
  process.on('SIGTERM', () => again.kill('SIGTERM'));
  const code = await new Promise<number>((resolve) => again.on('exit', (status) => resolve(status ?? 1)));
  rmSync(folder, { recursive: true });
  process.exit(code);
}
