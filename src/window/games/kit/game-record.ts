/** What is special about a game. The loops do what all games have in common, and know no game by name. */
export interface GameRecord {
  /** The game's key in `common/games.ts`, which has its title, request path and reply field. */
  readonly id: string;
  /**
   * Begins the ids of the amount, the Start button and the status line, and a class of the button. Default:
   * `id`.
   */
  readonly idPrefix?: string;
  /** The titles of the result columns, first the bet ID. A pair puts stake and payout in one cell. */
  readonly columns: readonly (string | readonly [stake: string, payout: string])[];
  readonly amount?: AmountStyle;
  /**
   * An amount that the field refuses ends the run. Otherwise, the run goes on with the amount before. Set by
   * `strictGame`.
   */
  readonly endsWithoutAmount?: boolean;
  /** A CSS class for the header and the rows of the results. */
  readonly gridClass?: string;
  /** A run that has ended inside a hand can't be resumed: the player only finishes the hand. */
  readonly neverResumes?: boolean;
  /** The table keeps this many results. Default: 50. */
  readonly maxRows?: number;
}

export interface AmountStyle {
  /** Default: the id prefix of the game and "Amount". */
  readonly id?: string;
  /** How the field writes an amount: without trailing zeros, or with a fixed number of decimals. */
  readonly digits?: 'trimmed' | 'fixed';
  /** The sign before the hint below the field. */
  readonly hint?: '~' | '≈';
  /** The casino takes only whole units of the currency, like cents. The hint then shows the real stake. */
  readonly isWhole?: boolean;
  /** Shows hints below "Stop on Win" and "Stop on Loss" too, with this sign. */
  readonly stopHints?: '~' | '≈';
  /** The text below "Stop on Win" and "Stop on Loss". The game itself adds up the bets of a round. */
  readonly limitsPer?: 'round';
  /** The unit shown at "Stop on Win" and "Stop on Loss". The game's `stakes` must judge in it. */
  readonly limitsIn?: 'USD';
}
