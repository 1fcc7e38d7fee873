import type { Clock } from '../../common/clock.ts';
import {
  GraphqlSocket,
  type GraphqlSocketEvent,
  type Loss,
  type SocketLike,
} from '../../common/graphql-ws.ts';
import { isRecord } from '../../common/json.ts';
import { RecentMap } from '../../common/recent.ts';
import { replyErrors } from '../../common/refusals.ts';
import { dataOf } from '../../common/replies.ts';
import { normalizeFeedBet, type SportBetRecord } from './bets.ts';
import { failureOf } from './failure.ts';
import { QUERIES } from './queries.ts';

export type Connection = 'connecting' | 'connected' | 'reconnecting' | 'offline';

export interface LiveBetsOptions {
  readonly openSocket: () => SocketLike;
  /** Read again for each connection, because it may change. */
  readonly accessToken: string;
  readonly clock: Clock;
  /** Called once for each bet in the feed. */
  readonly onBet: (bet: SportBetRecord) => void;
  readonly onConnection: (connection: Connection) => void;
  readonly onTrouble: (message: string) => void;
}

const TIMES = { openMs: 10_000, acknowledgeMs: 10_000, pingMs: 15_000, staleMs: 45_000 };
const MOST_ATTEMPTS = 5;
const REMEMBERED_BETS = 2000;
const LARGEST_MESSAGE = 100;

const LOSSES: Readonly<Record<Loss, string>> = {
  'not opened': 'Sports live connection timed out.',
  'not acknowledged': 'Sports live connection was not acknowledged.',
  silent: 'Sports live connection timed out.',
  // The player need not know: a new connection follows by itself.
  closed: '',
  'given up': '',
};

/** Follows the casino's public feed of all players' sports bets. */
export class LiveBets {
  readonly #options: LiveBetsOptions;
  readonly #socket: GraphqlSocket;
  readonly #seen = new RecentMap<string, true>(REMEMBERED_BETS);

  constructor(options: LiveBetsOptions) {
    this.#options = options;
    const { openSocket, clock } = options;
    this.#socket = new GraphqlSocket({
      openSocket,
      greeting: () => ({ accessToken: options.accessToken, language: 'en' }),
      subscriptions: () => [['bets', { operationName: 'VornSportsFeed', query: QUERIES.feed }]],
      subscriptionId: (name) => `vorn-sports-${name}`,
      times: TIMES,
      reconnectDelay: (attempt) => (attempt > MOST_ATTEMPTS ? null : 1000 * 2 ** (attempt - 1)),
      closeReason: (loss) => loss,
      hear: (event) => this.#hear(event),
      clock,
    });
  }

  get connection(): Connection {
    const { state } = this.#socket;
    if (state === 'ready') return 'connected';
    if (state === 'idle') return 'offline';
    return state === 'waiting' ? 'reconnecting' : 'connecting';
  }

  /** Connects to the feed, unless it is connected or about to be. */
  connect(): void {
    if (this.#socket.state !== 'idle') return;
    this.#socket.connect();
    this.#options.onConnection(this.connection);
  }

  close(): void {
    this.#socket.close();
    this.#seen.clear();
  }

  #hear(event: GraphqlSocketEvent): void {
    const { onConnection, onTrouble } = this.#options;
    if (event.type === 'ready') onConnection('connected');
    else if (event.type === 'trouble') onTrouble('Sports live connection failed.');
    else if (event.type === 'next') this.#receive(event.payload);
    else if (event.type === 'error' || event.type === 'complete') {
      const errors = event.type === 'error' ? replyErrors({ errors: event.payload }) : [];
      onTrouble(errors.length > 0 ? failureOf(errors).message : 'The casino has ended the Sports feed.');
      this.#socket.reconnect();
    } else if (event.type === 'lost') {
      if (LOSSES[event.loss]) onTrouble(LOSSES[event.loss]);
      if (event.retryInMs === null) {
        onTrouble('Sports live connection stopped after repeated connection failures.');
      }
      onConnection(this.connection);
    }
  }

  #receive(payload: unknown): void {
    const errors = replyErrors(payload);
    if (errors.length > 0) {
      this.#options.onTrouble(failureOf(errors).message);
      return;
    }
    const { allSportBets: told } = dataOf(payload);
    const entries = Array.isArray(told) ? told.slice(0, LARGEST_MESSAGE) : [told];
    for (const entry of entries) {
      const bet = isRecord(entry) ? normalizeFeedBet(entry) : null;
      const key = bet?.iid || bet?.id;
      if (!bet || !key || this.#seen.has(key)) continue;
      this.#seen.set(key, true);
      this.#options.onBet(bet);
    }
  }
}
