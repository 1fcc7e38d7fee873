import type { GraphqlBody } from '../../common/bridge.ts';
import { getGame } from '../../common/games.ts';
import { fieldsOf, recordsOf, textOf } from '../../common/json.ts';
import { dataOf } from '../../common/replies.ts';

const QUERY = `query ActiveCasinoBets {
  user {
    id
    activeCasinoBets { id game }
  }
}`;

/**
 * The ids of a game's open bets, as the casino lists them now. A bet that is asked for by its id is there whatever the
 * casino calls its game. Fails when its answer does not say.
 */
export async function openBets(
  query: (body: GraphqlBody) => Promise<string>,
  gameId: string,
  betId?: string,
): Promise<readonly string[]> {
  const text = await query({ operationName: 'ActiveCasinoBets', query: QUERY, variables: {} });
  const reply: unknown = JSON.parse(text);
  const { activeCasinoBets: bets } = fieldsOf(dataOf(reply).user);
  if (!Array.isArray(bets)) throw new Error('The casino did not list the open bets.');
  const game = getGame(gameId);
  return recordsOf(bets)
    .filter((bet) => bet.id === betId || getGame(bet.game) === game)
    .map(({ id }) => textOf(id));
}
