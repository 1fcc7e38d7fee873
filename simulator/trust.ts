import { spawn } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { CERTIFICATE_FILE, readCertificate } from './certificate.ts';

/** The practice casino's own names. */
export const HOST = 'stake.practice.test';
export const CERTIFIED_HOSTS = [HOST, '*.practice.test', 'localhost'];

/** Where the certificate lies that this process trusts; undefined when it trusts none of ours. */
export function trustedFolder(): string | undefined {
  const file = process.env.NODE_EXTRA_CA_CERTS ?? '';
  return basename(file) === CERTIFICATE_FILE && existsSync(file) ? dirname(file) : undefined;
}

/**
 * Node reads the certificates that it trusts beside the usual ones when it starts, and never again. So a program
 * that asks the practice casino from outside a browser starts once more, and this one only waits for its end.
 */
export async function startTrusting(moduleUrl: string): Promise<void> {
  if (trustedFolder()) return;
  const folder = mkdtempSync(join(tmpdir(), 'vorn-trust-'));
  readCertificate(CERTIFIED_HOSTS, folder);
  const env = { ...process.env, NODE_EXTRA_CA_CERTS: join(folder, CERTIFICATE_FILE) };
  const args = ['--import', 'tsx', fileURLToPath(moduleUrl), ...process.argv.slice(2)];
  const again = spawn(process.execPath, args, { env, stdio: 'inherit' });
  // Ctrl+C reaches both. A second one would end the other in the midst of its clearing up, as any does on Windows.
  process.on('SIGINT', () => {});
  process.on('SIGTERM', () => again.kill('SIGTERM'));
  const code = await new Promise<number>((resolve) => again.on('exit', (status) => resolve(status ?? 1)));
  rmSync(folder, { recursive: true });
  process.exit(code);
}
