import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { POWERSHELL } from '../../shell/chromium/system.ts';

const run = promisify(execFile);

export type SignatureCheck = (file: string) => Promise<boolean>;

/** Returns a function that checks the publisher's signature of a file. Null: this is not possible here. */
export function signatureCheck(
  publisher: string,
  platform: NodeJS.Platform = process.platform,
): SignatureCheck | null {
  const signer = { win32: windowsSigner, darwin: macSigner }[platform as string];
  if (!publisher || !signer) return null;
  return (file) =>
    signer(file).then(
      (name) => name === publisher,
      () => false,
    );
}

/** Passes the file's name in the environment, so that no part of it can run as a command. */
async function windowsSigner(file: string): Promise<string | undefined> {
  // The name is escaped, because the console changes all but plain letters.
  const script = `$signature = Get-AuthenticodeSignature -LiteralPath $env:VORN_INSTALLER
    if ($signature.Status -eq 'Valid') {
      [uri]::EscapeDataString($signature.SignerCertificate.GetNameInfo('SimpleName', $false))
    }`;
  // If a newer PowerShell has started the application, this one would load its modules, which don't fit.
  const env = { ...process.env, PSModulePath: undefined, VORN_INSTALLER: file };
  const { stdout } = await run(POWERSHELL, ['-NoProfile', '-NonInteractive', '-Command', script], { env });
  return decodeURIComponent(stdout.trim());
}

/** Fails if the system would not run the file. Reads the name from "Developer ID Installer: NAME (TEAM)". */
async function macSigner(file: string): Promise<string | undefined> {
  const kind = file.endsWith('.pkg') ? ['install'] : ['open', '--context', 'context:primary-signature'];
  const { stderr } = await run('/usr/sbin/spctl', ['--assess', '-vv', '--type', ...kind, file]);
  return /^origin=Developer ID \w+: (.+) \(\w+\)$/m.exec(stderr)?.[1];
}
