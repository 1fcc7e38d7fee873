/** User scripts are the player's own programs. In a game window, they decide the bets. */
export interface ScriptSettings {
  readonly enabled: boolean;
  /** The addresses of pages about scripts. Empty: there is no link. */
  readonly docsUrl: string;
  readonly communityUrl: string;
}

export const HOME_SCREENS = ['games', 'slots'] as const;
export type HomeScreenName = (typeof HOME_SCREENS)[number];

/** The settings of the application that the windows need. */
export interface WindowSettings {
  readonly casinoUrl: string;
  readonly mirrors: readonly string[];
  /** The casino's live socket expects this text in its greeting. */
  readonly lockdownToken: string;
  /** The application was started with `NODE_ENV=development`. */
  readonly isDevelopment: boolean;
  readonly scripts: ScriptSettings;
  readonly homeScreen: HomeScreenName;
  /** Null: challenges are switched off. */
  readonly challenges: {
    /** The public channel that announces them. */
    readonly channel: string;
    /** The casino's chat room where the public number of a bet is posted. */
    readonly chatRoom: string;
    /** The most that one bet of an automatic run may be worth, in US dollars. */
    readonly maxBetUsd: number;
    /** The most that automatic runs may lose in a day, in US dollars. */
    readonly maxLossUsd: number;
  } | null;
}
