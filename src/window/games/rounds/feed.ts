import { GraphqlSocket, type GraphqlSocketEvent, type SocketLike } from '../../../common/graphql-ws.ts';
import { type Fields, fieldsOf, isRecord, recordsOf } from '../../../common/json.ts';
import { RecentMap } from '../../../common/recent.ts';
import { replyErrors } from '../../../common/refusals.ts';
import { Emitter, type Signal } from '../../../common/signal.ts';
import { explain, NoResult, needsPlayer } from '../../casino/answer.ts';
import { readReply } from '../../casino/check-page.ts';
import { StrangerError, tellStranger } from '../../casino/stranger.ts';
import type { Desk } from '../kit/desk.ts';
import type { LiveGame } from './live-game.ts';
import { type LiveBet, type Round, readLiveBet, readRejection, readRound } from './records.ts';

/** Follows the rounds of a game on the casino's live socket, and the player's own bets in them. */
export interface RoundFeed {
  /** Whether the socket is connected and the state of the game is known. */
  readonly isLive: boolean;
  /** The state of the connection, as the player reads it. */
  readonly connection: 'Connecting' | 'Connected' | 'Reconnecting';
  /** Tells the player why the feed is not live. Empty: the reason is not known. */
  readonly trouble: string;
  /** Whether only the player can end the trouble, on the casino's site. */
  readonly needsPlayer: boolean;
  readonly round: Round | null;
  /** The finished rounds, the latest first. */
  readonly history: readonly Round[];
  /** The state of the round or of the connection has changed. */
  readonly changed: Signal<void>;
  /** Reports the growing multiplier, several times a second. */
  readonly climbed: Signal<number>;
  readonly ownBets: Signal<LiveBet>;
  /** Reports this bet in `ownBets`, even if the casino has booked it for another account. */
  follow(betId: string): void;
  /** Returns how many rounds have begun since this one. Infinity: the round is unknown or long ago. */
  roundsSince(id: string): number;
  /** Returns the multiplier with which a round has ended. Null: not known. */
  resultOf(id: string): number | null;
  /** Sends a query and returns its data. Before that, `ownBets` reports the player's bets in the answer. */
  ask(body: LiveGame['init']): Promise<Fields>;
  close(): void;
}

export type FeedDesk = Pick<Desk, 'clock' | 'params' | 'query'>;

const TIMES = { openMs: 10_000, pingMs: 10_000, staleMs: 35_000 };
const RECONNECT_STEP_MS = 2000;
const LONGEST_RECONNECT_MS = 30_000;
const REMEMBERED_ROUNDS = 20;
const REMEMBERED_STARTS = 100;
const REMEMBERED_BETS = 200;
const UNAUTHORIZED = 401;

