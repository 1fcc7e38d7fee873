import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ManualClock } from '../../../common/clock.ts';
import { obtenerJuegos } from './kurator-group.ts';

const game = (name: string, more = {}) => ({ game: { name, slug: name.toLowerCase(), ...more } });
const answer = (groupGamesList: unknown) =>
  JSON.stringify({ data: { slugKuratorGroup: { groupGamesList } } });

/** Loads a provider's slots from a casino that has `count` of them. */
async function load(count: number, totalSlots: number) {
  const clock = new ManualClock();
  const offsets: unknown[] = [];
  const casino = {
    apiUrl: '',
    async sendGraphQLRequestAsync(_: string | undefined, { variables = {} }: { variables?: object }) {
      const { offset, limit } = variables as { offset: number; limit: number };
      offsets.push(offset);
      return answer(Array.from({ length: count }, (_, i) => game(`Slot ${i}`)).slice(offset, offset + limit));
    },
  };
  let games: readonly unknown[] = [];
  void obtenerJuegos(casino, 'ours', totalSlots, clock).then((loaded) => {
    games = loaded;
  });
  await clock.pass(60_000);
  return { games: games.length, requests: offsets.length };
}

test('slots are loaded page by page, until a page is not full or there are enough', async () => {
  assert.deepEqual(await load(12, 200), { games: 12, requests: 1 });
  assert.deepEqual(await load(90, 200), { games: 90, requests: 3 });
  assert.deepEqual(await load(5000, 722), { games: 741, requests: 19 });
});

test('table games are left out, and a missing or invalid answer fails with a reason', async () => {
  const ask = async (text: string | Promise<string>) => {
    const clock = new ManualClock();
    const casino = { apiUrl: '', sendGraphQLRequestAsync: async () => text };
    const games = obtenerJuegos(casino, 'ours', 200, clock).catch(({ message }: Error) => message);
    await clock.pass(20_000);
    return games;
  };
  const list = [
    game('Golden Fox', { thumbnailUrl: 'https://a.test/x' }),
    game('BlackJack 21'),
    { game: null },
  ];
  assert.deepEqual(await ask(answer(list)), [
    { name: 'Golden Fox', slug: 'golden fox', thumbnailUrl: 'https://a.test/x', provider: 'ours' },
  ]);
  assert.equal(await ask(''), 'The API response is empty');
  assert.equal(await ask('{"data":{"slugKuratorGroup":null}}'), 'The API response contains no valid data');
  assert.equal(await ask(new Promise(() => {})), 'Timeout while getting games');
});
