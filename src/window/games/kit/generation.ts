import { wasNotSent } from '../../../common/fate.ts';
import { RecentMap } from '../../../common/recent.ts';
import { isParallelBetRefusal } from '../../../common/refusals.ts';
import { isPublicLabel } from '../../panels/rh-rules.ts';
import type { Desk, HouseBet } from './desk.ts';
import { type Game, type LocalRule, NO_RULE, type Outcome, type Play } from './game.ts';
import { MAX_TRACKED_BETS, publicBetLabel } from './house-bets.ts';
import { secureIdentifier } from './identifier.ts';
import { readWhole } from './numbers.ts';
import { betPeriod } from './period.ts';
import { describeFailure, findBet, strictBasics } from './reply.ts';
import type { ResultRow, RunScreen } from './run-screen.ts';
import { amountStakes, NO_RATE, profitStop, type Stakes } from './stakes.ts';
import { isHit } from './stop-rules.ts';

/**
 * The loop that numbers its runs. An answer that comes after its run only adds its row and its public
 * number; every answer is checked strictly, and the first failure stops the run and says so.
 */
export interface GenerationGame<Choices, Result extends Outcome> extends Game<Choices, Result> {
  /** The stake after a bet that the Advanced rules don't govern. */
  readonly plainStake: 'unchanged' | 'base';
  /** The choices and the amount are checked at Start too, not only before each bet. */
  readonly checksAtStart: boolean;
  readonly texts: {
    readonly noToken: string;
    readonly input: string;
    readonly request: string;
    readonly started?: string;
    readonly stopped?: string;
  };
}

/** One request on its way. */
interface Flight {
  readonly generation: number;
  readonly sequential: boolean;
  /** Sent under the Advanced rules: its result may move the stake. */
  readonly advanced: boolean;
}

interface ResultRowState {
  readonly generation: number;
  readonly row: ResultRow;
  readonly localRule: LocalRule;
  readonly effectsAllowed: boolean;
  /** This row stopped its run. */
  stopped: boolean;
}

