import { findBrowser } from '../shell/chromium/browser.ts';
import { AlreadyRunning, wakeOwner } from '../shell/chromium/one-start.ts';
import { findProfile, readStart } from './settings.ts';

/** If the application is already running, asks it to show its home window and fails. */
export async function wakeRunning(): Promise<void> {
  if (await wakeOwner(findProfile())) throw new AlreadyRunning();
}

/** Returns what is missing to open our windows. Null: nothing. `npm start` asks this first. */
export function missing(env: NodeJS.ProcessEnv = process.env): 'browser' | 'display' | null {
  const { browser, headless } = readStart(env).settings;
  if (!browser && !findBrowser()) return 'browser';
  if (!headless && process.platform === 'linux' && !env.DISPLAY && !env.WAYLAND_DISPLAY) return 'display';
  return null;
}
