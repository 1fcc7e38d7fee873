import { byId, element } from '../dom.ts';
import { loginSecrets } from '../home/profiles.ts';
import { SessionManager, type WebService } from './session-manager.ts';

/** Takes the session from the casino's own window each time the player signs in there, and tells him so beside it. */
export function keepCasinoSession(mirrors: readonly string[]): {
  /** The saved cookies of a mirror, or "". */
  cookiesAt(host: string): string;
} {
  const webService = followWebView();
  const manager = new SessionManager(webService, loginSecrets, localStorage);
  const line = element('p', { class: 'muted', id: 'webViewSession', role: 'status' });
  byId('webViewOverlay').append(line);
  const say = (text: string) => {
    line.textContent = text;
  };
  void manager.loadSavedSession(mirrors).then(({ message }) => say(message ?? ''));

  let isPolling = false;
  vornMessages.listen('casino-view:state', async ({ phase }) => {
    if (phase !== 'ready' || isPolling) return;
    isPolling = true;
    // How it ends is told in the line.
    await manager
      .pollForSession(say)
      .then(() => manager.saveSession())
      .catch(() => {});
    isPolling = false;
  });
  return {
    cookiesAt(host) {
      const session = manager.getSession();
      return session && new URL(session.origin).host === host ? session.cookies : '';
    },
  };
}

function followWebView(): WebService {
  let webview: WebService['webview'] = null;
  vornMessages.listen('casino-view:state', (state) => {
    if (state.phase === 'closed') {
      webview = null;
      return;
    }
    const src = `https://${state.host}/`;
    webview = { src, url: state.phase === 'ready' ? src : '' };
  });
  return {
    get webview() {
      return webview;
    },
    getCookiesForUrl: (url) => vornMessages.request('casino-view:cookies', new URL(url).host),
  };
}
