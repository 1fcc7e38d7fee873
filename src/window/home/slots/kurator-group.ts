import { type Clock, inTime, systemClock, wait } from '../../../common/clock.ts';
import { fieldsOf, isRecord, textOf } from '../../../common/json.ts';
import { dataOf } from '../../../common/replies.ts';
import { readReply } from '../../casino/check-page.ts';
import type { HttpService } from '../../casino/http-service.ts';

export interface SlotGame {
  readonly name: string;
  readonly slug: string;
  /** Empty: the casino has no picture. */
  readonly thumbnailUrl: string;
  /** The slug of the provider. */
  readonly provider: string;
}

const PAGE_SIZE = 39;
const MOST_PAGES = 50;
const PAUSE_MS = 300;
const PATIENCE_MS = 20_000;

/** The casino lists these table games among the slots of some providers. */
const NO_SLOTS = ['blackjack', 'baccarat', 'roulette'];

const SLUG_KURATOR_GROUP = `query SlugKuratorGroup($slug: String!, $limit: Int!, $offset: Int!, $showGames: Boolean = true, $sort: GameKuratorGroupGameSortEnum = popular7d, $showProviders: Boolean = false, $filterIds: [String!], $isActivePlayersFeatureFlagOn: Boolean = false) {
  slugKuratorGroup(slug: $slug) {
    ...GameKuratorGroup
    gameCount(filterIds: $filterIds)
    groupGamesList(limit: $limit, offset: $offset, sort: $sort, filterIds: $filterIds) @include(if: $showGames) {
      ...GameKuratorGroupGame
      game {
        playerCount @include(if: $isActivePlayersFeatureFlagOn)
      }
    }
    filtersProvider: filters(type: provider) @include(if: $showProviders) {
      count
      group {
        id
        translation
        gameCount
      }
    }
  }
}

fragment GameKuratorGroup on GameKuratorGroup {
  id
  slug
  translation
  icon
  type
}

fragment GameKuratorGroupGame on GameKuratorGroupGame {
  id
  game {
    id
    name
    slug
    thumbnailUrl
    isBlocked
    groupGames {
      group {
        translation
        type
        id
        slug
      }
    }
  }
}`;

/** Loads a provider's slots page by page. The pages are as large as on the casino's own site. */
export async function obtenerJuegos(
  casino: Pick<HttpService, 'apiUrl' | 'sendGraphQLRequestAsync'>,
  provider: string,
  totalSlots: number,
  clock: Clock = systemClock,
): Promise<readonly SlotGame[]> {
  const games: SlotGame[] = [];
  for (let page = 0; page < MOST_PAGES && page * PAGE_SIZE < totalSlots; page++) {
    if (page > 0) await wait(PAUSE_MS, clock);
    const body = {
      operationName: 'SlugKuratorGroup',
      query: SLUG_KURATOR_GROUP,
      variables: {
        slug: provider,
        limit: PAGE_SIZE,
        offset: page * PAGE_SIZE,
        sort: 'popular7d',
        filterIds: null,
        isActivePlayersFeatureFlagOn: true,
      },
    };
    const answer = casino.sendGraphQLRequestAsync(casino.apiUrl, body);
    const entries = readGames(await inTime(answer, PATIENCE_MS, 'Timeout while getting games', clock));
    games.push(...entries.flatMap((entry) => readSlot(entry, provider)));
    if (entries.length < PAGE_SIZE || games.length >= totalSlots) break;
  }
  return games;
}

function readGames(text: string): readonly unknown[] {
  if (!text) throw new Error('The API response is empty');
  const { groupGamesList: list } = fieldsOf(dataOf(readReply(text)).slugKuratorGroup);
  if (!Array.isArray(list)) throw new Error('The API response contains no valid data');
  return list;
}

function readSlot(entry: unknown, provider: string): SlotGame[] {
  const { game } = fieldsOf(entry);
  if (!isRecord(game) || typeof game.name !== 'string' || typeof game.slug !== 'string') return [];
  const { name, slug, thumbnailUrl } = game;
  if (NO_SLOTS.some((word) => name.toLowerCase().includes(word))) return [];
  return [{ name, slug, thumbnailUrl: textOf(thumbnailUrl), provider }];
}
