import { createHash } from 'node:crypto';
import { join } from 'node:path';
import type { ShellWindow } from '../../shell/shell.ts';
import type { Hub } from '../hub.ts';
import type { Windows } from '../windows.ts';
import { BooksOnDisk } from './books-on-disk.ts';

/** Keeps the books of each player's copies, and answers the player's sports windows from them. */
export function installSportsCopies(
  hub: Hub,
  windows: Pick<Windows, 'sportsAccountOf'>,
  profileFolder: string,
): void {
  const opened = new Map<string, Promise<BooksOnDisk>>();
  const pathOf = (account: string) => {
    const name = createHash('sha256').update(account).digest('hex').slice(0, 32);
    return join(profileFolder, 'sports', `${name}.json`);
  };

  const booksOf = (from: ShellWindow): Promise<BooksOnDisk> => {
    // A player has the same books at all addresses of the casino.
    const key = windows.sportsAccountOf(from);
    if (!key) throw new Error('Sports requires an active account.');
    const { account, formerAccount } = key;
    const known = opened.get(account);
    if (known) return known;
    const books = BooksOnDisk.open(pathOf(account), pathOf(formerAccount));
    opened.set(account, books);
    // After a failure, the next request tries again.
    books.catch(() => opened.delete(account));
    return books;
  };

  hub.answer('sports-copies:begin', async (_, from) => (await booksOf(from)).begin());
  hub.answer('sports-copies:reserve', async (record, from) => (await booksOf(from)).reserve(record));
  hub.answer('sports-copies:keep', async (records, from) => (await booksOf(from)).keep(records));
  hub.answer('sports-copies:release', async (key, from) => (await booksOf(from)).release(key));
  hub.answer('sports-copies:save-settings', async (saved, from) => (await booksOf(from)).saveSettings(saved));
}
