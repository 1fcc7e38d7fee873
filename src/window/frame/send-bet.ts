import type { GraphqlBody } from '../../common/bridge.ts';
import { stakeRequestNotSent } from '../../common/fate.ts';
import { getGame } from '../../common/games.ts';
import { findResponses } from '../../common/replies.ts';
import type { GameParams } from '../../common/session.ts';
import { readBetReply } from '../casino/check-page.ts';
import { type CasinoReply, sendGraphql, stakeFetch } from '../casino/request.ts';
import type { Frame } from '../games/kit/desk.ts';

/** Returns the function that sends bets, each only once. `checkPlayer` gets the player of each answer. */
export function betSender(
  params: Readonly<GameParams>,
  casinoOrigin: string,
  checkPlayer: (user: unknown) => unknown = () => {},
): Frame['send'] {
  const origin = URL.canParse(params.apiUrl) ? new URL(params.apiUrl).origin : casinoOrigin;

  return async (gameId, body, verb = 'bet', watch) => {
    const transport = getGame(gameId)?.[verb];
    if (!transport) throw stakeRequestNotSent(`The casino knows no "${verb}" in this game.`);
    const address = origin + transport.path;
    const ask = transport.kind === 'graphql' ? askGraphql : askRest;
    const { ok, status, text, sent } = await ask(address, params.accessToken, body, watch?.isConfirmed);
    const reply = readBetReply(text, { ok, status });
    checkPlayer(findResponses(reply, { game: gameId })[0]?.bet.user);
    return { ok, status, body: reply, sent: JSON.parse(sent ?? '{}') };
  };
}

async function askRest(
  address: string,
  accessToken: string,
  body: object,
  isConfirmed?: boolean,
): Promise<CasinoReply> {
  const response = await stakeFetch(address, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', 'x-access-token': accessToken },
    body: JSON.stringify(body),
    isConfirmed,
  });
  const { ok, status, sent } = response;
  return { ok, status, sent, text: await response.text() };
}

const askGraphql = (address: string, accessToken: string, body: object) =>
  sendGraphql(address, accessToken, body as GraphqlBody);