export function runGenerationGame<Choices, Result extends Outcome>(
  game: GenerationGame<Choices, Result>,
  play: Play<Choices, Result>,
  screen: RunScreen,
  desk: Desk,
  stakes: Stakes = amountStakes(desk, screen, {
    readNumber: readWhole,
    readStep: ({ action, percent }) => {
      const growth = readWhole(percent);
      return action === 'increase' && growth >= 0
        ? { action, percent: growth }
        : { action: 'reset', percent: 0 };
    },
    typingMovesStake: true,
  }),
): void {
  const { flow, rhPanel, betLimit, stopManager } = desk;
  const inFlight = new Set<Flight>();
  const resultRecords = new RecentMap<string, ResultRowState>(MAX_TRACKED_BETS);
  const pendingHouseBets = new RecentMap<string, HouseBet>(MAX_TRACKED_BETS);
  let generation = 0;
  let endTimer: (() => void) | null = null;
  let stopHitLatched = false;

  function onStartClick(): void {
    if (endTimer) return stopRun('player', game.texts.stopped ?? '');
    if (play.mayStart?.() === false) return;
    if (!desk.params.accessToken) return screen.say(game.texts.noToken, 'error');
    const isStake = stakes.begin();
    if (game.checksAtStart && !(isStake && play.choices())) return screen.say(game.texts.input, 'error');
    generation += 1;
    stopHitLatched = false;
    betLimit.reset();
    endTimer = desk.every(betPeriod(desk.params), () => void placeGameBet());
    screen.say(game.texts.started ?? '');
    screen.showRun('running');
    play.running?.(true);
    desk.announceRunning(true);
  }

  /** Only the player's own stop gives up the run's number: nothing of that run acts any more. */
  function stopRun(by: 'player' | 'loop', why = ''): void {
    endTimer?.();
    endTimer = null;
    if (by === 'player') generation += 1;
    if (why) screen.say(why);
    screen.showRun(inFlight.size > 0 ? 'finishing' : 'idle');
    play.running?.(false);
    desk.announceRunning(false);
  }

  function stopWithMessage(message: string, ofGeneration: number): void {
    if (ofGeneration !== generation || !endTimer) return;
    stopRun('loop');
    screen.say(message, 'error');
  }

  /** No bet joins one of an older run, or one that must be alone, or comes alone where others are on their way. */
  function isRoomFor(sequential: boolean): boolean {
    if (sequential && inFlight.size > 0) return false;
    return [...inFlight].every((flight) => flight.generation === generation && !flight.sequential);
  }

  async function placeGameBet(): Promise<void> {
    if (!desk.code.prepareNativeSnapshot() || !endTimer) return;
    const sequential = flow.isAdvancedActive();
    if (!isRoomFor(sequential)) return;
    if (betLimit.isLimitReached()) return stopRun('loop', 'Bet count used up.');
    if (betLimit.getLimit() > 0 && inFlight.size >= betLimit.getCount()) return;
    const choices = play.choices();
    const amount = stakes.next();
    if (!choices || amount === 'input') return stopWithMessage(game.texts.input, generation);
    if (amount === 'rate') return stopWithMessage(NO_RATE, generation);
    if (!flow.tryEnter()) return;
    const flight = { generation, sequential, advanced: sequential && screen.advanced.isOpen() };
    inFlight.add(flight);
    try {
      const stake = { amount, currency: desk.unit.currency, identifier: secureIdentifier() };
      const request = play.request(choices, stake);
      const answer = await desk.send(game.id, request);
      if (isParallelBetRefusal(answer.body)) return;
      const bet = findBet(game.id, answer);
      if (!answer.ok) throw new Error(`The casino answered with status ${answer.status}.`);
      const basics = strictBasics(bet, stake);
      const result = basics && play.read(bet, basics, choices, request);
      if (!result) throw new Error('The answer is none to this bet.');
      const effectsAllowed = flight.generation === generation && endTimer !== null;
      handleBetResult(result, choices, flight, effectsAllowed);
      if (effectsAllowed) applyProgression(result, flight);
    } catch (error) {
      // The end of a run calls off the bets that haven't left yet.
      if (!endTimer && wasNotSent(error)) return;
      console.error(`${game.id} request failed:`, error);
      stopWithMessage(`${game.texts.request} ${describeFailure(error)}`, flight.generation);
    } finally {
      inFlight.delete(flight);
      flow.leave();
      if (!endTimer && inFlight.size === 0) screen.showRun('idle');
    }
  }

  function handleBetResult(result: Result, choices: Choices, flight: Flight, effectsAllowed: boolean): void {
    if (effectsAllowed) {
      play.draw(result);
      screen.clearError();
    }
    const look = result.look ?? result.side;
    const state: ResultRowState = {
      generation: flight.generation,
      row: screen.addRow({ betId: result.id, look, data: {}, ...play.row(result) }),
      localRule: play.localRule?.(result, choices) ?? NO_RULE,
      effectsAllowed,
      stopped: false,
    };
    desk.expectHouseBet(result.id);
    resultRecords.set(result.id, state);
    const early = pendingHouseBets.take(result.id);
    if (early) reconcileHouseBet(state, early);
    checkStopHit(state);
    if (effectsAllowed && betLimit.consume() && endTimer) {
      stopManager.playSound();
      stopRun('loop', 'Bet count used up.');
    }
  }

  /** Asked when the row comes and again when its public number does. */
  function checkStopHit(state: ResultRowState): void {
    const { row, localRule } = state;
    if (!state.effectsAllowed || state.generation !== generation) return;
    const isPublic = isPublicLabel(row.label);
    if (state.stopped) {
      if (isPublic) rhPanel.flushPendingPost(row.label, row.element);
      return;
    }
    if (stopHitLatched || !isHit(rhPanel.evaluateBetId(isPublic ? row.label : ''), localRule)) return;
    stopHitLatched = true;
    state.stopped = true;
    row.markStop();
    rhPanel.postOnHit(row.label, row.element);
    if (!endTimer) return;
    stopManager.playSound();
    stopRun('loop', 'Stopped on a hit.');
  }

  function reconcileHouseBet(state: ResultRowState, detail: HouseBet): void {
    const label = publicBetLabel(detail);
    if (!label) return;
    state.row.label = label;
    if (!state.effectsAllowed || state.generation !== generation) return;
    rhPanel.setLastBetId(label);
    checkStopHit(state);
  }

  function applyProgression(result: Result, flight: Flight): void {
    if (!endTimer || flight.generation !== generation) return;
    if (!flight.advanced || !screen.advanced.isOpen()) {
      if (game.plainStake === 'base') stakes.reset();
      return;
    }
    const reached = profitStop(desk.unit, stakes, result);
    if (reached) stopRun('loop', reached);
    else if (result.side !== 'tie') stakes.step(result.side);
  }

  screen.startClicked.listen(onStartClick);
  desk.unloading.listen(() => {
    if (endTimer) stopRun('player');
  });
  desk.houseBets.listen((detail) => {
    if (!detail.betId) return;
    const state = resultRecords.get(detail.betId);
    if (state) reconcileHouseBet(state, detail);
    else if (endTimer || inFlight.size > 0) pendingHouseBets.set(detail.betId, detail);
  });
}
