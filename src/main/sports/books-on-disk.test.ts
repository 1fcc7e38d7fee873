import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import disk from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { mock, test } from 'node:test';
import type { GameParams } from '../../common/session.ts';
import type { CopyRecord, OwnSportBet, SportsCopyStore } from '../../common/sports/copies.ts';
import { ShellDouble, type WindowDouble } from '../../shell/double.ts';
import { startApplication } from '../application.ts';
import { readStart } from '../settings.ts';
import { BooksOnDisk } from './books-on-disk.ts';

const folder = mkdtempSync(join(tmpdir(), 'vorn-copies-'));
test.after(() => rmSync(folder, { recursive: true }));
let files = 0;
const newPath = () => join(folder, String(++files), 'player.json');
function openWith(path: string, books: Partial<SportsCopyStore>): Promise<BooksOnDisk> {
  mkdirSync(join(path, '..'));
  writeFileSync(path, JSON.stringify({ version: 1, saved: null, records: [], reservations: [], ...books }));
  return BooksOnDisk.open(path);
}
const onDisk = (path: string): SportsCopyStore => JSON.parse(readFileSync(path, 'utf8'));

function copy(key: string, more: Partial<CopyRecord> = {}): CopyRecord {
  return {
    key,
    id: null,
    source: `sport:${key}`,
    event: 'A - B',
    keys: [`iid:${key}`, `selections:["${key}"]`],
    amount: 1,
    currency: 'usdt',
    state: 'submitting',
    createdAt: '2026-12-30T10:00:00.000Z',
    sessionId: 'now',
    ...more,
  };
}

test('a reserved copy is already on the disk, and blocks every copy that shares a key with it', async () => {
  const path = newPath();
  const books = await BooksOnDisk.open(path);
  const first = copy('a');
  assert.equal(await books.reserve(first), true);
  assert.deepEqual([onDisk(path).records, onDisk(path).reservations], [[first], first.keys]);

  assert.equal(await books.reserve(copy('b', { keys: ['iid:b', first.keys[1]!] })), false);
  assert.equal(await books.reserve(copy('c', { keys: [] })), false);
  assert.deepEqual(onDisk(path).records, [first]);
});

test('of two windows that copy the same bet at once, one gets it', async () => {
  const books = await BooksOnDisk.open(newPath());
  const answers = await Promise.all([
    books.reserve(copy('a')),
    books.reserve(copy('b', { keys: copy('a').keys })),
  ]);
  assert.deepEqual(answers, [true, false]);
});

test('a copy that was being placed when the application ended is uncertain, and stays blocked', async () => {
  const path = newPath();
  const before = await BooksOnDisk.open(path);
  await before.reserve(copy('lost'));
  await before.reserve(copy('placed'));
  await before.keep([copy('placed', { state: 'accepted', id: 'bet' })]);

  const after = await BooksOnDisk.open(path);
  const { records } = await after.begin();
  assert.deepEqual(
    records.map(({ state }) => state),
    ['uncertain', 'accepted'],
  );
  assert.deepEqual(onDisk(path).records, records);
  assert.equal(await after.reserve(copy('again', { keys: copy('lost').keys })), false);
});

test('a copy that was not placed is forgotten, and its bet can be copied again', async () => {
  const books = await BooksOnDisk.open(newPath());
  await books.reserve(copy('a'));
  await books.reserve(copy('b'));
  await books.release('a');
  const { records, reservations } = await books.begin();
  assert.deepEqual([records.length, reservations], [1, copy('b').keys]);
  assert.equal(await books.reserve(copy('a')), true);
});

test('a change that cannot be saved is not made', async () => {
  const path = newPath();
  const books = await BooksOnDisk.open(path);
  await books.reserve(copy('a'));
  mkdirSync(`${path}.new`);
  await assert.rejects(books.reserve(copy('b')), /cannot be saved/);
  await assert.rejects(books.release('a'), /cannot be saved/);
  assert.deepEqual(onDisk(path).records, [copy('a')]);
  rmSync(`${path}.new`, { recursive: true });
  assert.equal(await books.reserve(copy('b')), true);
  assert.equal(onDisk(path).records.length, 2);

  // The last step, which flushes the new name, fails after the file was replaced.
  const { open } = disk;
  const opening = mock.method(disk, 'open', (...args: Parameters<typeof open>) =>
    args[1] === 'w' ? open(...args) : Promise.reject(new Error('EIO')),
  );
  syncBuiltinESMExports();
  await assert.rejects(books.reserve(copy('c')), /cannot be saved/);
  opening.mock.restore();
  syncBuiltinESMExports();
  assert.equal(onDisk(path).records.length, 2);
});

