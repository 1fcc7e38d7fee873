import { spawn } from 'node:child_process';

type Command = readonly [program: string, ...args: string[]];

/** With a bare name, Windows would look in the current folder first, where anybody may put a program. */
const WINDOWS = process.env.SystemRoot ?? 'C:\\Windows';
export const POWERSHELL = `${WINDOWS}\\System32\\WindowsPowerShell\\v1.0\\powershell.exe`;

/** Each command keeps the computer awake until its input ends, even if the application is killed. */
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

/** The Windows Explorer can't open an address that contains "?" or "=". */
const OPENERS: Readonly<Partial<Record<NodeJS.Platform, (target: string) => Command>>> = {
  linux: (target) => ['xdg-open', target],
  darwin: (target) => ['open', target],
  win32: (target) =>
    target.startsWith('https:')
      ? [`${WINDOWS}\\System32\\rundll32.exe`, 'url.dll,FileProtocolHandler', target]
      : [`${WINDOWS}\\explorer.exe`, target],
};

/**
 * The games go on after their terminal has closed. So the programs that they need get a session of their own.
 * On Windows, all programs end with the terminal.
 */
export const OWN_SESSION = { detached: process.platform !== 'win32' };

export function outliveTerminal(): void {
  if (OWN_SESSION.detached && !process.listenerCount('SIGHUP')) process.on('SIGHUP', () => {});
}

/** If the system has no such command, the computer may sleep. */
export function keepAwake(): () => void {
  const [program, ...args] = AWAKE[process.platform] ?? ['cat'];
  const child = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'], ...OWN_SESSION });
  child.on('error', () => {});
  child.stdin.on('error', () => {});
  child.unref();
  return () => child.stdin.end();
}

/** Opens a file or an https address. Returns the system's error text. Empty: no error. */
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
    // The Windows Explorer ends with code 1 even if all is well.
    child.on('close', (code) => {
      resolve(
        code && process.platform !== 'win32' ? complaint.trim() || `${program} ended with code ${code}` : '',
      );
    });
  });
}
