import { tell } from './client.ts';

declare global {
  interface WindowEventMap {
    'vorn-crash-settled': CustomEvent<{ readonly bet: object }>;
    'vorn-slide-settled': CustomEvent<{ readonly bet: object }>;
    /** A bet that the player has placed in another window. */
    'vorn-round-bet-ended': CustomEvent<{ readonly bet: object }>;
    /** The page will get no result for some of its bets in a round. */
    'vorn-round-bets-lost': CustomEvent;
  }
}

/** Sends the results of crash and slide to the statistics, because no answer of the casino contains them. */
export function reportRounds(): void {
  addEventListener('vorn-crash-settled', ({ detail }) => tell({ action: 'crash-settled', bet: detail.bet }));
  addEventListener('vorn-slide-settled', ({ detail }) => tell({ action: 'slide-settled', bet: detail.bet }));
  addEventListener('vorn-round-bets-lost', () => tell({ action: 'bets-lost' }));
  addEventListener('vorn-round-bet-ended', ({ detail }) => tell({ action: 'bet-ended', bet: detail.bet }));
}
