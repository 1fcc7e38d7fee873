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

/** An event of the home window's casino socket on its way to the game windows. */
export interface WssRelayMessage {
  readonly type: 'houseBet' | 'availableBalance';
  /** Whose socket it is (`playerOf`). */
  readonly player: string;
  readonly payload: Json;
}

/** User scripts: in a game window, a program of the player decides the bets. */
export interface ScriptSettings {
  readonly enabled: boolean;
  /** Pages about scripts; empty: there is no link. */
  readonly docsUrl: string;
  readonly communityUrl: string;
}

export const HOME_SCREENS = ['games', 'slots'] as const;
export type HomeScreenName = (typeof HOME_SCREENS)[number];

/** What the windows need to know of the application's settings. */
export interface WindowSettings {
  readonly casinoUrl: string;
  readonly mirrors: readonly string[];
  /** The text that the casino's live socket expects in its greeting. */
  readonly lockdownToken: string;
  /** The application was started with `NODE_ENV=development`. */
  readonly isDevelopment: boolean;
  readonly scripts: ScriptSettings;
  readonly homeScreen: HomeScreenName;
  /** Null: the casino's challenges are switched off. */
  readonly challenges: {
    /** The public channel that announces them. */
    readonly channel: string;
    /** The casino's chat room where a bet's number is posted. */
    readonly chatRoom: string;
  } | null;
}
