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

/** The first browser of the Chromium family in its usual places, or null. */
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
 * Without a display each of our windows gets a toolbar, and loading its pages costs more than ours do. And where windows
 * come and go by the second, a process that is started in advance for the next one costs more than it saves.
 */
const COSTLY = 'WebUIOmniboxPopup,WebUIOmniboxAimPopup,SpareRendererForSitePerProcess';

/** The ground of our pages, as theme.css has it. A window that is still empty would shine white in a dark room. */
export const GROUND = { r: 0x0d, g: 0x18, b: 0x21 };

/**
 * The blank page of the browser's first window. Ours takes its place there; the name in the address, up to the question
 * mark, is the one under which the system groups all windows of the application.
 */
export const FIRST_PAGE = 'data:text/html;vorn-vizirivar,?%3Cbody%20bgcolor=%230d1821%20text=%230d1821%3E';

/** Starts the browser with one window; descriptors 3 and 4 are the pipes that it is driven through. */
export function startBrowser({ program, profile, flags, headless }: Browser): ChildProcess {
  forgetOldName(join(profile, 'SingletonLock'));
  return spawn(
    program,
    [
      `--user-data-dir=${profile}`,
      // The browser refuses to run its sandbox as root.
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      '--remote-debugging-pipe',
      // On Windows the browser would start itself anew, without our pipes: below a terminal of the administrator, and
      // Edge also below a program with compatibility settings.
      '--do-not-de-elevate',
      '--edge-skip-compat-layer-relaunch',
      `--app=${FIRST_PAGE}`,
      '--no-first-run',
      '--no-default-browser-check',
      // The player signs in at the casino; the browser's own offer to sign in would stand right beside.
      '--allow-browser-signin=false',
      // A game keeps its pace while its window is covered, minimised or in the background.
      '--disable-background-timer-throttling',
      '--disable-renderer-backgrounding',
      '--disable-backgrounding-occluded-windows',
      // A new page clears up for the first time when it holds some 8 MB, not several times as much.
      '--js-flags=--initial-old-space-size=8',
      ...(headless ? ['--headless=new', ...withoutFeatures(COSTLY, flags)] : flags),
    ],
    { stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'], ...OWN_SESSION },
  );
}

/**
 * Many laptops have another name in another network. A browser that was killed leaves a lock with the name of that time,
 * and the next one would take it for the lock of another computer and not start. Nobody else has the profile now.
 */
function forgetOldName(lock: string): void {
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock);
  } catch {
    // There is none, as after every good end.
  }
}

/** Of several lists of features the browser reads only the last. */
function withoutFeatures(features: string, flags: readonly string[]): string[] {
  const name = '--disable-features=';
  const isList = (flag: string) => flag.startsWith(name);
  const lists = flags.filter(isList).map((flag) => flag.slice(name.length));
  return [...flags.filter((flag) => !isList(flag)), name + [features, ...lists].join(',')];
}

/** The end of what the browser wrote: when it cannot start, the reason is there. */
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
