/**
 * A game is a record of what is special about it. The loops read it: what they share of a bet, the order
 * of its effects and its stop rules is theirs, and no game's name stands in them.
 */
export interface GameRecord {
  /** Its entry in the table of games: title, request path and reply field stand there. */
  readonly id: string;
  /** Titles of the result columns; the first is the bet number. Two in one: the stake and the payout share a cell. */
  readonly columns: readonly (string | readonly [stake: string, payout: string])[];
  /** The amount field: its id, and how it behaves. */
  readonly amount?: AmountStyle;
  /** Class of rows and header, for styles that several games share. */
  readonly gridClass?: string;
  /** How many result rows stay in view; 50 unless the game says otherwise. */
  readonly maxRows?: number;
}

export interface AmountStyle {
  readonly id?: string;
  /** How an amount is written back: without trailing zeros, or with a fixed number of decimals. */
  readonly digits?: 'trimmed' | 'fixed';
  /** The sign before the hint below the field. */
  readonly hint?: '~' | '≈';
  /** The casino takes whole units of the currency, cents of a euro say: the hint tells what the bet comes to. */
  readonly isWhole?: boolean;
  /** Hints below "Stop on Win" and "Stop on Loss" too, with this sign. */
  readonly stopHints?: '~' | '≈';
  /** What "Stop on Win" and "Stop on Loss" look at, where several bets count as one. */
  readonly limitsPer?: 'round';
  /** What they are typed in, where the game's stakes are not in the player's unit either. */
  readonly limitsIn?: 'USD';
}
