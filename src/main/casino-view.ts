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
 * The casino's own site in an ordinary browser window: its address bar shows the player to whom he gives his
 * password. There is one at a time; it closes with the last of our windows that have asked for it.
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

  /** Where the player is sent to sign in, and whose cookies are read: his own mirrors only. */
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
    // A page that failed is not loaded again below the hands of a player who has gone on to another.
    window.navigated.listen(() => cancelReload());
    window.failed.listen(({ url, code, description }) => {
      if (code === LOAD_REPLACED) return;
      states.emit({ phase: 'failed', host, description });
      // The browser's name for a load that may just as well succeed the next time.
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
    // A failed load is told by the window's own signal.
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
