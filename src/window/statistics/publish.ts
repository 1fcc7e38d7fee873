import * as client from './client.ts';
import { createLiveStatsView } from './panel.ts';

declare global {
  var VornLiveStats: Pick<typeof client, 'mount' | 'unmount' | 'resetSession'> | undefined;
  var VornLiveStatsView: { readonly create: typeof createLiveStatsView } | undefined;

  interface WindowEventMap {
    'vorn-crash-settled': CustomEvent<{ readonly bet: object }>;
    'vorn-slide-settled': CustomEvent<{ readonly bet: object }>;
  }
}

/** Offers the statistics to the page's scripts, and hands on the results that only the page learns. */
export function publishLiveStats(): void {
  const { mount, unmount, resetSession, tell } = client;
  globalThis.VornLiveStats = Object.freeze({ mount, unmount, resetSession });
  globalThis.VornLiveStatsView = Object.freeze({ create: createLiveStatsView });
  addEventListener('vorn-crash-settled', ({ detail }) => tell({ action: 'crash-settled', bet: detail.bet }));
  addEventListener('vorn-slide-settled', ({ detail }) => tell({ action: 'slide-settled', bet: detail.bet }));
}
