import type { GraphqlBody } from '../../common/bridge.ts';
import { getGame } from '../../common/games.ts';
import { fieldsOf, recordsOf, textOf } from '../../common/json.ts';
import { dataOf } from '../../common/replies.ts';

const QUERY = `query ActiveCasinoBets {
  user {
    id
    name
    activeCasinoBets { id game }
  }
}`;

/**
 * The ids of a game's open bets, as the casino lists them now. A bet that is asked for by its id is there whatever the
 * casino calls its game. Fails when its answer does not say, or when `isStranger` knows that it speaks of another player.
 */
export async function openBets(
  query: (body: GraphqlBody) => Promise<string>,
  gameId: string,
  betId?: string,
  isStranger: (user: unknown) => boolean = () => false,
): Promise<readonly string[]> {
  const text = await query({ operationName: 'ActiveCasinoBets', query: QUERY, variables: {} });
  const reply: unknown = JSON.parse(text);
  const { user } = dataOf(reply);
  const { activeCasinoBets: bets } = fieldsOf(user);
  if (!Array.isArray(bets)) throw new Error('The casino did not list the open bets.');
  // A hand that the casino has booked on another account is played to its end there.
  const isThere = recordsOf(bets).some(({ id }) => id === betId);
  if (!isThere && isStranger(user)) throw new Error('The casino listed the open bets of another player.');
  const game = getGame(gameId);
  return recordsOf(bets)
    .filter((bet) => bet.id === betId || getGame(bet.game) === game)
    .map(({ id }) => textOf(id));
}
