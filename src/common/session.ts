import type { Json } from './json.ts';

/** The login that the casino needs with every request. */
export interface CasinoAuth {
  readonly apiUrl: string;
  readonly accessToken: string;
  readonly cookieHeader: string;
  readonly userAgent: string;
}

export interface PlayerLogin extends CasinoAuth {
  readonly userName: string;
  /** The casino's id of the player. It stays the same when the access token changes. Missing: not known. */
  readonly userId?: string;
}

/** The parameters that a game window opens with. The main process passes them on unchanged. */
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

/** The home screen opens a game with this record, for the player or for a challenge. */
export interface GameCard {
  readonly id: string;
  readonly name: string;
  readonly challengePlan?: Json;
  readonly challengeRunId?: string;
}

/** Returns the key for all stored data of a player: the id, or else the name. Empty: neither is known. */
export function accountOf({ userId, userName = '' }: Partial<PlayerLogin>): string {
  const name = userName.trim().toLowerCase();
  return userId || (name === 'unknown' ? '' : name);
}

/** Identifies a player. Without an id and a name, this is the access token, so it must never be stored. */
export function playerOf(login: Partial<PlayerLogin>): string {
  return accountOf(login) || (login.accessToken ?? '');
}

/**
 * An event of the home window's casino socket, for the game windows. `alive`: the socket still works. `ended`:
 * the player has signed out, or the page has gone. If another home window follows the same player, the game
 * windows don't hear of it.
 */
export interface WssRelayMessage {
  readonly type: 'houseBet' | 'availableBalance' | 'alive' | 'ended';
  /** The player of the socket, from `playerOf`. */
  readonly player: string;
  readonly payload: Json;
}
