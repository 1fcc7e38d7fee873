import type { GraphqlBody } from '../../../common/bridge.ts';
import { ManualClock } from '../../../common/clock.ts';
import type { SocketLike } from '../../../common/graphql-ws.ts';
import type { GameParams } from '../../../common/session.ts';
import type { CasinoAnswer } from '../../casino/answer.ts';
import { type Batch, createBetting } from './betting.ts';
import { followRounds } from './feed.ts';
import type { Slot } from './flight.ts';
import { type LiveGame, PAGE } from './live-game.ts';

type News = { readonly [name: string]: unknown };

const PLAYER = '1';

/** Connects a client to a casino that does only what the test says. The test also controls the clock. */
export async function joinRounds(game: LiveGame) {
  const clock = new ManualClock();
  const sockets: (SocketLike & { said: News[] })[] = [];
  const said: string[] = [];
  const casino = {
    round: {} as News,
    past: [] as News[],
    /** The player's latest bets, as the casino lists them. */
    bets: [] as News[],
    /** When the client has asked for `bets`. */
    askedAt: [] as number[],
    /** Answers the pending request. An `Error` makes it fail. */
    answer: (_: CasinoAnswer | Error) => {},
    requests: [] as object[],
    /** The casino answers every query with this error. */
    refusal: null as News | null,
    /** The id of the account that is signed in on the casino's site. */
    user: PLAYER,
  };
  const query = async ({ operationName, variables = {} }: GraphqlBody) => {
    if (casino.refusal) return JSON.stringify({ errors: [casino.refusal] });
    const isInit = operationName === game.init.operationName;
    if (!isInit) casino.askedAt.push(clock.now());
    const offset = Number(variables.offset);
    const listed = casino.bets.slice(offset, offset + PAGE);
    const houseBetList = isInit ? undefined : listed.map((bet) => ({ bet }));
    const data = {
      [`${game.id}Game`]: casino.round,
      [`${game.id}GameList`]: casino.past,
      user: { id: casino.user, houseBetList },
    };
    return JSON.stringify({ data });
  };
  const send = (_game: string, body: object) =>
    new Promise<CasinoAnswer>((resolve, reject) => {
      casino.requests.push(body);
      casino.answer = (answer) => (answer instanceof Error ? reject(answer) : resolve(answer));
    });
  const openSocket = () => {
    const socket: (typeof sockets)[number] = {
      readyState: 1,
      onopen: null,
      onmessage: null,
      onerror: null,
      onclose: null,
      said: [],
      send: (text) => void socket.said.push(JSON.parse(text)),
      close: () => {},
    };
    sockets.push(socket);
    return socket;
  };
  const feed = followRounds(
    game,
    { clock, query, params: { accessToken: 'token', userId: PLAYER } as GameParams },
    openSocket,
  );
  const betting = createBetting(game, feed, { clock, send });

  const say = async (message: object) => {
    sockets.at(-1)!.onmessage?.({ data: JSON.stringify(message) });
    await clock.pass(0);
  };
  const welcome = async () => {
    sockets.at(-1)!.onopen?.({ type: 'open' });
    await say({ type: 'connection_ack' });
  };
  const tell = (event: News) => say({ type: 'next', payload: { data: { [game.id]: { event } } } });
  let rounds = 0;
  /** Reports a new state of the round in the feed. "starting" begins a new round. */
  const goTo = async (status: string, more: News = {}) => {
    await clock.pass(1);
    if (status === 'starting') rounds += 1;
    const timestamp = new Date(clock.now()).toISOString();
    casino.round = { id: `r${rounds}`, status, timestamp, nextRoundIn: 5000, ...more };
    await tell({ __typename: `Multiplayer${game.title}`, ...casino.round });
  };
  /** Returns one of the player's bets as the casino sends it. */
  const bet = (id: string, more: News = {}): News => ({
    __typename: `Multiplayer${game.title}Bet`,
    id,
    gameId: `r${rounds}`,
    user: { id: PLAYER },
    amount: 1,
    cashoutAt: 2,
    currency: 'btc',
    payout: 0,
    payoutMultiplier: 0,
    result: 'pending',
    ...more,
  });
  const place = (...wagers: Batch['wagers']) => {
    const outcome: { slots?: readonly Slot[]; error?: Error } = {};
    const batch = {
      currency: 'btc',
      wagers: wagers.length ? wagers : [{ amount: 1, cashoutAt: 2 }],
      body: {},
    };
    betting
      .place(batch, (why, advice = '') => said.push(`${why} ${advice}`.trim()))
      .then(
        (slots) => Object.assign(outcome, { slots }),
        (error) => Object.assign(outcome, { error }),
      );
    return outcome;
  };
  await welcome();
  return { clock, casino, feed, betting, sockets, said, say, welcome, tell, goTo, bet, place };
}
