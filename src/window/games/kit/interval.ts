import { wasNotSent } from '../../../common/fate.ts';
import { RecentMap } from '../../../common/recent.ts';
import { wantsPerson } from '../../casino/check-page.ts';
import { isPublicLabel } from '../../panels/rh-rules.ts';
import type { Desk, HouseBet } from './desk.ts';
import { type Game, type LocalRule, NO_RULE, type Outcome, type Play } from './game.ts';
import { betIdLabel, MAX_TRACKED_BETS } from './house-bets.ts';
import { pieces } from './identifier.ts';
import { readLeading } from './numbers.ts';
import { betPeriod } from './period.ts';
import { describeFailure, findBet, lenientBasics } from './reply.ts';
import type { ResultRow, RunScreen } from './run-screen.ts';
import { amountStakes, NO_RATE, profitStop, type Stakes } from './stakes.ts';
import { isHit } from './stop-rules.ts';

/**
 * The loop that fires at every period, whatever is still on its way. Only the bet-flow gate decides whether
 * bets overlap. A late answer acts in full, also after Stop; a failed request costs its bet, not the run.
 */
export interface IntervalGame<Choices, Result extends Outcome> extends Game<Choices, Result> {
  /** Random pieces of a bet's identifier; 0: the casino takes none. */
  readonly identifierPieces: 0 | 1 | 2;
  /** What the player types during a run is the next stake. */
  readonly typingMovesStake: boolean;
  /** A payout that the casino left out: 0, or the amount times the multiplier. */
  readonly missingPayout: 'zero' | 'multiplied';
  /** The bet that uses up the bet count is only listed: it meets no further rule. */
  readonly lastBetEndsHandling?: boolean;
  /** The local rule is asked anew when the public number arrives, with the boxes as they stand then. */
  readonly localRuleStaysOpen?: boolean;
  /** The choices of the Start hold for the whole run. */
  readonly choicesHoldForRun?: boolean;
  readonly texts: { readonly noToken: string };
}

interface ListedBet<Choices, Result> {
  readonly row: ResultRow;
  readonly result: Result;
  readonly choices: Choices;
  readonly localRule: LocalRule;
  /** Its stop decision waits for the public number. */
  isWaiting: boolean;
}

