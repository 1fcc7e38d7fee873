import type { Json } from './json.ts';

/** The player's login at the casino, as the windows and the main process hand it on. */
export interface CasinoAuth {
  readonly apiUrl: string;
  readonly accessToken: string;
  readonly cookieHeader: string;
  readonly userAgent: string;
}

/** Everything that a game window is opened with. The main process passes it on unchanged. */
export interface GameParams extends CasinoAuth {
  readonly userName: string;
  readonly gameId: string;
  readonly gameName: string;
  readonly selectedCurrency: string;
  /** The pause between two bets. */
  readonly betIntervalMs: number;
  readonly currencyConfig?: Json;
  readonly balances?: Json;
  readonly challengePlan?: string;
  readonly challengeRunId?: string;
}

/** Tells one player from another: by his name, or by his token where the casino gives none. */
export function playerOf({ userName, accessToken }: Pick<GameParams, 'userName' | 'accessToken'>): string {
  const name = (userName ?? '').trim().toLowerCase();
  return name && name !== 'unknown' ? name : accessToken;
}

/** An event of the home window's casino socket on its way to the game windows; `alive` says that it is not deaf. */
export interface WssRelayMessage {
  readonly type: 'houseBet' | 'availableBalance' | 'alive';
  /** Whose socket it is (`playerOf`). */
  readonly player: string;
  readonly payload: Json;
}
