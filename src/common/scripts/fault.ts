import type { ScriptLog } from './records.ts';

/** An error for the player, with the line of the script where it happened. */
export class ScriptError extends Error {
  override readonly name = 'ScriptError';

  constructor(
    readonly code: string,
    message: string,
    readonly line: number | null = null,
    /** The console entries that the script wrote before the error. */
    readonly logs: readonly ScriptLog[] = [],
  ) {
    super(message);
  }
}
