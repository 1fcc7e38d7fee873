import type { Fields } from '../../../../common/json.ts';
import { findBet, readFailure, UnreadableBet } from '../../../casino/answer.ts';
import { lenientBasics, NO_RULE, type Outcome } from '../bet.ts';
import type { Desk } from '../desk.ts';
import type { Engine, GivenStake } from '../driver.ts';
import type { Game, Play } from '../game.ts';
import type { Screen } from '../screen.ts';
import { betIdLabel } from './house-bets.ts';
import { pieces } from './identifier.ts';
import { betPeriod } from './period.ts';
import { Run, type Terms, USED_UP } from './run.ts';
import type { RunScreen } from './run-screen.ts';
import { amountStakes, guidedStakes, lenientAmounts } from './stakes.ts';
import { trackResults } from './tracker.ts';

/**
 * The loop that fires at every period, whatever is still on its way. Only the bet-flow gate decides whether
 * bets overlap. A late answer acts in full, also after Stop; a failed request costs its bet, not the run.
 */
export interface IntervalGame<Choices, Result extends Outcome> extends Game<Choices, Result> {
  /** Random pieces of a bet's identifier, where two are too many. */
  readonly identifierPieces?: 1;
  /** Said at Start when the window has no access token. */
  readonly noToken?: string;
  build(screen: Screen, desk: Desk): IntervalPlay<Choices, Result>;
}

export interface IntervalPlay<Choices, Result extends Outcome> extends Play<Choices, Result> {
  /**
   * Plays an answered bet to its end, where that takes further requests, and gives it settled. Other bets may start
   * meanwhile unless what it brings decides about them, but it counts for the bet count from the beginning.
   */
  readonly finish?: (bet: Fields, stake: { readonly identifier: string }) => Promise<Fields>;
}

const NO_API_KEY = 'API Key not available.';
const NOTHING_BET = 'Nothing is bet: check the amount and your choices.';

export function runIntervalGame<Choices, Result extends Outcome>(
  game: IntervalGame<Choices, Result>,
  play: IntervalPlay<Choices, Result>,
  screen: RunScreen,
  desk: Desk,
): Engine {
  const { flow, code } = desk;
  const stakes = guidedStakes(play.stakes ?? amountStakes(desk, screen, lenientAmounts), code, desk.unit);
  const makeIdentifier = pieces(game.identifierPieces ?? 2);
  let inFlight = 0;
  const run = new Run({ desk, screen, play, stakes, pending: () => inFlight, advice: NOTHING_BET });
  const results = trackResults({
    desk,
    screen,
    label: betIdLabel,
    run,
    onHit() {
      desk.stopManager.playSound();
      run.end('Stopped on a hit.');
    },
  });

  function start(stake?: GivenStake): boolean {
    if (run.isOn) return false;
    stakes.fix(stake);
    if (!desk.params.accessToken) return refuse(game.noToken ?? NO_API_KEY);
    // A marked field speaks for itself, but not beside the end of the last run.
    screen.clearError();
    if (play.mayStart?.() === false) return false;
    const refused = stakes.begin();
    if (refused) return refuse(refused.why ?? 'Check the amount.');
    if (!play.choices()) return refuse(play.whyNot?.() ?? NOTHING_BET);
    results.begin(stake !== undefined);
    run.begin(betPeriod(desk.params), () => {
      if (run.isUsedUp) run.end(USED_UP);
      else if (run.hasRoom() && !run.isResting) void placeGameBet();
    });
    return true;
  }

  function refuse(why: string): false {
    screen.say(why, 'refusal');
    return false;
  }

  async function placeGameBet(): Promise<void> {
    if (!code.prepareNativeSnapshot() || !desk.params.accessToken || !flow.tryEnter()) return;
    const ofRun = run.number;
    let isInGate = true;
    const leaveGate = () => {
      if (isInGate) flow.leave();
      isInGate = false;
    };
    inFlight += 1;
    try {
      const choices = play.choices();
      if (!choices) return run.end(play.whyNot?.() ?? NOTHING_BET, 'error');
      const amount = stakes.next();
      if (typeof amount !== 'number') return run.end(amount.why ?? NOTHING_BET, 'error');
      const terms = run.terms();
      const stake = { amount, currency: desk.unit.currency, identifier: makeIdentifier() };
      const request = play.request(choices, stake);
      const answer = await desk.send(game.id, request);
      const answered = findBet(game.id, answer);
      if (play.finish && !terms.decides) leaveGate();
      const bet = play.finish ? await play.finish(answered, stake) : answered;
      const result = play.read(bet, lenientBasics(bet, stake), choices, answer.sent ?? request);
      if (!result) throw new UnreadableBet('it tells no result.');
      handleBetResult(result, choices, ofRun, terms);
    } catch (error) {
      handleFailure(error, ofRun);
    } finally {
      inFlight -= 1;
      leaveGate();
      run.requestEnded();
    }
  }

  function handleFailure(error: unknown, ofRun: number): void {
    const failure = readFailure(error);
    const { fate, text, needsPlayer } = failure;
    if (run.putOff(failure) || (run.callsOff && fate === 'not sent')) return;
    console.error(`${game.id} request failed:`, error);
    const isOfThisRun = ofRun === run.number;
    // The player must hear of a bet that may have been placed, however late.
    if (fate === 'uncertain') run.report.warn(text);
    else if (isOfThisRun && run.isOn) screen.say(text, 'error');
    // Only the player can pass that check; further bets would just press against it.
    if (isOfThisRun && needsPlayer) run.end(text, 'error');
    if (fate === 'uncertain') run.countUnknown(ofRun);
  }

  function handleBetResult(result: Result, choices: Choices, ofRun: number, terms: Terms): void {
    const acts = ofRun === run.number;
    const localRule = play.localRule?.(result, choices) ?? NO_RULE;
    screen.drawSoon(() => play.draw(result));
    if (run.isOn) screen.clearError();
    if (result.warning) run.report.warn(result.warning);
    const isHit = results.add(result, play.row(result), { run: ofRun, acts, localRule });
    run.settle(result, acts ? terms : null, isHit, ofRun);
  }

  screen.startClicked.listen(() => (run.isOn ? run.end('Stopped.') : start()));
  desk.unloading.listen(() => run.end(''));
  return { start, stop: () => run.end('Stopped.'), markBet: results.mark };
}
