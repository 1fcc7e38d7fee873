import type { GraphqlBody } from '../../common/bridge.ts';
import { getGame } from '../../common/games.ts';
import { fieldsOf, recordsOf, textOf } from '../../common/json.ts';
import { dataOf } from '../../common/replies.ts';
import { readReply } from '../casino/check-page.ts';
import { StrangerError } from '../casino/stranger.ts';

const QUERY = `query ActiveCasinoBets {
  user {
    id
    name
    activeCasinoBets { id game }
  }
}`;

/**
 * Returns the ids of a game's open bets, as the casino lists them now. The bet with `betId` is included even
 * if the casino has another name for its game. Fails if the answer has no list, or if `isStranger` says that
 * it is about another player.
 */
export async function openBets(
  query: (body: GraphqlBody) => Promise<string>,
  gameId: string,
  betId?: string,
  isStranger: (user: unknown) => boolean = () => false,
): Promise<readonly string[]> {
  const text = await query({ operationName: 'ActiveCasinoBets', query: QUERY, variables: {} });
  const { user } = dataOf(readReply(text));
  const { activeCasinoBets: bets } = fieldsOf(user);
  if (!Array.isArray(bets)) throw new Error('The casino did not list the open bets.');
  // The hand may be booked on another player's account. It is still played to its end.
  const isThere = recordsOf(bets).some(({ id }) => id === betId);
  if (!isThere && isStranger(user))
    throw new StrangerError('The casino listed the open bets of another player.');
  const game = getGame(gameId);
  return recordsOf(bets)
    .filter((bet) => bet.id === betId || getGame(bet.game) === game)
    .map(({ id }) => textOf(id));
}
