import type { CasinoViewState } from '../common/casino-view.ts';
import { type Clock, systemClock } from '../common/clock.ts';
import { Emitter, next } from '../common/signal.ts';
import { LOAD_REPLACED, type Shell, type ShellWindow } from '../shell/shell.ts';
import { isCasinoAddress } from './auth.ts';
import { joinCookies } from './cookie-header.ts';
import { type Hub, push } from './hub.ts';

const SIZE = { width: 1100, height: 820 };
const RELOAD_MS = 2000;

interface CasinoViewOptions {
  readonly shell: Pick<Shell, 'openWindow' | 'cookies' | 'userAgent'>;
  readonly hub: Hub;
  readonly mirrors: readonly string[];
  readonly clock?: Clock;
}

/**
 * Shows the casino's own site in an ordinary browser window. Its address bar shows the player who gets the
 * password. There is only one such window. It closes with the last of our windows that have asked for it.
 */
export function installCasinoView({ shell, hub, mirrors, clock = systemClock }: CasinoViewOptions): void {
  const states = new Emitter<CasinoViewState>();
  let view: ShellWindow | undefined;
  let host = '';
  let cancelReload = () => {};
  const askers = new Set<ShellWindow>();
  states.listen((state) => {
    for (const asker of askers) push(asker, 'casino-view:state', state);
  });

  /** Fails for hosts that are not mirrors: the player signs in there, and we read the cookies. */
  const addressOf = (mirror: string) => {
    const address = `https://${mirror}/`;
    if (!isCasinoAddress(address, mirrors)) throw new Error(`${mirror} is not among your mirrors.`);
    return address;
  };

  const serve = (asker: ShellWindow) => {
    if (askers.has(asker)) return;
    askers.add(asker);
    asker.closed.listen(() => {
      askers.delete(asker);
      if (askers.size === 0) view?.close();
    });
  };

  const openView = (address: string): ShellWindow => {
    const window = shell.openWindow({ url: address, kind: 'site', ...SIZE });
    window.loaded.listen(() => states.emit({ phase: 'ready', host }));
    // If the player has gone on to another page, the failed one is not loaded again.
    window.navigated.listen(() => cancelReload());
    window.failed.listen(({ url, code, description }) => {
      if (code === LOAD_REPLACED) return;
      states.emit({ phase: 'failed', host, description });
      // The browser gives no reason for this failure, so the next try may succeed.
      if (description.includes('ERR_FAILED')) {
        cancelReload = clock.after(RELOAD_MS, () => show(window, url));
      }
    });
    window.closed.listen(() => {
      view = undefined;
      states.emit({ phase: 'closed' });
    });
    return window;
  };

  const show = (window: ShellWindow, address: string) => {
    cancelReload();
    if (window.isClosed) return;
    states.emit({ phase: 'loading', host });
    // The window's `failed` signal reports a failed load.
    window.navigate(address).catch(() => {});
  };

  hub.answer('casino-view:open', async (mirror, asker) => {
    const address = addressOf(mirror);
    serve(asker);
    host = mirror;
    const settled = next(states, ({ phase }) => phase !== 'loading');
    if (view) {
      view.show();
      show(view, address);
    } else {
      view = openView(address);
      states.emit({ phase: 'loading', host });
    }
    const state = await settled;
    if (state.phase === 'failed') throw new Error(`${state.host} could not be loaded: ${state.description}`);
    if (state.phase === 'closed') throw new Error('The casino window was closed.');
    return true as const;
  });
  hub.hear('casino-view:close', () => view?.close());

  hub.answer('casino-view:cookies', async (mirror) => ({
    cookies: joinCookies(await shell.cookies.read(addressOf(mirror))),
    userAgent: shell.userAgent,
  }));
}