export function runIntervalGame<Choices, Result extends Outcome>(
  game: IntervalGame<Choices, Result>,
  play: Play<Choices, Result>,
  screen: RunScreen,
  desk: Desk,
  stakes: Stakes = amountStakes(desk, screen, {
    readNumber: readLeading,
    readStep: ({ action, percent }) => ({
      action: action === 'reset' || !action ? 'reset' : 'increase',
      percent: readLeading(percent) || 0,
    }),
    typingMovesStake: game.typingMovesStake,
  }),
): void {
  const { flow, rhPanel, betLimit, stopManager } = desk;
  const makeIdentifier = pieces(game.identifierPieces);
  const rowsById = new RecentMap<string, ListedBet<Choices, Result>>(MAX_TRACKED_BETS);
  const pendingHouseBets = new RecentMap<string, HouseBet>(MAX_TRACKED_BETS);
  let endTimer: (() => void) | null = null;
  let stopHitLatched = false;
  let runChoices: Choices | null = null;
  let inFlight = 0;

  function onStartClick(): void {
    if (!desk.params.accessToken) return screen.say(game.texts.noToken, 'error');
    if (endTimer) return stopRun('Stopped.');
    if (play.mayStart?.() === false) return;
    if (!stakes.begin()) return screen.say('Check the amount.', 'error');
    runChoices = game.choicesHoldForRun ? play.choices() : null;
    if (game.choicesHoldForRun && !runChoices) return;
    stopHitLatched = false;
    for (const bet of rowsById.values()) bet.isWaiting = false;
    betLimit.reset();
    endTimer = desk.every(betPeriod(desk.params), () => {
      if (betLimit.isLimitReached()) return stopRun('Bet count used up.');
      // Never more bets than the player has allowed, however many overlap.
      if (betLimit.getLimit() === 0 || inFlight < betLimit.getCount()) void placeGameBet();
    });
    screen.say('');
    screen.showRun('running');
    play.running?.(true);
    desk.announceRunning(true);
  }

  function stopRun(why: string, tone?: 'error'): void {
    endTimer?.();
    endTimer = null;
    screen.say(why, tone);
    screen.showRun(inFlight > 0 ? 'finishing' : 'idle');
    play.running?.(false);
    desk.announceRunning(false);
  }

  async function placeGameBet(): Promise<void> {
    if (!desk.code.prepareNativeSnapshot() || !desk.params.accessToken || !flow.tryEnter()) return;
    inFlight += 1;
    try {
      const choices = runChoices ?? play.choices();
      const amount = stakes.next();
      if (amount === 'rate') return stopRun(NO_RATE, 'error');
      if (!choices || amount === 'input')
        return screen.say('Nothing is bet: check the amount and your choices.');
      const stake = { amount, currency: desk.unit.currency, identifier: makeIdentifier() };
      const request = play.request(choices, stake);
      const answer = await desk.send(game.id, request);
      const bet = findBet(game.id, answer);
      const basics = lenientBasics(bet, stake, game.missingPayout);
      const result = play.read(bet, basics, choices, request);
      if (!result) return;
      if (endTimer) screen.clearError();
      handleBetResult(result, choices);
    } catch (error) {
      // The end of a run calls off the bets that haven't left yet.
      if (!endTimer && wasNotSent(error)) return;
      console.error(`${game.id} request failed:`, error);
      if (!endTimer) return;
      // Only the player can pass that check; further bets would just press against it.
      if (wantsPerson(error)) stopRun(describeFailure(error), 'error');
      else screen.say(describeFailure(error), 'error');
    } finally {
      inFlight -= 1;
      flow.leave();
      if (!endTimer && inFlight === 0) screen.showRun('idle');
    }
  }

  function handleBetResult(result: Result, choices: Choices): void {
    play.draw(result);
    const localRule = play.localRule?.(result, choices) ?? NO_RULE;
    const look = result.look ?? result.side;
    const row = screen.addRow({ betId: result.id, look, data: {}, ...play.row(result) });
    if (betLimit.consume()) {
      stopManager.playSound();
      stopRun('Bet count used up.');
      if (game.lastBetEndsHandling) return;
    }
    const bet = { row, result, choices, localRule, isWaiting: false };
    if (result.id) {
      desk.expectHouseBet(result.id);
      rowsById.set(result.id, bet);
      const early = pendingHouseBets.take(result.id);
      if (early) reconcileHouseBet(early);
    }
    const betId = rhPanel.evaluateBetId(result.id);
    // The casino's own bet id is no public number: the rules on that one wait for the live feed.
    if (betId.enabledAny && !isPublicLabel(result.id)) bet.isWaiting = true;
    else if (isHit(betId, localRule)) return stopOnHit(row, result.id);
    const reached = profitStop(desk.unit, stakes, result);
    if (reached) stopRun(reached);
    else if (result.side !== 'tie') applyProgression(result.side);
  }

  function applyProgression(side: 'win' | 'loss'): void {
    if (desk.code.isActive()) return;
    if (flow.isAdvancedActive()) stakes.step(side);
    else stakes.reset();
  }

  /** Once a run; a second match changes nothing. */
  function stopOnHit(row: ResultRow, label: string): void {
    if (stopHitLatched) return;
    stopHitLatched = true;
    row.markStop();
    rhPanel.postOnHit(label, row.element);
    stopManager.playSound();
    stopRun('Stopped on a hit.');
  }

  function reconcileHouseBet(detail: HouseBet): void {
    const bet = rowsById.get(detail.betId);
    if (!bet) {
      pendingHouseBets.set(detail.betId, detail);
      return;
    }
    rowsById.delete(detail.betId);
    const { row, isWaiting } = bet;
    row.label = betIdLabel(detail) || row.label;
    rhPanel.setLastBetId(row.label);
    rhPanel.flushPendingPost(row.label, row.element);
    const betId = rhPanel.evaluateBetId(row.label);
    const localRule = game.localRuleStaysOpen
      ? (play.localRule?.(bet.result, bet.choices) ?? NO_RULE)
      : bet.localRule;
    if ((isWaiting || betId.enabledAny) && isHit(betId, localRule)) stopOnHit(row, row.label);
  }

  screen.startClicked.listen(onStartClick);
  desk.unloading.listen(() => {
    if (endTimer) stopRun('');
  });
  desk.houseBets.listen((detail) => {
    if (detail.betId) reconcileHouseBet(detail);
  });
}
