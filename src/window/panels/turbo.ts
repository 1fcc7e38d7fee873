import { drawing, element } from '../dom.ts';
import { recall, remember } from '../remember.ts';

const OFF = 'off';
const DEFAULT_INTERVAL_MS = 100;

/** The switch beside a game's tabs. In turbo mode, a bet may start while others are in flight. */
export interface Turbo {
  install(options: { readonly gameId?: string; readonly betIntervalMs?: number }): void;
  destroy(): void;
  isEnabled(): boolean;
  /** `persist: false` changes only this window, not the setting for the game's later windows. */
  setEnabled(on: boolean, options?: { readonly persist?: boolean }): boolean;
  setLocked(on: boolean): void;
  getConfiguredInterval(): number;
}

export function createTurbo(content: () => HTMLElement | null): Turbo {
  let key = 'vornTurbo:dice';
  let enabled = true;
  let locked = false;
  let interval = DEFAULT_INTERVAL_MS;
  let button: HTMLButtonElement | null = null;

  function refresh(): void {
    if (!button) return;
    button.classList.toggle('active', enabled);
    button.disabled = locked;
    button.setAttribute('aria-pressed', String(enabled));
    button.setAttribute('aria-label', `Turbo ${enabled ? 'on' : 'off'}`);
    const title = enabled ? 'Turbo on: bets may overlap.' : 'Turbo off: one bet at a time.';
    button.title = locked ? 'The script controls Turbo until it ends.' : title;
  }

  function setEnabled(on: boolean, { persist = true } = {}): boolean {
    enabled = on;
    if (persist) remember(key, on ? 'on' : OFF);
    refresh();
    return enabled;
  }

  function destroy(): void {
    button?.remove();
    button = null;
  }

  return {
    install({ gameId = 'dice', betIntervalMs }) {
      destroy();
      key = `vornTurbo:${gameId}`;
      interval = betIntervalMs !== undefined && betIntervalMs >= 0 ? betIntervalMs : DEFAULT_INTERVAL_MS;
      locked = false;
      enabled = recall(key) !== OFF;
      button = element('button', { type: 'button', class: 'icon-button game-turbo' }, lightning());
      button.addEventListener('click', () => setEnabled(!enabled));
      refresh();
      content()?.querySelector('.originals-tabs')?.append(button);
    },
    destroy,
    isEnabled: () => enabled,
    setEnabled,
    setLocked(on) {
      locked = on;
      refresh();
    },
    getConfiguredInterval: () => interval,
  };
}

function lightning(): SVGElement {
  const bolt = drawing('path', { d: 'M10.5 1 3 10.5h4.6L6.8 17l8-10H10z', fill: 'currentColor' });
  return drawing('svg', { width: 18, height: 18, viewBox: '0 0 18 18', 'aria-hidden': 'true' }, bolt);
}
