import { type ChildProcess, spawn } from 'node:child_process';
import { accessSync, constants, readlinkSync, rmSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { OWN_SESSION } from './system.ts';

const NAMES = [
  'google-chrome',
  'google-chrome-stable',
  'chromium',
  'chromium-browser',
  'microsoft-edge',
  'microsoft-edge-stable',
  'brave-browser',
];
const MAC_PROGRAMS = ['Google Chrome', 'Chromium', 'Microsoft Edge', 'Brave Browser'];
const WINDOWS_PROGRAMS = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Chromium\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
  'BraveSoftware\\Brave-Browser\\Application\\brave.exe',
];

/** Returns the first browser of the Chromium family in the usual places. Null: there is none. */
export function findBrowser(
  platform: NodeJS.Platform = process.platform,
  env: NodeJS.ProcessEnv = process.env,
  canRun: (path: string) => boolean = isProgram,
): string | null {
  return usualPlaces(platform, env).find(canRun) ?? null;
}

function usualPlaces(platform: NodeJS.Platform, env: NodeJS.ProcessEnv): string[] {
  if (platform === 'darwin') {
    const folders = ['/Applications', `${env.HOME ?? ''}/Applications`];
    return MAC_PROGRAMS.flatMap((name) =>
      folders.map((folder) => `${folder}/${name}.app/Contents/MacOS/${name}`),
    );
  }
  if (platform === 'win32') {
    const folders = [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA].filter(
      (f) => f !== undefined,
    );
    return WINDOWS_PROGRAMS.flatMap((path) => folders.map((folder) => `${folder}\\${path}`));
  }
  const folders = (env.PATH ?? '').split(':').filter(Boolean);
  return NAMES.flatMap((name) => folders.map((folder) => `${folder}/${name}`));
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

export interface Browser {
  readonly program: string;
  readonly profile: string;
  readonly flags: readonly string[];
  readonly headless: boolean;
}

/**
 * Features that are turned off without a display. Our windows would have a toolbar there that loads slower
 * than our pages, and a process in reserve for the next window costs more than it saves.
 */
const COSTLY = 'WebUIOmniboxPopup,WebUIOmniboxAimPopup,SpareRendererForSitePerProcess';

/** The background of our pages, as in theme.css. Without it, new windows would be white for a moment. */
export const GROUND = { r: 0x0d, g: 0x18, b: 0x21 };

/**
 * The blank page in the browser's first window, where our own page follows. The system groups the windows of
 * the application under the name in this address, up to the question mark.
 */
export const FIRST_PAGE = 'data:text/html;vorn-vizirivar,?%3Cbody%20bgcolor=%230d1821%20text=%230d1821%3E';

/** Starts the browser with one window. Descriptors 3 and 4 are the pipes through which we control it. */
export function startBrowser({ program, profile, flags, headless }: Browser): ChildProcess {
  forgetOldName(join(profile, 'SingletonLock'));
  return spawn(
    program,
    [
      `--user-data-dir=${profile}`,
      // The browser refuses to run its sandbox as root.
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      '--remote-debugging-pipe',
      // Without these flags, the browser may restart itself on Windows and lose our pipes: below an
      // administrator's terminal, and Edge also below a program with compatibility settings.
      '--do-not-de-elevate',
      '--edge-skip-compat-layer-relaunch',
      `--app=${FIRST_PAGE}`,
      '--no-first-run',
      '--no-default-browser-check',
      // The player signs in at the casino. The browser's own offer to sign in would be confusing.
      '--allow-browser-signin=false',
      // Games keep their pace while their window is covered, minimised or in the background.
      '--disable-background-timer-throttling',
      '--disable-renderer-backgrounding',
      '--disable-backgrounding-occluded-windows',
      // A new page first frees its memory at about 8 MB, instead of several times as much.
      '--js-flags=--initial-old-space-size=8',
      ...(headless ? ['--headless=new', ...withoutFeatures(COSTLY, flags)] : flags),
    ],
    { stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'], ...OWN_SESSION },
  );
}

/**
 * Removes the lock of a killed browser if the computer had another name then, as many laptops do in another
 * network. The new browser would take it for the lock of another computer, and would not start. Nobody else
 * uses the profile now.
 */
function forgetOldName(lock: string): void {
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock);
  } catch {
    // There is no lock: the last browser has ended normally.
  }
}

/** Adds features to the flag that turns them off, because the browser reads only the last such flag. */
function withoutFeatures(features: string, flags: readonly string[]): string[] {
  const name = '--disable-features=';
  const isList = (flag: string) => flag.startsWith(name);
  const lists = flags.filter(isList).map((flag) => flag.slice(name.length));
  return [...flags.filter((flag) => !isList(flag)), name + [features, ...lists].join(',')];
}

/** Keeps the end of the browser's output, which says why the browser could not start. */
export function lastWords(browser: ChildProcess): () => string {
  let words = '';
  browser.on('error', ({ message }) => {
    words = message;
  });
  browser.stderr?.on('data', (text: Buffer) => {
    words = (words + text.toString()).slice(-500);
  });
  return () => words.trim();
}
