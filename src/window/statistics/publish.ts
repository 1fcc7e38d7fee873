import { GAMES, getGame, RESULT_KEYS } from '../../common/games.ts';
import { isRefused } from '../../common/refusals.ts';
import {
  findResponse,
  findResponses,
  normalizeCurrency,
  parseSettled,
  type ReplyInfo,
} from '../../common/replies.ts';
import * as client from './client.ts';
import { createLiveStatsView } from './panel.ts';

/** Reads the casino's answers by the same rules as the statistics. For other scripts on the page. */
const model = Object.freeze({
  normalizeGame: (name: unknown) => getGame(name)?.id ?? '',
  normalizeCurrency,
  findResponse,
  findResponses,
  parseSettled,
  isDefiniteSlideRejection: (reply: unknown, { status }: ReplyInfo = {}) => isRefused(reply, status),
  GAME_NAMES: Object.freeze(Object.fromEntries(GAMES.map(({ id, title }) => [id, title]))),
  RESPONSE_GAMES: Object.freeze(Object.fromEntries([...RESULT_KEYS].map(([key, { id }]) => [key, id]))),
});

declare global {
  var VornLiveStatsModel: typeof model | undefined;
  var VornLiveStats: Pick<typeof client, 'mount' | 'unmount' | 'resetSession'> | undefined;
  var VornLiveStatsView: { readonly create: typeof createLiveStatsView } | undefined;

  interface WindowEventMap {
    'vorn-crash-settled': CustomEvent<{ readonly bet: object }>;
    'vorn-slide-settled': CustomEvent<{ readonly bet: object }>;
    /** A bet that the player has placed in another window. */
    'vorn-round-bet-ended': CustomEvent<{ readonly bet: object }>;
    /** The page will get no result for some of its bets in a round. */
    'vorn-round-bets-lost': CustomEvent;
  }
}

/**
 * Publishes the statistics for other scripts. The casino's answers lack the results of crash and slide, so
 * the page reports them to the statistics here.
 */
export function publishLiveStats(): void {
  const { mount, unmount, resetSession, tell } = client;
  globalThis.VornLiveStats = Object.freeze({ mount, unmount, resetSession });
  globalThis.VornLiveStatsModel = model;
  globalThis.VornLiveStatsView = Object.freeze({ create: createLiveStatsView });
  addEventListener('vorn-crash-settled', ({ detail }) => tell({ action: 'crash-settled', bet: detail.bet }));
  addEventListener('vorn-slide-settled', ({ detail }) => tell({ action: 'slide-settled', bet: detail.bet }));
  addEventListener('vorn-round-bets-lost', () => tell({ action: 'bets-lost' }));
  addEventListener('vorn-round-bet-ended', ({ detail }) => tell({ action: 'bet-ended', bet: detail.bet }));
}
