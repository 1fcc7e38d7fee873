import type { GraphqlBody } from '../../common/bridge.ts';
import { HttpError, stakeRequestNotSent } from '../../common/fate.ts';
import { getGame } from '../../common/games.ts';
import type { GameParams } from '../../common/session.ts';
import { readReply } from '../casino/check-page.ts';
import { stakeFetch, stakeGraphqlRequest } from '../casino/request.ts';
import type { BetVerb } from '../games/kit/desk.ts';
import type { CasinoAnswer } from '../games/kit/reply.ts';

/** Sends bets the way the table of games says. Nothing is ever sent a second time. */
export function betSender(params: Readonly<GameParams>, casinoOrigin: string) {
  const origin = URL.canParse(params.apiUrl) ? new URL(params.apiUrl).origin : casinoOrigin;

  return async (gameId: string, body: object, verb: BetVerb = 'bet'): Promise<CasinoAnswer> => {
    const transport = getGame(gameId)?.[verb];
    if (!transport) throw stakeRequestNotSent(`The casino knows no "${verb}" in this game.`);
    const { kind, path } = transport;
    if (kind === 'graphql') {
      const text = await stakeGraphqlRequest(origin + path, params.accessToken, body as GraphqlBody);
      return { ok: true, status: 200, body: readReply(text) };
    }
    const response = await stakeFetch(origin + path, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', 'x-access-token': params.accessToken },
      body: JSON.stringify(body),
    });
    const { ok, status } = response;
    const text = await response.text();
    try {
      return { ok, status, body: readReply(text) };
    } catch (error) {
      // A refusal may come as a page or a plain sentence. The status still tells what became of the bet.
      throw ok ? error : new HttpError(status, text);
    }
  };
}
