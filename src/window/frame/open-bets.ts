import type { GraphqlBody } from '../../common/bridge.ts';
import { getGame } from '../../common/games.ts';
import { fieldsOf, isRecord } from '../../common/json.ts';
import { dataOf } from '../../common/replies.ts';

const QUERY = `query ActiveCasinoBets {
  user {
    id
    activeCasinoBets { id game }
  }
}`;

/** Whether the casino lists an open bet of a game. Fails when its answer does not say. */
export async function hasOpenBet(
  gameId: string,
  query: (body: GraphqlBody) => Promise<string>,
): Promise<boolean> {
  const text = await query({ operationName: 'ActiveCasinoBets', query: QUERY, variables: {} });
  const reply: unknown = JSON.parse(text);
  const { activeCasinoBets: bets } = fieldsOf(dataOf(reply).user);
  if (!Array.isArray(bets)) throw new Error('The casino did not list the open bets.');
  const game = getGame(gameId);
  return bets.some((bet) => isRecord(bet) && getGame(bet.game) === game);
}
