import type { CasinoViewState } from '../../common/casino-view.ts';
import { byId } from '../dom.ts';

const STATES: Readonly<Record<Exclude<CasinoViewState['phase'], 'closed'>, (host: string) => string>> = {
  loading: (host) => `Opening ${host} in a separate window...`,
  ready: (host) => `${host} is open in a separate window. Sign in there, then enter your API key here.`,
  failed: (host) => `${host} cannot be reached.`,
};

/** Shows the state of the window with the casino's site, while that window is open. */
export function followCasinoView(): void {
  const panel = byId('webViewOverlay');
  const line = byId('webViewState');
  const close = () => vornMessages.notify('casino-view:close');

  vornMessages.listen('casino-view:state', (state) => {
    panel.classList.toggle('visible', state.phase !== 'closed');
    panel.classList.toggle('failed', state.phase === 'failed');
    if (state.phase === 'closed') return;
    if (state.phase === 'failed') console.error(`${state.host} could not be loaded: ${state.description}`);
    line.textContent = STATES[state.phase](state.host);
  });
  byId('closeWebViewButton').addEventListener('click', close);
  addEventListener('keydown', ({ key }) => {
    // After the login, the panel is hidden and Escape has other uses.
    if (key === 'Escape' && panel.checkVisibility()) close();
  });
}
