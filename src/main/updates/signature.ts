import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { POWERSHELL } from '../../shell/chromium/system.ts';

const run = promisify(execFile);

export type SignatureCheck = (file: string) => Promise<boolean>;

/** Asks the system whether the publisher has signed a file. Null where it could never tell. */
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

/** The file travels in the environment: so no name of a file can become a command. */
async function windowsSigner(file: string): Promise<string | undefined> {
  // Escaped, because the console has codes of its own for all but plain letters.
  const script = `$signature = Get-AuthenticodeSignature -LiteralPath $env:VORN_INSTALLER
    if ($signature.Status -eq 'Valid') {
      [uri]::EscapeDataString($signature.SignerCertificate.GetNameInfo('SimpleName', $false))
    }`;
  // A newer PowerShell that the application was started from would lend this one its own modules, which don't fit.
  const env = { ...process.env, PSModulePath: undefined, VORN_INSTALLER: file };
  const { stdout } = await run(POWERSHELL, ['-NoProfile', '-NonInteractive', '-Command', script], { env });
  return decodeURIComponent(stdout.trim());
}

/** Fails unless the system would let the file run; then it names the certificate, "Developer ID Installer: NAME (TEAM)". */
async function macSigner(file: string): Promise<string | undefined> {
  const kind = file.endsWith('.pkg') ? ['install'] : ['open', '--context', 'context:primary-signature'];
  const { stderr } = await run('/usr/sbin/spctl', ['--assess', '-vv', '--type', ...kind, file]);
  return /^origin=Developer ID \w+: (.+) \(\w+\)$/m.exec(stderr)?.[1];
}
