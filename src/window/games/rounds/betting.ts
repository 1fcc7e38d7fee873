import { fateOf, stakeRequestNotSent, wasNotSent } from '../../../common/fate.ts';
import { getGame } from '../../../common/games.ts';
import { fieldsOf } from '../../../common/json.ts';
import { RecentMap } from '../../../common/recent.ts';
import { isParallelBetRefusal, isRefused } from '../../../common/refusals.ts';
import { dataOf } from '../../../common/replies.ts';
import { Emitter, type Signal } from '../../../common/signal.ts';
import { explain, NoResult, needsPlayer, statusInWords } from '../../casino/answer.ts';
import type { Desk } from '../kit/desk.ts';
import type { Warn } from '../kit/loops/hand-game.ts';
import type { RoundFeed } from './feed.ts';
import { claimBets, doubtOf, type Flight, type Slot, type Wager } from './flight.ts';
import { type LiveGame, PAGE } from './live-game.ts';
import { isPending, isUnclear, type LiveBet, readLiveBet, readRejection } from './records.ts';

/** The bets of one request. */
export interface Batch {
  readonly currency: string;
  readonly wagers: readonly Wager[];
  readonly body: object;
}

/**
 * Where the player's bets are. `after the round`: their round is over, but nobody has told how they ended.
 * `elsewhere`: this window has not placed them.
 */
export type Standing =
  'out' | 'sending' | 'in doubt' | 'in the round' | 'in the next round' | 'after the round' | 'elsewhere';

export interface Betting {
  /** Whether a batch may be sent now. Each round takes only one, and the last one must have ended. */
  isOpen(): boolean;
  readonly standing: Standing;
  /** The latest batch, with what is known about its bets. */
  readonly slots: readonly Slot[];
  readonly changed: Signal<void>;
  /** Reports the end of a bet that the player has placed in another window, even if that window is closed. */
  readonly endedElsewhere: Signal<LiveBet>;
  /**
   * Places a batch and follows it until all its bets are settled. `doubt` gets a warning while a bet is
   * uncertain, and '' when everything is known. In the result, a bet is null if it was not found, and still
   * active if its end was reported in unknown words.
   */
  place(batch: Batch, doubt: Warn): Promise<readonly Slot[]>;
  /** Stops polling. */
  close(): void;
}

const SOON_MS = 250;
const LATER_MS = 5000;
const MOST_PAGES = 20;
const REMEMBERED_BETS = 2000;
const REMEMBERED_ROUNDS = 500;