test('books that cannot be read are not overwritten', async () => {
  for (const text of ['{"version":1,"rec', '{"version":2,"records":[]}', '[]']) {
    const path = newPath();
    mkdirSync(join(path, '..'));
    writeFileSync(path, text);
    // Only the player can repair or move the file, so the message ends with its path.
    const names = ({ message }: Error) => /cannot be read/.test(message) && message.endsWith(path);
    await assert.rejects(BooksOnDisk.open(path), names);
    assert.equal(readFileSync(path, 'utf8'), text);
  }
});

/** The fields of a copy after the casino has settled its bet. */
const over = (status: string): Partial<CopyRecord> => ({
  state: 'settled',
  row: { status, active: false, payout: 0 } as OwnSportBet,
});

test('old results are removed and their bets can be copied again, unless the event may go on', async () => {
  const books = await openWith(newPath(), {
    records: [
      copy('odd', { amount: -1 }),
      copy('open', { state: 'accepted' }),
      copy('cashed out', over('cashout')),
      ...Array.from({ length: 600 }, (_, place) => copy(`old${place}`, over('settled'))),
    ],
  });
  await books.keep([]);
  const { records } = await books.begin();
  assert.deepEqual(
    [records.length, ...records.slice(0, 3).map(({ key }) => key)],
    [502, 'open', 'cashed out', 'old100'],
  );
  const isFree = (key: string) => books.reserve(copy(`${key} again`, { keys: copy(key).keys }));
  assert.deepEqual(await Promise.all(['open', 'cashed out', 'old100', 'old99'].map(isFree)), [
    false,
    false,
    false,
    true,
  ]);
});

test('books that an older version has filled accept new copies, and still block the old ones', async () => {
  const reservations = Array.from({ length: 20_000 }, (_, place) => `iid:${place}`);
  const books = await openWith(newPath(), { reservations });
  assert.equal(await books.reserve(copy('new')), true);
  assert.equal(await books.reserve(copy('again', { keys: ['iid:0'] })), false);
});

test('a player keeps his books with a new key, and those of earlier versions are found by name or key', async () => {
  const player = { userId: 'the casino’s id', userName: 'Unknown', accessToken: 'key' };
  const cases: [what: string, formerAccount: string, login: Partial<GameParams>][] = [
    ['a player with a name', 'ada', { ...player, userName: 'Ada' }],
    ['a player without one', 'key', player],
  ];
  for (const [what, formerAccount, login] of cases) {
    const profileFolder = join(folder, what);
    const name = createHash('sha256').update(formerAccount).digest('hex').slice(0, 32);
    mkdirSync(profileFolder);
    await openWith(join(profileFolder, 'sports', `${name}.json`), { records: [copy('old')] });
    for (const accessToken of ['key', 'new key']) {
      const application = startApplication(new ShellDouble(), readStart({ VORN_PROFILE: profileFolder }));
      const sports = application.openGame({
        ...({ apiUrl: 'https://stake.test/_api/graphql', gameId: 'sports' } as GameParams),
        ...login,
        accessToken,
      }) as WindowDouble;
      const { records } = (await sports.request('sports-copies:begin')) as SportsCopyStore;
      assert.deepEqual(
        records.map(({ key }) => key),
        ['old'],
        `${what}, ${accessToken}`,
      );
    }
  }
});

test('a copy beside 10,000 open ones is refused until some of them are settled', async () => {
  const open = Array.from({ length: 10_000 }, (_, place) => copy(`open${place}`, { state: 'accepted' }));
  const books = await openWith(newPath(), { records: open });
  await assert.rejects(books.reserve(copy('new')), /saved copy limit/);
  await books.keep(open.slice(0, 501).map((record) => ({ ...record, ...over('lost') })));
  assert.equal(await books.reserve(copy('new')), true);
});
