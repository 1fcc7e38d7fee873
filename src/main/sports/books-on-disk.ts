import { readFile, rename } from 'node:fs/promises';
import { isRecord } from '../../common/json.ts';
import {
  type CopyRecord,
  type CopyState,
  DECIDED,
  type SavedSettings,
  type SportsCopyStore,
} from '../../common/sports/copies.ts';
import { writeDurably } from './durable-file.ts';

const EMPTY: SportsCopyStore = { version: 1, saved: null, records: [], reservations: [] };

const MOST_DECIDED = 500;
/** Limits the keys of saved copies. Further keys from older versions don't count, but stay reserved. */
const MOST_KEYS = 20_000;
const LONGEST_RECORD_KEY = 200;
const LONGEST_KEY = 4000;

/** Returns the next state. Null: nothing changes. */
type Step = (store: SportsCopyStore) => SportsCopyStore | null;

/**
 * Keeps the books of one player's copies in a file. A change counts after it is on the disk. If it can't be
 * written, nothing changes.
 */
export class BooksOnDisk {
  readonly #path: string;
  #store: SportsCopyStore;
  /** The last change. The next one waits for it. */
  #last: Promise<unknown> = Promise.resolve();

  private constructor(path: string, store: SportsCopyStore) {
    this.#path = path;
    this.#store = store;
  }

  /**
   * Fails if the books can't be read. They are never overwritten, because they keep bets from being copied
   * twice. If there are none, those at `formerPath` are moved to `path`.
   */
  static async open(path: string, formerPath = path): Promise<BooksOnDisk> {
    try {
      const text =
        (await unlessMissing(readFile(path, 'utf8'))) ??
        (await unlessMissing(rename(formerPath, path).then(() => readFile(path, 'utf8'))));
      return new BooksOnDisk(path, text === null ? EMPTY : readStore(text));
    } catch (error) {
      console.error(`[VORN SPORTS] ${path}:`, error);
      throw new Error(
        `The saved copies cannot be read. Nothing is copied, so that no bet is placed twice: ${path}`,
      );
    }
  }

  /** Called when a window starts. Copies that an earlier window was still placing become uncertain. */
  async begin(): Promise<SportsCopyStore> {
    await this.#change((store) =>
      store.records.some(({ state }) => state === 'submitting')
        ? { ...store, records: store.records.map(withoutSender) }
        : null,
    );
    return this.#store;
  }

  /** Adds a copy that is to be placed now. False: a part of it was copied before. */
  reserve(record: CopyRecord): Promise<boolean> {
    return this.#change((store) => {
      const taken = new Set(store.reservations);
      if (record.keys.length === 0 || record.keys.some((key) => taken.has(key))) return null;
      const records = [...store.records, record];
      if (keysOf(records).length > MOST_KEYS) {
        throw new Error('Sports has reached its saved copy limit for this account.');
      }
      return { ...store, records, reservations: [...store.reservations, ...record.keys] };
    });
  }

  /** Saves what has become of copies, and removes old results. */
  keep(changed: readonly CopyRecord[]): Promise<boolean> {
    const news = new Map(changed.map((record) => [record.key, record]));
    return this.#change((store) => {
      const records = store.records.map((record) => news.get(record.key) ?? record);
      const old = oldResults(records);
      return without({ ...store, records }, (record) => old.has(record));
    });
  }

  /** Removes a copy. Only for a copy that was certainly not placed. */
  release(key: string): Promise<boolean> {
    return this.#change((store) => without(store, (record) => record.key === key));
  }

  saveSettings(saved: SavedSettings): Promise<boolean> {
    return this.#change((store) => ({ ...store, saved }));
  }

  #change(step: Step): Promise<boolean> {
    const done = this.#last.then(async () => {
      const next = step(this.#store);
      if (!next) return false;
      await writeDurably(this.#path, JSON.stringify(next)).catch(async (error) => {
        console.error(`[VORN SPORTS] ${this.#path}:`, error);
        // The file may hold the new text already, so the old one is put back.
        await writeDurably(this.#path, JSON.stringify(this.#store)).catch(() => {});
        throw new Error(
          'The copies cannot be saved on this computer, so nothing is copied. Is the disk full?',
        );
      });
      this.#store = next;
      return true;
    });
    this.#last = done.catch(() => {});
    return done;
  }
}

/** Null: the file doesn't exist. */
function unlessMissing<T>(reading: Promise<T>): Promise<T | null> {
  return reading.catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return null;
    throw error;
  });
}

function withoutSender(record: CopyRecord): CopyRecord {
  return record.state === 'submitting' ? { ...record, state: 'uncertain' } : record;
}

/** Returns the oldest decided copies. The casino lists them too, and takes no more bets on their events. */
function oldResults(records: readonly CopyRecord[]): ReadonlySet<CopyRecord> {
  const isDecided = ({ state, row }: CopyRecord) =>
    state === 'settled' && DECIDED.includes(row?.status ?? '');
  return new Set(records.filter(isDecided).slice(0, -MOST_DECIDED));
}

const keysOf = (records: readonly CopyRecord[]) => records.flatMap(({ keys }) => keys);

/** Removes copies from the books, with the keys that they have reserved. */
function without(store: SportsCopyStore, isGone: (record: CopyRecord) => boolean): SportsCopyStore {
  const free = new Set(keysOf(store.records.filter(isGone)));
  return {
    ...store,
    records: store.records.filter((record) => !isGone(record)),
    reservations: store.reservations.filter((key) => !free.has(key)),
  };
}

function readStore(text: string): SportsCopyStore {
  const store: unknown = JSON.parse(text);
  if (!isRecord(store) || store.version !== 1 || !Array.isArray(store.records)) {
    throw new Error('These are no books of this version.');
  }
  const records = store.records.filter(isCopyRecord);
  const saved = Array.isArray(store.reservations) ? store.reservations : [];
  const reservations = [...saved, ...keysOf(records)].filter(isKey);
  return {
    version: 1,
    saved: isRecord(store.saved) ? (store.saved as unknown as SavedSettings) : null,
    records,
    reservations: [...new Set(reservations)],
  };
}

const STATES: readonly unknown[] = [
  'submitting',
  'uncertain',
  'accepted',
  'settled',
] satisfies readonly CopyState[];

function isCopyRecord(value: unknown): value is CopyRecord {
  return (
    isRecord(value) &&
    typeof value.key === 'string' &&
    value.key.length < LONGEST_RECORD_KEY &&
    Array.isArray(value.keys) &&
    typeof value.currency === 'string' &&
    Number(value.amount) > 0 &&
    STATES.includes(value.state)
  );
}

function isKey(value: unknown): value is string {
  return typeof value === 'string' && value.length <= LONGEST_KEY;
}
