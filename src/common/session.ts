import type { Json } from './json.ts';

/** The player's login at the casino, as the windows and the main process hand it on. */
export interface CasinoAuth {
  readonly apiUrl: string;
  readonly accessToken: string;
  readonly cookieHeader: string;
  readonly userAgent: string;
}

/** The login, and whom the casino knows by it. */
export interface PlayerLogin extends CasinoAuth {
  readonly userName: string;
  /** The casino's id of the player, which outlives his keys. Missing: it has told none. */
  readonly userId?: string;
}

/** Everything that a game window is opened with. The main process passes it on unchanged. */
export interface GameParams extends PlayerLogin {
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

/** What a player clicks to open a game, or a challenge in his place. */
export interface GameCard {
  readonly id: string;
  readonly name: string;
  readonly challengePlan?: Json;
  readonly challengeRunId?: string;
}

/** What is kept of a player lies under this: his id, else his name. Empty: the casino tells neither. */
export function accountOf({ userId, userName = '' }: Partial<PlayerLogin>): string {
  const name = userName.trim().toLowerCase();
  return userId || (name === 'unknown' ? '' : name);
}

/** Tells one player from another, at last by his token. So it may be a secret, and is written down nowhere. */
export function playerOf(login: Partial<PlayerLogin>): string {
  return accountOf(login) || (login.accessToken ?? '');
}

/** An event of the home window's casino socket on its way to the game windows; `alive` says that it is not deaf. */
export interface WssRelayMessage {
  readonly type: 'houseBet' | 'availableBalance' | 'alive';
  /** Whose socket it is (`playerOf`). */
  readonly player: string;
  readonly payload: Json;
}
