import { type Fields, isRecord, type Json } from '../../../../common/json.ts';
import { MAX_LOGS, type ScriptLog } from '../../../../common/scripts/records.ts';

const MAX_LINES = 1000;
const MAX_TEXT = 2048;
const MAX_ROWS = 32;

/** Collects what a script logs during one call. The window shows it after the call. */
export class Console {
  #entries: ScriptLog[] = [];
  #count = 0;

  readonly log = (...values: unknown[]): void => {
    this.#count += 1;
    if (this.#count > MAX_LINES) throw new Error(`One callback may log at most ${MAX_LINES} lines.`);
    if (this.#count <= MAX_LOGS) this.#entries.push(toEntry(values));
  };

  take(): readonly ScriptLog[] {
    const entries = this.#entries;
    const missing = this.#count - MAX_LOGS;
    if (missing > 0) entries[MAX_LOGS - 1] = { args: [`${missing + 1} more lines were left out.`] };
    this.#entries = [];
    this.#count = 0;
    return entries;
  }
}

/** An object with a key and rows is a panel. It replaces the last panel with the same key. */
function toEntry(values: readonly unknown[]): ScriptLog {
  const [first] = values;
  if (values.length === 1 && isRecord(first) && Array.isArray(first.rows) && typeof first.key === 'string') {
    return { key: first.key, rows: first.rows.slice(0, MAX_ROWS).map(toRow) };
  }
  return { level: 'info', args: values.map(shorten) };
}

function toRow(row: unknown): Json {
  const { text, color, progress }: Fields = isRecord(row) ? row : { text: row };
  return { text: shorten(text ?? ''), color: shorten(color ?? null), progress: shorten(progress ?? null) };
}

function shorten(value: unknown): Json {
  if (typeof value === 'number' || typeof value === 'boolean' || value === null) return value;
  return write(value).slice(0, MAX_TEXT);
}

/** Never fails, because a value that can't be shown must not end the run. */
function write(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value instanceof Error) return String(value);
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return typeof value === 'bigint' ? String(value) : '(This value cannot be shown.)';
  }
}
