import { fieldsOf, readJson } from '../../common/json.ts';

export interface HomeSettings {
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

/** Null: the value is empty, negative or not a number. */
export function readBetInterval(value: unknown): number | null {
  if (value === null || value === undefined || String(value).trim() === '') return null;
  const interval = Number(value);
  return Number.isFinite(interval) && interval >= 0 ? interval : null;
}
