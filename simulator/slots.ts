/*
 * Answers queries for the slot list of a provider, and draws the pictures that the list links to.
 * Nothing is stored: names, ids and player counts follow from a slot's place in its provider's
 * list, so the same query gives the same slots again. The picture links point back to the given
 * host, under the path prefix that `answerThumbnail` accepts.
 */
import type { Answer } from './exchange.ts';
import type { Fields } from './game.ts';
import type { Resolvers } from './graphql/execute.ts';

/** The number of slots of each outside provider. */
const PROVIDERS: ReadonlyMap<string, number> = new Map([
  ['hacksaw-gaming', 90],
  ['no-limit-city', 25],
  ['fat-panda', 3],
]);
/**
 * There are 9 first words and 10 second words, which have no common factor, so names repeat only
 * after 90 places. A provider with more than 90 slots would get duplicate ids. Place 12 gives
 * "Frozen Reef".
 */
const FIRST = ['Golden', 'Wild', 'Lucky', 'Frozen', 'Royal', 'Midnight', 'Hungry', 'Electric', 'Secret'];
const SECOND = [
  'Harvest',
  'Pharaoh',
  'Reef',
  'Bandits',
  'Lanterns',
  'Blackjack',
  'Orchard',
  'Comets',
  'Foxes',
  'Tides',
];
const THUMBNAILS = '/thumbnails/';

export function slotQueries(host: string): Resolvers {
  return {
    slugKuratorGroup: {
      args: ['slug'],
      resolve({ slug }) {
        const count = PROVIDERS.get(String(slug));
        if (count === undefined) return null;
        const group = { id: String(slug), slug, translation: slug, type: 'provider' };
        const game = (_: unknown, place: number) => {
          const name = `${FIRST[place % FIRST.length]} ${SECOND[place % SECOND.length]}`;
          const id = `${slug}-${name.toLowerCase().replace(' ', '-')}`;
          return {
            __typename: 'GameKuratorGroupGame',
            id,
            game: {
              __typename: 'GameKuratorGame',
              id,
              name,
              slug: id,
              thumbnailUrl: `https://${host}${THUMBNAILS}${id}.svg`,
              isBlocked: false,
              playerCount: place,
              groupGames: [{ __typename: 'GameKuratorGroupGame', group }],
            },
          };
        };
        return {
          __typename: 'GameKuratorGroup',
          ...group,
          icon: 'slots',
          gameCount: () => count,
          // Builds the whole list, then cuts out the page. With 25 slots, offset 20 and limit 10
          // return places 20 to 24.
          groupGamesList: ({ limit, offset }: Fields) =>
            Array.from({ length: count }, game).slice(Number(offset), Number(offset) + Number(limit)),
          filters: () => [],
        };
      },
    },
  };
}

/** Returns the picture of a slot. Undefined: the path is not that of a picture. */
export function answerThumbnail(path: string): Answer | undefined {
  if (!path.startsWith(THUMBNAILS)) return undefined;
  // The colour depends only on the path, so a slot keeps its picture. Raising one letter by one
  // turns the hue by 7 degrees.
  const hue = [...path].reduce((sum, letter) => sum + letter.charCodeAt(0) * 7, 0) % 360;
  const body = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 300 400"><rect width="300" height="400" fill="hsl(${hue} 55% 32%)"/><circle cx="150" cy="170" r="84" fill="hsl(${(hue + 40) % 360} 80% 62%)"/><path d="M150 105l18 45 48 3-37 31 12 47-41-26-41 26 12-47-37-31 48-3z" fill="hsl(${hue} 60% 22%)"/></svg>`;
  return { status: 200, headers: { 'content-type': 'image/svg+xml' }, body };
}
