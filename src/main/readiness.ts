import { findBrowser } from '../shell/chromium/browser.ts';
import { AlreadyRunning, wakeOwner } from '../shell/chromium/one-start.ts';
import { findProfile, readStart } from './settings.ts';

/** Fails when the application runs already; its home window comes to the front then. */
export async function wakeRunning(): Promise<void> {
  if (await wakeOwner(findProfile())) throw new AlreadyRunning();
}

/** What this computer lacks to open the application's windows. `npm start` asks before it starts anything. */
export function missing(env: NodeJS.ProcessEnv = process.env): 'browser' | 'display' | null {
  const { browser, headless } = readStart(env).settings;
  if (!browser && !findBrowser()) return 'browser';
  if (!headless && process.platform === 'linux' && !env.DISPLAY && !env.WAYLAND_DISPLAY) return 'display';
  return null;
}
