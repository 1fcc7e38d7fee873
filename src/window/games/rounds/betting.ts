import { fateOf, stakeRequestNotSent } from '../../../common/fate.ts';
import { getGame } from '../../../common/games.ts';
import { fieldsOf } from '../../../common/json.ts';
import { RecentMap } from '../../../common/recent.ts';
import { isParallelBetRefusal, isRefused, lacksBalance, replyErrors } from '../../../common/refusals.ts';
import { dataOf } from '../../../common/replies.ts';
import { Emitter, type Signal } from '../../../common/signal.ts';
import { NoResult } from '../../casino/answer.ts';
import type { Desk } from '../kit/desk.ts';
import type { RoundFeed } from './feed.ts';
import { claimBets, doubtOf, type Flight, type Slot, type Wager } from './flight.ts';
import { type LiveGame, PAGE } from './live-game.ts';
import { isPending, isUnclear, type LiveBet, readLiveBet } from './records.ts';

/** The bets that leave in one request. */
export interface Batch {
  readonly currency: string;
  readonly wagers: readonly Wager[];
  /** The body of the request. */
  readonly body: object;
}

/** Where the player stands; `elsewhere`: in the round with a bet that this window has not placed. */
export type Standing = 'out' | 'sending' | 'in doubt' | 'in the round' | 'in the next round' | 'elsewhere';

export interface Betting {
  /** Whether a batch may leave now: at most one a round, and none before the last one is accounted for. */
  isOpen(): boolean;
  readonly standing: Standing;
  /** The latest batch, as far as it has come. */
  readonly slots: readonly Slot[];
  readonly changed: Signal<void>;
  /** A bet of the player's has ended that this window does not follow: one of another window, open or closed. */
  readonly endedElsewhere: Signal<LiveBet>;
  /**
   * Places a batch and follows it until each of its bets is settled. `doubt` hears what nobody knows yet, and ''
   * once all is known. A bet that the casino has no record of after the round that came next stays without one, and
   * one that ended in unknown words stays active.
   */
  place(batch: Batch, doubt: (why: string) => void): Promise<readonly Slot[]>;
  /** Asks after nothing any more. */
  close(): void;
}

const SOON_MS = 250;
const LATER_MS = 5000;
const MOST_PAGES = 20;
const REMEMBERED_BETS = 2000;
const REMEMBERED_ROUNDS = 500;
const NO_BALANCE = 'You do not have enough balance to do that.';