export function createBetting(
  game: LiveGame,
  feed: RoundFeed,
  { clock, send }: Pick<Desk, 'clock' | 'send'>,
): Betting {
  const { id, title, phases, closesMs } = game;
  const changed = new Emitter<void>();
  const endedElsewhere = new Emitter<LiveBet>();
  /** The latest state of the player's bets, from all windows. */
  const bets = new RecentMap<string, LiveBet>(REMEMBERED_BETS);
  /** The rounds in which the player has bet, or may have bet. */
  const usedRounds = new RecentMap<string, true>(REMEMBERED_ROUNDS);
  let flight: Flight | null = null;
  let slots: readonly Slot[] = [];
  let question: { readonly at: number; readonly cancel: () => void } | null = null;
  let isClosed = false;

  const openBets = () => [...bets.values()].filter(isPending);

  feed.ownBets.listen((bet) => {
    // News may arrive in the wrong order, but a bet that has ended stays ended.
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

  async function place({ currency, wagers, body }: Batch, doubt: Warn): Promise<readonly Slot[]> {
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
      answeredIn: null,
      isSearched: false,
      advice: '',
      land,
      doubt,
      doubted: null,
    };
    flight = mine;
    usedRounds.set(roundId, true);
    showSlots(mine);
    try {
      // The feed may report the end of all bets before the answer comes, and the answer may never come.
      await Promise.race([landed, followRequest(mine, body).then(() => landed)]);
    } finally {
      flight = null;
      showSlots(mine);
    }
    return slots;
  }

  /** Sends the batch and waits for the answer. Fails if nothing was placed. */
  async function followRequest(mine: Flight, body: object): Promise<void> {
    try {
      await sendBatch(mine, body);
    } catch (error) {
      if (wasNotSent(error)) {
        mine.slots = [];
        throw error;
      }
      // The feed may show that the bets were placed, whatever the answer says. But if the casino has refused
      // them because of another open bet, a similar bet in the feed is that other one.
      if (!(error instanceof NoResult && isParallelBetRefusal(error.body))) {
        claimBets(mine, bets.values(), isNear);
      }
      const fate = error instanceof NoResult ? error.fate : fateOf(error);
      if (fate !== 'uncertain') mine.slots = mine.slots.filter(({ betId }) => betId);
      if (mine.slots.length === 0) throw error;
      heed(mine, error);
    }
    review();
    askIfNeeded(SOON_MS);
  }

  /** Takes the bets from the answer, even if it also contains errors. Fails if there are none. */
  async function sendBatch(mine: Flight, request: object): Promise<void> {
    const isKnown = () => mine !== flight || !isOnTheWay();
    const { body, status } = await send(id, request, 'bet', { isKnown }).finally(() => {
      mine.answeredIn = feed.round!.id;
    });
    // Before the answer, the bets were only matched by their amounts. Now their ids are known.
    for (const slot of mine.slots) slot.betId = '';
    const data = dataOf(body);
    const answered = [data[getGame(id)!.bet.resultKey]].flat();
    const placed = answered.flatMap((one) => readLiveBet(one, game) ?? []);
    for (const bet of placed) {
      feed.follow(bet.id);
      if (!bets.has(bet.id)) note(bet);
    }
    claimBets(mine, bets.values(), (bet) => placed.some((one) => one.id === bet.id));
    // All bets in the answer belong to this request, even if the casino has rounded their amounts.
    const rounded = placed.filter((bet) => !mine.slots.some(({ betId }) => betId === bet.id));
    for (const slot of mine.slots) slot.betId ||= rounded.shift()?.id ?? '';
    if (placed.length > 0) return;
    const fate = isRefused(body, status) ? 'refused' : 'uncertain';
    throw new NoResult(fate, readRejection(body, game) || statusInWords(status), body, status);
  }

  /**
   * Whether a bet may belong to this batch. A slow request may arrive some rounds later, and the casino moves
   * late bets to the next round, which the feed may not know yet.
   */
  function isNear({ gameId, active }: LiveBet, { roundId, answeredIn }: Flight): boolean {
    if (gameId === roundId) return true;
    const sinceAnswer = answeredIn === null ? 0 : feed.roundsSince(answeredIn);
    const sinceBet = feed.roundsSince(gameId);
    if (!Number.isFinite(sinceBet)) return active && sinceAnswer === 0;
    return sinceBet < feed.roundsSince(roundId) && sinceBet >= sinceAnswer - 1;
  }

  function review(): void {
    if (!flight) return;
    claimBets(flight, bets.values(), isNear);
    showSlots(flight);
    const why = doubtOf(game, slots);
    const told = why + flight.advice;
    if (!isOnTheWay() && told !== flight.doubted) {
      flight.doubt(why, flight.advice);
      flight.doubted = told;
    }
    if (slots.every(({ bet }) => bet?.active === false)) flight.land();
  }

  /** A request may have failed because the player must first do something on the casino's site. */
  function heed(mine: Flight, error: unknown): void {
    if (needsPlayer(error)) mine.advice = explain(error);
  }

  /** Whether the answer is missing, and the feed has not shown all bets either. */
  const isOnTheWay = () => flight?.answeredIn === null && slots.some(({ bet }) => !bet);

  /** Whether a bet of the batch is missing, or has ended in unknown words. */
  const isInDoubt = () => flight !== null && slots.some(({ bet }) => !bet || isUnclear(bet));

  function showSlots(mine: Flight): void {
    slots = mine.slots.map(({ betId, ...wager }) => ({ ...wager, bet: bets.get(betId) ?? null }));
    changed.emit();
  }

  /** Whether the feed can't report all that must be known, so that the casino must be asked. */
  function isAskingNeeded(): boolean {
    const isOver = (roundId: string) =>
      feed.round?.id === roundId ? feed.round.status === phases.at(-1) : feed.roundsSince(roundId) > 0;
    const isDue = flight !== null && (flight.answeredIn !== null || isOver(flight.roundId));
    if (isDue && isInDoubt()) return true;
    return openBets().some(({ gameId }) => !feed.isLive || isOver(gameId));
  }

  /** Asks the casino after `ms`, unless an earlier question is planned. */
  function askIfNeeded(ms: number): void {
    const at = clock.now() + ms;
    if (isClosed || !isAskingNeeded() || (question && question.at <= at)) return;
    question?.cancel();
    question = { at, cancel: clock.after(ms, () => void ask()) };
  }

  async function ask(): Promise<void> {
    const mine = flight;
    const isLate = mine !== null && mine.answeredIn !== null && feed.roundsSince(mine.answeredIn) > 1;
    const before = openBets();
    const isTold = (bet: LiveBet) => bets.get(bet.id) !== bet;
    // A missing bet may be listed below many others. So all pages are read at first, and before it is given
    // up. In between, it can only appear among the latest bets.
    const pages = mine?.isSearched && !isLate ? Math.ceil(slots.length / PAGE) : MOST_PAGES;
    try {
      for (let page = 1; page <= MOST_PAGES; page++) {
        const { user } = await feed.ask(game.ownBets((page - 1) * PAGE));
        const { houseBetList: listed } = fieldsOf(user);
        const isLast = !Array.isArray(listed) || listed.length < PAGE;
        if (isLast || !isAskingNeeded()) break;
        // Each answer names the open bets. If one is not there, it has ended, and a later page says how.
        if (before.every(isTold) && (!isInDoubt() || page >= pages)) break;
      }
      if (mine) mine.isSearched = true;
      // The casino no longer lists these bets, so they must not block this window. Its own bets are given up
      // later, because they may only be missing for a moment.
      for (const bet of before) if (!isTold(bet) && (isLate || !isOurs(bet))) bets.delete(bet.id);
      review();
      if (isLate && !slots.some(({ bet }) => bet && isPending(bet))) mine.land();
    } catch (error) {
      console.error(`${id} bets failed:`, error);
      if (mine) heed(mine, error);
      review();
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
      if (isInDoubt()) return 'in doubt';
      const rounds = slots.flatMap(({ bet }) => bet?.gameId ?? []);
      if (feed.round && rounds.includes(feed.round.id)) return 'in the round';
      const hasBegun = (roundId: string) => Number.isFinite(feed.roundsSince(roundId));
      return rounds.some(hasBegun) ? 'after the round' : 'in the next round';
    },
  };
}
