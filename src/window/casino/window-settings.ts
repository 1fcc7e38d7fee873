import type { WindowSettings } from '../../common/window-settings.ts';

let settings: Promise<WindowSettings> | undefined;

/** Returns the settings that windows need. Each page asks for them only once. */
export function windowSettings(): Promise<WindowSettings> {
  settings ??= vornMessages.request('get-window-settings').catch((error) => {
    settings = undefined;
    throw error;
  });
  return settings;
}
