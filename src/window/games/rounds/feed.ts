import { GraphqlSocket, type GraphqlSocketEvent, type SocketLike } from '../../../common/graphql-ws.ts';
import { type Fields, fieldsOf, isRecord, recordsOf } from '../../../common/json.ts';
import { RecentMap } from '../../../common/recent.ts';
import { replyErrors } from '../../../common/refusals.ts';
import { Emitter, type Signal } from '../../../common/signal.ts';
import { explain, NoResult } from '../../casino/answer.ts';
import { readReply } from '../../casino/check-page.ts';
import { tellStranger } from '../../casino/stranger.ts';
import type { Desk } from '../kit/desk.ts';
import type { LiveGame } from './live-game.ts';
import { type LiveBet, type Round, readLiveBet, readRound } from './records.ts';

/** The rounds of a game as the casino's live socket tells them, and the player's own bets in them. */
export interface RoundFeed {
  /** The socket stands and the state of the game is known: what is shown is true now. */
  readonly isLive: boolean;
  /** Why it doesn't, once the casino has said so. */
  readonly trouble: string;
  readonly round: Round | null;
  /** The rounds that are over, the latest first. */
  readonly history: readonly Round[];
  /** The round or the connection is another than before. */
  readonly changed: Signal<void>;
  /** The curve has grown, many times a second. */
  readonly climbed: Signal<number>;
  readonly ownBets: Signal<LiveBet>;
  /** From here on this bet is told among the own ones, on whatever account the casino has booked it. */
  follow(betId: string): void;
  /** How many rounds have begun since this one; infinitely many when it isn't known, or not any more. */
  roundsSince(id: string): number;
  /** Where a round that is over has broken or stopped. */
  resultOf(id: string): number | null;
  /** Asks the casino. Gives its data, after whatever they tell of the player's own bets. */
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
  /** The rounds that were heard of, over or not, and when they began. */
  const began = new RecentMap<string, number>(REMEMBERED_STARTS);
  let round: Round | null = null;
  let history: readonly Round[] = [];
  let isLive = false;
  let isWelcome = false;
  let trouble = '';
  /** What the casino has said in place of the rounds, until it tells of one. */
  let refusal = '';
  let player = '';
  const followed = new RecentMap<string, true>(REMEMBERED_BETS);
  /** Counts what the socket has told of rounds: it is newer than an answer that was asked for before. */
  let told = 0;
  /** Counts the connections; what was asked for on an older one is of no use any more. */
  let connection = 0;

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
      void load();
    } else if (event.type === 'error') refuse({ errors: event.payload });
    else if (event.type === 'complete') refuse({});
    else if (event.type === 'lost') {
      connection += 1;
      isLive = false;
      changed.emit();
      if (!isWelcome) void learnWhy();
      isWelcome = false;
    } else if (event.type === 'next') {
      if (replyErrors(event.payload).length > 0) refuse(event.payload);
      else if (isRecord(event.payload) && isRecord(event.payload.data)) follow(event.payload.data);
    }
  }

  /** Without its subscriptions a connection tells nothing, however well it stands. */
  function refuse(reply: unknown): void {
    refusal = replyErrors(reply)[0]?.message ?? '';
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

  /** False: the round is known better already. The bets that it carries are news all the same. */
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

  /** Hundreds of strangers bet in every round. */
  function tellBets(values: readonly unknown[]): void {
    for (const value of values) {
      if (!isRecord(value) || !isRecord(value.user) || !player) continue;
      if (value.user.id !== player && !followed.has(String(value.id))) continue;
      const bet = readLiveBet(value, game);
      if (bet) ownBets.emit(bet);
    }
  }

  /** What the socket has told before it stood is asked for: the state of the game, and who the player is. */
  async function load(): Promise<void> {
    const mine = connection;
    const before = told;
    try {
      const data = await ask(game.init);
      if (mine !== connection) return;
      const past = recordsOf(data[`${game.id}GameList`]);
      remember(past.flatMap((one) => readRound(one, game, clock.now()) ?? []));
      tellBets(past.flatMap(({ cashedIn, cashedOut }) => [cashedIn, cashedOut].flat()));
      const current = data[`${game.id}Game`];
      if (told === before && isRecord(current)) takeRound(current);
      isLive = true;
      trouble = '';
      changed.emit();
    } catch (error) {
      console.error(`${game.id} state failed:`, error);
      if (mine !== connection) return;
      trouble = explain(error);
      socket.reconnect();
    }
  }

  /** A casino that lets nobody in closes the socket without a word. Asked in the ordinary way, it says more. */
  async function learnWhy(): Promise<void> {
    const said = await ask(game.init).then(() => '', explain);
    if (isLive) return;
    trouble = said;
    changed.emit();
  }

  async function ask(body: LiveGame['init']): Promise<Fields> {
    const reply = readReply(await query(body));
    const [error] = replyErrors(reply);
    const data = isRecord(reply) && isRecord(reply.data) ? reply.data : null;
    if (error || !data) {
      throw new NoResult('refused', error?.message || `${game.title} has sent an incomplete answer.`, reply);
    }
    const user = fieldsOf(data.user);
    if (typeof user.id !== 'string' || !user.id) {
      throw new NoResult('refused', 'The casino does not know who you are.', reply, UNAUTHORIZED);
    }
    const stranger = tellStranger(user, params);
    if (stranger) throw new Error(stranger);
    if (player && player !== user.id) {
      throw new Error(`The ${game.title} account changed. Reopen the game.`);
    }
    player = user.id;
    tellBets([
      ...[data.activeSlideBets, user.activeCrashBet, user.activeSlideBet].flat(),
      ...recordsOf(user.houseBetList).map(({ bet }) => bet),
    ]);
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
    get trouble() {
      return trouble || refusal;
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
