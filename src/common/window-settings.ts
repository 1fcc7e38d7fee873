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
    /** The most that one bet of an automatic run may be worth, in US dollars. */
    readonly maxBetUsd: number;
    /** The most that automatic runs may lose in a day, in US dollars. */
    readonly maxLossUsd: number;
  } | null;
}
