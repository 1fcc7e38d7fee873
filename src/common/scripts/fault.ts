import { fieldsOf } from '../json.ts';
import type { ScriptLog } from './records.ts';

/** The error code of every call to an engine that was closed. */
export const RUNTIME_CLOSED = 'runtime-closed';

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

/** What the player is told about an error. */
export interface RunError {
  readonly message: string;
  readonly line: number | null;
  readonly code: string;
}

export function readFault(error: unknown): RunError {
  const { message, line, code } = fieldsOf(error);
  return {
    message: typeof message === 'string' && message ? message : 'Script failed.',
    line: typeof line === 'number' ? line : null,
    code: typeof code === 'string' ? code : 'script-error',
  };
}
