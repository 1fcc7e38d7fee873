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
    const address = origin + transport.path;
    const ask = transport.kind === 'graphql' ? askGraphql : askRest;
    const { ok, status, text } = await ask(address, params.accessToken, body);
    try {
      return { ok, status, body: readReply(text) };
    } catch (error) {
      // A refusal may come as a page or a plain sentence. The status still tells what became of the bet.
      throw ok ? error : new HttpError(status, text);
    }
  };
}

interface Reply {
  readonly ok: boolean;
  readonly status: number;
  readonly text: string;
}

async function askRest(address: string, accessToken: string, body: object): Promise<Reply> {
  const response = await stakeFetch(address, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', 'x-access-token': accessToken },
    body: JSON.stringify(body),
  });
  return { ok: response.ok, status: response.status, text: await response.text() };
}

async function askGraphql(address: string, accessToken: string, body: object): Promise<Reply> {
  try {
    return {
      ok: true,
      status: 200,
      text: await stakeGraphqlRequest(address, accessToken, body as GraphqlBody),
    };
  } catch (error) {
    // What the casino says with a refusal is worth more to the player than its number.
    if (error instanceof HttpError) return { ok: false, status: error.status, text: error.responseBody };
    throw error;
  }
}
