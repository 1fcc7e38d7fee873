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
}

/** Publishes the statistics for other scripts on the page. */
export function publishLiveStats(): void {
  const { mount, unmount, resetSession } = client;
  globalThis.VornLiveStats = Object.freeze({ mount, unmount, resetSession });
  globalThis.VornLiveStatsModel = model;
  globalThis.VornLiveStatsView = Object.freeze({ create: createLiveStatsView });
}