export function followRounds(
  game: LiveGame,
  { clock, params, query }: FeedDesk,
  openSocket: () => SocketLike,
): RoundFeed {
  const changed = new Emitter<void>();
  const climbed = new Emitter<number>();
  const ownBets = new Emitter<LiveBet>();
  const lastPhase = game.phases.at(-1)!;
  /** The start times of the known rounds, running or finished. */
  const began = new RecentMap<string, number>(REMEMBERED_STARTS);
  let round: Round | null = null;
  let history: readonly Round[] = [];
  let isLive = false;
  let isWelcome = false;
  /** The error for which the feed is not live. Null: the last state of the game has arrived. */
  let failure: unknown = null;
  /** The casino's error message instead of live events. Empty after the next event. */
  let refusal = '';
  let player = '';
  const followed = new RecentMap<string, true>(REMEMBERED_BETS);
  /** Counts the round events of the socket. They are newer than the answer to an earlier query. */
  let told = 0;
  /** Counts the lost connections. The answer to a query from an earlier one is ignored. */
  let lostConnections = 0;
  /** Tells how the last connection ended before the casino had acknowledged it. Empty: it had. */
  let earlyEnd = '';

  const socket = new GraphqlSocket({
    openSocket,
    greeting: () => ({ accessToken: params.accessToken, language: 'en' }),
    subscriptions: () => Object.entries(game.feeds),
    subscriptionId: (name) => name,
    times: TIMES,
    reconnectDelay: (attempt) => Math.min(RECONNECT_STEP_MS * attempt, LONGEST_RECONNECT_MS),
    closeReason: () => 'Reconnecting',
    hear,
    clock,
  });

  function hear(event: GraphqlSocketEvent): void {
    if (event.type === 'ready') {
      isWelcome = true;
      earlyEnd = '';
      void load();
    } else if (event.type === 'error') refuse({ errors: event.payload });
    else if (event.type === 'complete') refuse({});
    else if (event.type === 'lost') {
      lostConnections += 1;
      isLive = false;
      if (!isWelcome) {
        const end = event.loss === 'closed' ? 'closed before it was ready. Reconnecting.' : 'timed out.';
        earlyEnd = `The ${game.title} live connection ${end}`;
        void learnWhy();
      }
      isWelcome = false;
      changed.emit();
    } else if (event.type === 'next') {
      if (replyErrors(event.payload).length > 0) refuse(event.payload);
      else if (isRecord(event.payload) && isRecord(event.payload.data)) follow(event.payload.data);
    }
  }

  /** Reconnects after the casino has refused or ended a subscription. Without it, no events would come. */
  function refuse(reply: unknown): void {
    refusal = readRejection(reply, game);
    socket.reconnect();
  }

  function follow(data: Fields): void {
    refusal = '';
    const feed = data[game.id];
    const { event } = fieldsOf(feed);
    if (isRecord(event)) {
      if (event.__typename === `Multiplayer${game.title}Bet`) tellBets([event]);
      else if (takeRound(event)) told += 1;
    }
    if (isRecord(data.crashMultiplier)) climb(data.crashMultiplier);
  }

  function climb({ id, elapsed, multiplier }: Fields): void {
    if (!round || id !== round.id || round.status === lastPhase) return;
    if (typeof multiplier !== 'number' || typeof elapsed !== 'number' || elapsed < round.elapsed) return;
    round = { ...round, elapsed, multiplier };
    climbed.emit(multiplier);
  }

  /** Returns false if this state of the round is old. The bets in it are reported even then. */
  function takeRound(value: Fields): boolean {
    const next = readRound(value, game, clock.now());
    if (!next) return false;
    const isNews = !isStale(next);
    if (isNews) {
      round = next;
      remember([next]);
    }
    tellBets([value.cashedIn, value.cashedOut].flat());
    if (isNews) changed.emit();
    return isNews;
  }

  function isStale(next: Round): boolean {
    if (!round) return false;
    if (next.id !== round.id) return next.at < round.at || history.some(({ id }) => id === next.id);
    return game.phases.indexOf(next.status) < game.phases.indexOf(round.status);
  }

  function remember(rounds: readonly Round[]): void {
    for (const { id, startedAt } of rounds) if (!began.has(id)) began.set(id, startedAt);
    const over = rounds.filter(({ status }) => status === lastPhase);
    if (over.length === 0) return;
    const isNew = ({ id }: Round) => !over.some((one) => one.id === id);
    history = [...over, ...history.filter(isNew)]
      .sort((a, b) => b.startedAt - a.startedAt)
      .slice(0, REMEMBERED_ROUNDS);
  }

  /** Reports the player's own bets. The list may also contain hundreds of bets of other players. */
  function tellBets(values: readonly unknown[]): void {
    for (const value of values) {
      if (!isRecord(value) || !isRecord(value.user) || !player) continue;
      if (value.user.id !== player && !followed.has(String(value.id))) continue;
      const bet = readLiveBet(value, game);
      if (bet) ownBets.emit(bet);
    }
  }

  /** Asks for the state of the game, because the socket only reports later changes. */
  async function load(): Promise<void> {
    const mine = lostConnections;
    const before = told;
    try {
      const data = await ask(game.init);
      if (mine !== lostConnections) return;
      const past = recordsOf(data[`${game.id}GameList`]);
      remember(past.flatMap((one) => readRound(one, game, clock.now()) ?? []));
      tellBets(past.flatMap(({ cashedIn, cashedOut }) => [cashedIn, cashedOut].flat()));
      const current = data[`${game.id}Game`];
      if (told === before && isRecord(current)) takeRound(current);
      isLive = true;
      failure = null;
      changed.emit();
    } catch (error) {
      console.error(`${game.id} state failed:`, error);
      if (mine !== lostConnections) return;
      failure = error;
      socket.reconnect();
    }
  }

  /** A casino that rejects the player closes the socket without a reason. A normal query returns one. */
  async function learnWhy(): Promise<void> {
    const error: unknown = await ask(game.init).then(
      () => null,
      (reason) => reason,
    );
    if (isLive) return;
    failure = error;
    changed.emit();
  }

  async function ask(body: LiveGame['init']): Promise<Fields> {
    const reply = readReply(await query(body), game.title);
    const { data } = reply;
    const rejection = readRejection(reply, game);
    if (rejection || !isRecord(data)) {
      throw new NoResult('refused', rejection || `${game.title} returned an incomplete response.`, reply);
    }
    const user = fieldsOf(data.user);
    if (typeof user.id !== 'string' || !user.id) {
      throw new NoResult('refused', 'The casino does not know who you are.', reply, UNAUTHORIZED);
    }
    const stranger = tellStranger(user, params);
    if (!stranger) {
      if (player && player !== user.id) {
        throw new Error(`The ${game.title} account changed. Reopen the game.`);
      }
      player = user.id;
    }
    // The answer may also tell the end of a bet that the casino has booked for the stranger.
    tellBets([
      ...[data.activeSlideBets, user.activeCrashBet, user.activeSlideBet].flat(),
      ...recordsOf(user.houseBetList).map(({ bet }) => bet),
    ]);
    if (stranger) throw new StrangerError(stranger);
    return data;
  }

  socket.connect();

  return {
    changed,
    climbed,
    ownBets,
    get isLive() {
      return isLive;
    },
    get connection() {
      if (isLive) return 'Connected';
      return lostConnections > 0 ? 'Reconnecting' : 'Connecting';
    },
    get trouble() {
      const why = failure === null ? refusal : explain(failure);
      if (earlyEnd) return `${earlyEnd} ${why}`.trim();
      return why && `No live feed from the casino: ${why}`;
    },
    get needsPlayer() {
      return needsPlayer(failure);
    },
    get round() {
      return round;
    },
    get history() {
      return history;
    },
    roundsSince(id) {
      const start = began.get(id);
      if (start === undefined) return Number.POSITIVE_INFINITY;
      return [...began.values()].filter((at) => at > start).length;
    },
    resultOf: (id) => history.find((one) => one.id === id)?.multiplier ?? null,
    follow: (betId) => followed.set(betId, true),
    ask,
    close: () => socket.close(1000, 'The game is closed'),
  };
}
