import { goesOn, readBetRequest, readBody } from '../bet-request.ts';
import { getGame } from '../games.ts';
import type { Fields } from '../json.ts';
import { RecentMap } from '../recent.ts';
import { isRefused } from '../refusals.ts';
import {
  findResponse,
  hasSpinsLeft,
  isBetId,
  isPresent,
  normalizeCurrency,
  parseSettled,
} from '../replies.ts';
import { createLiveBets, type ReplyFate, readPlacements } from './live-bets.ts';
import { createStore, type StoreOptions } from './store.ts';

/** Identifies a captured request. The same object must be passed to `observe`. */
export interface LiveStatsCaptureToken {
  readonly epoch: number;
  readonly game: string;
  readonly currency: string;
  readonly operation: string;
}

export interface LiveStatsChange {
  readonly type: 'record' | 'reset' | 'currency';
  readonly epoch: number;
  readonly revision: number;
  readonly currency: string;
}

export interface SessionOptions extends StoreOptions {
  readonly onChange?: (change: LiveStatsChange) => void;
}

/** An open hand. Its bet counts for the game, epoch and currency in which it began. */
interface OpenRound extends Pick<LiveStatsCaptureToken, 'game' | 'epoch' | 'currency'> {
  /** False if the casino calls the hand over. A samurai hand may still have spins left then. */
  readonly isActive: boolean;
  /** The answer to a step was lost. The hand counts as unknown until the live feed reports its end. */
  readonly isLost: boolean;
}

const MAX_OPEN_ROUNDS = 128;

