import { spawn } from 'node:child_process';

type Command = readonly [program: string, ...args: string[]];

/** Windows looks for a bare name in the present folder first, where anything may lie. */
const WINDOWS = process.env.SystemRoot ?? 'C:\\Windows';
export const POWERSHELL = `${WINDOWS}\\System32\\WindowsPowerShell\\v1.0\\powershell.exe`;

/** Each of these keeps the computer awake until its input ends, which it also does when we are killed. */
const AWAKE: Readonly<Partial<Record<NodeJS.Platform, Command>>> = {
  linux: ['systemd-inhibit', '--what=sleep:idle', '--who=Vorn Vizirivar', '--why=A game is running', 'cat'],
  darwin: ['caffeinate', '-i', 'cat'],
  win32: [
    POWERSHELL,
    '-NoProfile',
    '-Command',
    `$power = Add-Type -PassThru -Name Power -Namespace Vorn -MemberDefinition '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'
     [void]$power::SetThreadExecutionState([uint32]"0x80000001")
     [void][Console]::In.ReadToEnd()`,
  ],
};

/** The Windows explorer opens no address that holds "?" or "=". */
const OPENERS: Readonly<Partial<Record<NodeJS.Platform, (target: string) => Command>>> = {
  linux: (target) => ['xdg-open', target],
  darwin: (target) => ['open', target],
  win32: (target) =>
    target.startsWith('https:')
      ? [`${WINDOWS}\\System32\\rundll32.exe`, 'url.dll,FileProtocolHandler', target]
      : [`${WINDOWS}\\explorer.exe`, target],
};

/**
 * The games play on when the terminal closes that they were started from, and so must the programs that they need: each
 * has a session of its own. Windows ends its programs with the terminal, whatever they say.
 */
export const OWN_SESSION = { detached: process.platform !== 'win32' };

export function outliveTerminal(): void {
  if (OWN_SESSION.detached && !process.listenerCount('SIGHUP')) process.on('SIGHUP', () => {});
}

/** Where the system offers no such thing, the computer sleeps when it likes. */
export function keepAwake(): () => void {
  const [program, ...args] = AWAKE[process.platform] ?? ['cat'];
  const child = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'], ...OWN_SESSION });
  child.on('error', () => {});
  child.stdin.on('error', () => {});
  child.unref();
  return () => child.stdin.end();
}

/** Opens a file or an https address. Gives the system's error text, or "". */
export function openFile(target: string): Promise<string> {
  const command = OPENERS[process.platform]?.(target);
  if (!command) return Promise.resolve(`Files cannot be opened on ${process.platform}.`);
  const [program, ...args] = command;
  return new Promise((resolve) => {
    const child = spawn(program, args, { stdio: ['ignore', 'ignore', 'pipe'] });
    let complaint = '';
    child.stderr.on('data', (text) => {
      complaint += text;
    });
    child.on('error', ({ message }) => resolve(message));
    // The Windows explorer ends with code 1 when all is well.
    child.on('close', (code) => {
      resolve(
        code && process.platform !== 'win32' ? complaint.trim() || `${program} ended with code ${code}` : '',
      );
    });
  });
}
