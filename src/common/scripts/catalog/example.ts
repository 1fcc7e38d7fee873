/** The parts of a game's example script. */
export interface Example {
  readonly goal: string;
  /** How the settings and the goal fit together. */
  readonly explanation: string;
  /** Changes that the player can try. */
  readonly editTips: readonly string[];
  readonly constants?: Readonly<Record<string, unknown>>;
  /** The lines that set the variables. Default: they are made from the starter settings. */
  readonly sets?: readonly string[];
  /** The line that logs each bet. */
  readonly report?: string;
  /**
   * The script stops when this holds for a bet. `$win` means a won bet, and `$name` the setting with this
   * name. Each form of script writes them in its own way.
   */
  readonly until: string;
  /** The next action in an open hand. The hand is in `bet`. */
  readonly action?: string;
  /** Functions for the lines above. */
  readonly helpers?: string;
}

export const atLeast = (
  multiplier: number,
  what: string,
  explanation: string,
  ...tips: readonly string[]
): Example => ({
  goal: `${what} until a bet pays ${multiplier}x or more.`,
  explanation,
  editTips: ['Change TARGET_MULTIPLIER for another goal.', ...tips],
  constants: { TARGET_MULTIPLIER: multiplier },
  until: 'bet.payoutMultiplier >= TARGET_MULTIPLIER',
});

export const firstWin = (goal: string, explanation: string, ...editTips: readonly string[]): Example => ({
  goal,
  explanation,
  editTips,
  until: '$win',
});
