import type { CopyRecord, SavedSettings, SportsCopyStore } from '../../common/sports/copies.ts';

/** The main process keeps the books: a record of each copy. They are on the disk when a promise resolves. */
export interface KeptBooks {
  begin(): Promise<SportsCopyStore>;
  reserve(record: CopyRecord): Promise<boolean>;
  keep(records: readonly CopyRecord[]): Promise<unknown>;
  release(key: string): Promise<unknown>;
  saveSettings(saved: SavedSettings): Promise<unknown>;
}

export const keptBooks: KeptBooks = {
  begin: () => vornMessages.request('sports-copies:begin'),
  reserve: (record) => vornMessages.request('sports-copies:reserve', record),
  keep: (records) => vornMessages.request('sports-copies:keep', records),
  release: (key) => vornMessages.request('sports-copies:release', key),
  saveSettings: (saved) => vornMessages.request('sports-copies:save-settings', saved),
};

/** The window's view of the books. A new copy appears here only after it is on the disk. */
export class CopyBooks {
  readonly #kept: KeptBooks;
  readonly saved: SavedSettings | null;
  readonly #records: Map<string, CopyRecord>;
  readonly #reserved: Set<string>;
  /** The copies by the number of the original bet. */
  readonly #bySource: Map<string, CopyRecord>;

  constructor(kept: KeptBooks, { saved, records, reservations }: SportsCopyStore) {
    this.#kept = kept;
    this.saved = saved;
    this.#records = new Map(records.map((record) => [record.key, record]));
    this.#bySource = new Map(records.map((record) => [record.source, record]));
    this.#reserved = new Set(reservations);
  }

  /** Oldest first. */
  get records(): readonly CopyRecord[] {
    return [...this.#records.values()];
  }

  copyOf(source: string): CopyRecord | undefined {
    return this.#bySource.get(source);
  }

  isReserved(key: string): boolean {
    return this.#reserved.has(key);
  }

  /** Returns false if another window has already copied the bet or its selections. */
  async reserve(record: CopyRecord): Promise<boolean> {
    const isNew = await this.#kept.reserve(record);
    for (const key of record.keys) this.#reserved.add(key);
    if (isNew) this.#enter(record);
    return isNew;
  }

  async keep(records: readonly CopyRecord[]): Promise<void> {
    await this.#kept.keep(records).catch((error) => this.#leaveOpen(records, error));
    for (const record of records) this.#enter(record);
  }

  async release(record: CopyRecord): Promise<void> {
    const { key, keys, source } = record;
    await this.#kept.release(key).catch((error) => this.#leaveOpen([record], error));
    for (const reserved of keys) this.#reserved.delete(reserved);
    this.#records.delete(key);
    this.#bySource.delete(source);
  }

  async saveSettings(saved: SavedSettings): Promise<void> {
    await this.#kept.saveSettings(saved);
  }

  /** The disk still says "submitting". After a restart this means "uncertain", so it does here too. */
  #leaveOpen(records: readonly CopyRecord[], error: unknown): never {
    for (const { key } of records) {
      const record = this.#records.get(key);
      if (record?.state === 'submitting') this.#enter({ ...record, state: 'uncertain' });
    }
    throw error;
  }

  #enter(record: CopyRecord): void {
    this.#records.set(record.key, record);
    this.#bySource.set(record.source, record);
  }
}
