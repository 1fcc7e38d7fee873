import type { WindowSettings } from '../../common/window-settings.ts';

let settings: Promise<WindowSettings> | undefined;

/** The application's settings as far as windows need them. Asked for once a page. */
export function windowSettings(): Promise<WindowSettings> {
  settings ??= vornMessages.request('get-window-settings').catch((error) => {
    settings = undefined;
    throw error;
  });
  return settings;
}
