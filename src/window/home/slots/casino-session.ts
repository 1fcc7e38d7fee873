import { byId, element } from '../../dom.ts';
import type { CasinoSession } from '../login.ts';
import { loginSecrets } from '../profiles.ts';
import { SessionManager, type WebService } from './session-manager.ts';

/** Saves the casino's cookies for the next start, and shows below the login whether there are any. */
export interface KeptSession {
  /** Returns the saved cookies of a mirror. Empty: there are none. */
  cookiesAt(host: string): string;
  /** Called after the login. Earlier cookies may not be the player's: every visitor gets some. */
  keep(session: CasinoSession): void;
  /** Called when the player has left. Later cookies may belong to another player. */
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
      // Without cookies, there is nothing to save and nothing to tell the player.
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
