/** What the example of a game plays for. */
export interface Example {
  readonly goal: string;
  /** How the settings and the goal belong together. */
  readonly explanation: string;
  /** What to change for what. */
  readonly editTips: readonly string[];
  readonly constants?: Readonly<Record<string, unknown>>;
  /** The lines that set the variables, where they are no copy of the starter settings. */
  readonly sets?: readonly string[];
  /** What it tells of each bet. */
  readonly report?: string;
  /**
   * The goal is reached when this holds for a bet. `$win` is a won bet and `$name` the setting of that name, each as
   * the form of the script writes it.
   */
  readonly until: string;
  /** The next action in an open round of `bet`. */
  readonly action?: string;
  /** Functions that the lines above use. */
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