export function createBetting(
  game: LiveGame,
  feed: RoundFeed,
  { clock, send }: Pick<Desk, 'clock' | 'send'>,
): Betting {
  const { id, title, phases, closesMs } = game;
  const changed = new Emitter<void>();
  const endedElsewhere = new Emitter<LiveBet>();
  /** The player's own bets as they were last told, wherever he has placed them. */
  const bets = new RecentMap<string, LiveBet>(REMEMBERED_BETS);
  /** The rounds in which he has bet, or may have. */
  const usedRounds = new RecentMap<string, true>(REMEMBERED_ROUNDS);
  let flight: Flight | null = null;
  let slots: readonly Slot[] = [];
  let question: { readonly at: number; readonly cancel: () => void } | null = null;
  let isClosed = false;

  const openBets = () => [...bets.values()].filter(isPending);

  feed.ownBets.listen((bet) => {
    // What has ended stays so, in whatever order the news come.
    if (bets.get(bet.id)?.active === false) return;
    note(bet);
    review();
    if (!bet.active && !isOurs(bet)) endedElsewhere.emit(bet);
    changed.emit();
  });
  feed.changed.listen(() => {
    review();
    askIfNeeded(feed.round?.status === phases.at(-1) ? SOON_MS : LATER_MS);
    changed.emit();
  });

  function note(bet: LiveBet): void {
    bets.set(bet.id, bet);
    usedRounds.set(bet.gameId, true);
  }

  function isOpen(): boolean {
    const { round, isLive } = feed;
    if (!isLive || !round || round.status !== phases[0] || usedRounds.has(round.id)) return false;
    if (flight || openBets().length > 0) return false;
    return closesMs === undefined || (round.nextRoundIn ?? 0) - (clock.now() - round.heardAt) > closesMs;
  }

  async function place({ currency, wagers, body }: Batch, doubt: Flight['doubt']): Promise<readonly Slot[]> {
    if (!isOpen()) throw stakeRequestNotSent(`Wait for the next ${title} betting window.`);
    const roundId = feed.round!.id;
    let land = () => {};
    const landed = new Promise<void>((resolve) => {
      land = resolve;
    });
    const mine: Flight = {
      roundId,
      currency,
      slots: wagers.map((wager) => ({ ...wager, betId: '' })),
      isAnswered: false,
      land,
      doubt,
      doubted: null,
    };
    flight = mine;
    usedRounds.set(roundId, true);
    showSlots(mine);
    try {
      // The feed may tell how all has ended before an answer comes, and one may never come.
      await Promise.race([landed, followRequest(mine, body).then(() => landed)]);
    } finally {
      flight = null;
      showSlots(mine);
    }
    return slots;
  }

  /** Fails when nothing was placed. */
  async function followRequest(mine: Flight, body: object): Promise<void> {
    try {
      await sendBatch(mine, body);
    } catch (error) {
      // The feed may have told of a bet whose answer was lost, or said otherwise. What keeps this one out is another.
      if (!(error instanceof NoResult && isParallelBetRefusal(error.body))) {
        claimBets(mine, bets.values(), isNear);
      }
      const fate = error instanceof NoResult ? error.fate : fateOf(error);
      if (fate !== 'uncertain') mine.slots = mine.slots.filter(({ betId }) => betId);
      if (mine.slots.length === 0) throw error;
    }
    mine.isAnswered = true;
    review();
    askIfNeeded(SOON_MS);
  }

  /** Takes the bets that the answer names, whatever else it says. Fails when it names none. */
  async function sendBatch(mine: Flight, request: object): Promise<void> {
    const isKnown = () => mine !== flight || !isOnTheWay();
    const { body, status } = await send(id, request, 'bet', { isKnown });
    // The feed can only tell of bets that look like these.
    for (const slot of mine.slots) slot.betId = '';
    const data = dataOf(body);
    const answered = [data[getGame(id)!.bet.resultKey]].flat();
    const placed = answered.flatMap((one) => readLiveBet(one, game) ?? []);
    for (const bet of placed) {
      feed.follow(bet.id);
      if (!bets.has(bet.id)) note(bet);
    }
    claimBets(mine, bets.values(), (bet) => placed.some((one) => one.id === bet.id));
    // What the answer names is of this request, even where the casino has rounded what was asked for.
    const rounded = placed.filter((bet) => !mine.slots.some(({ betId }) => betId === bet.id));
    for (const slot of mine.slots) slot.betId ||= rounded.shift()?.id ?? '';
    if (placed.length > 0) return;
    const fate = isRefused(body, status) ? 'refused' : 'uncertain';
    const said = lacksBalance(body) ? NO_BALANCE : replyErrors(body)[0]?.message;
    throw new NoResult(fate, said || `The casino answered with status ${status}.`, body, status);
  }

  /** The casino puts what comes late into the next round, of which nobody may have told yet. */
  function isNear({ gameId, active }: LiveBet, { roundId }: Flight): boolean {
    if (gameId === roundId) return true;
    const since = feed.roundsSince(roundId);
    const sinceBet = feed.roundsSince(gameId);
    return Number.isFinite(sinceBet) ? since - sinceBet === 1 : active && since === 0;
  }

  function review(): void {
    if (!flight) return;
    claimBets(flight, bets.values(), isNear);
    showSlots(flight);
    const why = doubtOf(game, slots);
    if (!isOnTheWay() && why !== flight.doubted) {
      flight.doubt(why);
      flight.doubted = why;
    }
    if (slots.every(({ bet }) => bet?.active === false)) flight.land();
  }

  /** The answer may still name what the feed has not told of. */
  const isOnTheWay = () => flight?.isAnswered === false && slots.some(({ bet }) => !bet);

  function showSlots(mine: Flight): void {
    slots = mine.slots.map(({ betId, ...wager }) => ({ ...wager, bet: bets.get(betId) ?? null }));
    changed.emit();
  }

  /** What the feed will not tell any more, or can't, has to be asked for. */
  function isAskingNeeded(): boolean {
    const isOver = (roundId: string) =>
      feed.round?.id === roundId ? feed.round.status === phases.at(-1) : feed.roundsSince(roundId) > 0;
    const isDue = flight !== null && (flight.isAnswered || isOver(flight.roundId));
    if (isDue && slots.some(({ bet }) => !bet || isUnclear(bet))) return true;
    return openBets().some(({ gameId }) => !feed.isLive || isOver(gameId));
  }

  /** In so many ms, unless that is planned sooner. */
  function askIfNeeded(ms: number): void {
    const at = clock.now() + ms;
    if (isClosed || !isAskingNeeded() || (question && question.at <= at)) return;
    question?.cancel();
    question = { at, cancel: clock.after(ms, () => void ask()) };
  }

  async function ask(): Promise<void> {
    const mine = flight;
    const isLate = mine?.isAnswered === true && feed.roundsSince(mine.roundId) > 1;
    const before = openBets();
    try {
      for (let page = 0; page < MOST_PAGES; page++) {
        const { user } = await feed.ask(game.ownBets(page * PAGE));
        const { houseBetList: listed } = fieldsOf(user);
        const isLast = !Array.isArray(listed) || listed.length < PAGE;
        if (isLast || !isAskingNeeded()) break;
      }
      if (isLate && !slots.some(({ bet }) => bet && isPending(bet))) mine.land();
      // A bet of another window that the casino no longer speaks of blocks this one no more.
      for (const bet of before) if (!isOurs(bet) && bets.get(bet.id) === bet) bets.delete(bet.id);
    } catch (error) {
      console.error(`${id} bets failed:`, error);
    }
    question = null;
    askIfNeeded(LATER_MS);
    changed.emit();
  }

  const isOurs = ({ id: betId }: LiveBet) => flight?.slots.some((slot) => slot.betId === betId) ?? false;

  return {
    changed,
    endedElsewhere,
    isOpen,
    place,
    close() {
      isClosed = true;
      question?.cancel();
    },
    get slots() {
      return slots;
    },
    get standing() {
      if (!flight) return openBets().length > 0 ? 'elsewhere' : 'out';
      if (isOnTheWay()) return 'sending';
      if (slots.some(({ bet }) => !bet || isUnclear(bet))) return 'in doubt';
      const isHere = slots.some(({ bet }) => bet?.gameId === feed.round?.id);
      return isHere ? 'in the round' : 'in the next round';
    },
  };
}