/** Reads all casino requests and their answers, and counts each bet once, when it is settled. */
export function createSession({ onChange, ...options }: SessionOptions = {}) {
  const store = createStore(options);
  /** Requests without an answer. */
  const awaited = new WeakSet<object>();
  /** By the id of the bet. */
  const openRounds = new RecentMap<string, OpenRound>(MAX_OPEN_ROUNDS);
  const liveBets = (game: 'crash' | 'slide') =>
    createLiveBets(game, record, (placement, change) => countUnknown({ ...placement, game }, change));
  const crash = liveBets('crash');
  const slide = liveBets('slide');

  function announce(type: LiveStatsChange['type']): void {
    try {
      onChange?.({
        type,
        epoch: store.getEpoch(),
        revision: store.getRevision(),
        currency: store.getCurrency(),
      });
    } catch {
      // The change stays valid if its listener fails.
    }
  }

  function record(...bet: Parameters<typeof store.record>): boolean {
    const isCounted = store.record(...bet);
    if (isCounted) announce('record');
    return isCounted;
  }

  function forgetEarlyFinals(): void {
    crash.forgetEarlyFinals();
    slide.forgetEarlyFinals();
  }

  /**
   * Called before a request is sent. Null: it is no bet. `follower`: the window that will report the result
   * of a crash or slide bet.
   */
  function capture(request: unknown, follower?: object): LiveStatsCaptureToken | null {
    const bet = readBetRequest(request);
    if (!bet) return null;
    const named = bet.variables.currency;
    const currency = isPresent(named) ? normalizeCurrency(named) : store.getCurrency();
    if (!currency) return null;
    const { game, operation } = bet;
    const token = Object.freeze({ epoch: store.getEpoch(), game: game.id, currency, operation });
    if (game.course === 'live') {
      const placements = readPlacements(bet, { epoch: token.epoch, currency, follower });
      if (!placements) return null;
      (game.id === 'slide' ? slide : crash).place(token, placements);
    }
    awaited.add(token);
    return token;
  }

  /** Called once with the answer, or with an empty one if it was lost. Returns true if a bet was counted. */
  function observe(token: LiveStatsCaptureToken, body: unknown, reply: ReplyFate = {}): boolean {
    if (!awaited.delete(token)) return false;
    const answer = readBody(body) ?? {};
    if (token.game === 'slide') return slide.observe(token, answer, reply);
    if (token.game === 'crash') return crash.observe(token, answer, reply);
    return observeRound(token, answer, reply);
  }

  /** `change`: -1 if the outcome is now known. */
  function countUnknown(
    { game, currency, epoch }: Pick<LiveStatsCaptureToken, 'game' | 'currency' | 'epoch'>,
    change: 1 | -1 = 1,
  ): void {
    const { id, title: label } = getGame(game)!;
    if (store.recordUnknown({ id, label }, currency, epoch, change)) announce('record');
  }

  /**
   * Marks the hand of a step whose answer was lost. The step doesn't name its hand, so this takes the latest
   * one of the game. Only the live feed can report how it ends.
   */
  function loseRound(game: string): OpenRound | undefined {
    const [id, round] = [...openRounds].findLast(([, one]) => one.game === game && !one.isLost) ?? [];
    if (id && round) openRounds.set(id, { ...round, isLost: true });
    return round;
  }

  function observeRound(token: LiveStatsCaptureToken, answer: Fields, { ok, status }: ReplyFate): boolean {
    const { game } = token;
    const bet = findResponse(answer, { game, ok, status })?.bet;
    const isStep = goesOn(token);
    if (!bet || !isBetId(bet.id)) {
      if (isRefused(answer, status)) return false;
      const round = isStep ? loseRound(game) : token;
      if (round) countUnknown(round);
      return false;
    }
    const { id } = bet;
    const opening = openRounds.get(id);
    if (isStep && (!opening || opening.isLost)) return false;
    const { epoch, currency } = opening ?? token;
    const isActive = bet.active === true;
    if (isActive || (game === 'samurai' && hasSpinsLeft(bet))) {
      openRounds.set(id, { game, epoch, currency, isActive, isLost: false });
      return false;
    }
    if (bet.active === false) openRounds.delete(id);
    const settled = parseSettled(answer, { game, currency, ok, status });
    return settled !== null && record(settled, epoch);
  }

  /** Counts a hand that the live feed reports as settled. It may have ended on the casino's site. */
  function settleRound(bet: Fields): boolean {
    const round = openRounds.get(String(bet.id));
    const settled = round?.isActive && parseSettled(bet, { game: round.game, currency: round.currency });
    if (!settled) return false;
    openRounds.delete(settled.id);
    if (round.isLost) countUnknown(round, -1);
    return record(settled, round.epoch);
  }

  return {
    capture,
    observe,
    /** Counts a result that the game's page reports. Returns true if the bet was counted. */
    settlePendingCrash: (bet: unknown, follower?: object) => crash.settle(readBody(bet) ?? {}, follower),
    settlePendingSlide: (bet: unknown, follower?: object) => slide.settle(readBody(bet) ?? {}, follower),
    /** Counts a settled bet that the casino reports to everybody. Returns true if it was counted. */
    hearEnd: (bet: Fields) => crash.settleById(bet) || slide.settleById(bet) || settleRound(bet),
    /** The window stops following its bets. */
    abandon(follower: object): void {
      crash.abandon(follower);
      slide.abandon(follower);
    },
    setCurrency(value: unknown): boolean {
      const hasChanged = store.setCurrency(value);
      if (hasChanged) {
        forgetEarlyFinals();
        announce('currency');
      }
      return hasChanged;
    },
    reset(): number {
      forgetEarlyFinals();
      const epoch = store.reset();
      announce('reset');
      return epoch;
    },
    snapshot: store.snapshot,
    point: store.point,
    getEpoch: store.getEpoch,
    getCurrency: store.getCurrency,
    diagnostics() {
      const [ofCrash, ofSlide] = [crash.diagnostics(), slide.diagnostics()];
      return {
        ...store.diagnostics(),
        pending: openRounds.size + ofCrash.confirmed + ofSlide.confirmed,
        maxPending: MAX_OPEN_ROUNDS,
        crashFlights: ofCrash.flights,
        earlyCrashFinals: ofCrash.earlyFinals,
        settledCrashIds: ofCrash.settledIds,
        slideFlights: ofSlide.flights,
        earlySlideFinals: ofSlide.earlyFinals,
        settledSlideIds: ofSlide.settledIds,
      };
    },
  };
}
