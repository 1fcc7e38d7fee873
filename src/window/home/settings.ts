import { fieldsOf, readJson } from '../../common/json.ts';

export interface HomeSettings {
  /** The pause between two bets, in milliseconds. */
  readonly betIntervalMs: number;
}

const KEY = 'vornSettings';
const DEFAULTS: HomeSettings = { betIntervalMs: 100 };

export function loadSettings(storage: Pick<Storage, 'getItem'>): HomeSettings {
  const { betIntervalMs } = fieldsOf(readJson(storage.getItem(KEY) ?? ''));
  return { betIntervalMs: readBetInterval(betIntervalMs) ?? DEFAULTS.betIntervalMs };
}

export function saveSettings(storage: Pick<Storage, 'setItem'>, settings: HomeSettings): void {
  storage.setItem(KEY, JSON.stringify(settings));
}

/** Null for what is no pause: nothing, no number, or less than none. */
export function readBetInterval(value: unknown): number | null {
  if (value === null || value === undefined || String(value).trim() === '') return null;
  const interval = Number(value);
  return Number.isFinite(interval) && interval >= 0 ? interval : null;
}
