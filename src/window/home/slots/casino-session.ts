import { byId, element } from '../../dom.ts';
import type { CasinoSession } from '../login.ts';
import { loginSecrets } from '../profiles.ts';
import { SessionManager, type WebService } from './session-manager.ts';

/** The casino's cookies from one start to the next, and the line below the login that tells of them. */
export interface KeptSession {
  /** The saved cookies of a mirror, or "". */
  cookiesAt(host: string): string;
  /** Before the login nobody could say whose cookies they are: its site gives some to every visitor. */
  keep(session: CasinoSession): void;
  /** The player is gone: what the site sets from now on may be another's. */
  letGo(): void;
}

export function keepCasinoSession(mirrors: readonly string[]): KeptSession {
  let webview: WebService['webview'] = null;
  const webService: WebService = {
    get webview() {
      return webview;
    },
    getCookiesForUrl: (url) => vornMessages.request('casino-view:cookies', new URL(url).host),
  };
  const manager = new SessionManager(webService, loginSecrets, localStorage);
  const line = element('p', { class: 'muted', id: 'webViewSession', role: 'status' });
  byId('webViewOverlay').after(line);
  void manager.loadSavedSession(mirrors).then(({ message }) => {
    line.textContent = message;
  });

  return {
    cookiesAt(host) {
      const session = manager.getSession();
      return session && new URL(session.origin).host === host ? session.cookies : '';
    },
    keep({ apiUrl }) {
      line.textContent = '';
      const src = new URL('/', apiUrl).href;
      webview = { src, url: src };
      // Without cookies there is nothing to keep, and nothing to tell.
      manager
        .pollForSession(() => {}, 1)
        .then(() => manager.saveSession())
        .catch(() => {});
    },
    letGo() {
      webview = null;
    },
  };
}
