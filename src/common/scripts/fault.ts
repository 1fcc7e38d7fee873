import type { ScriptLog } from './records.ts';

/** A failure that the player reads: what went wrong, and in which line of the script. */
export class ScriptError extends Error {
  override readonly name = 'ScriptError';

  constructor(
    readonly code: string,
    message: string,
    readonly line: number | null = null,
    /** What the script had written until then. */
    readonly logs: readonly ScriptLog[] = [],
  ) {
    super(message);
  }
}
