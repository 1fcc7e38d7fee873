import { getGame } from '../../../../common/games.ts';
import { isParallelBetRefusal } from '../../../../common/refusals.ts';
import { findBet, readFailure, UnreadableBet } from '../../../casino/answer.ts';
import { NO_RULE, type Outcome, strictBasics } from '../bet.ts';
import type { Desk } from '../desk.ts';
import type { Engine, GivenStake } from '../driver.ts';
import type { Game, Play } from '../game.ts';
import { publicBetLabel } from './house-bets.ts';
import { secureIdentifier } from './identifier.ts';
import { betPeriod } from './period.ts';
import { NO_TOKEN, Run, type Terms, USED_UP } from './run.ts';
import type { RunScreen } from './run-screen.ts';
import { amountStakes, guidedStakes, strictAmounts } from './stakes.ts';
import { trackResults } from './tracker.ts';

/**
 * The loop that numbers its runs. An answer that comes after its run only adds its row and its public
 * number; every answer is checked strictly, and the first failure stops the run and says so.
 */
export interface GenerationGame<Choices, Result extends Outcome> extends Game<Choices, Result> {
  /** The choices are checked at Start too, not only before each bet. */
  readonly checksAtStart: boolean;
  /** What to check when no bet can be made of the controls. */
  readonly advice: string;
}

export function runGenerationGame<Choices, Result extends Outcome>(
  game: GenerationGame<Choices, Result>,
  play: Play<Choices, Result>,
  screen: RunScreen,
  desk: Desk,
): Engine {
  const { flow, code } = desk;
  const stakes = guidedStakes(play.stakes ?? amountStakes(desk, screen, strictAmounts), code, desk.unit);
  /** The runs of the bets that are on their way. */
  const inFlight: number[] = [];
  const run = new Run({ desk, screen, play, stakes, pending: () => inFlight.length, advice: game.advice });
  const results = trackResults({
    desk,
    screen,
    label: publicBetLabel,
    run,
    onHit() {
      if (!run.isOn) return;
      desk.stopManager.playSound();
      run.end('Stopped on a hit.');
    },
  });

  function start(stake?: GivenStake): boolean {
    if (run.isOn) return false;
    stakes.fix(stake);
    // A marked field speaks for itself, but not beside the end of the last run.
    screen.clearError();
    if (play.mayStart?.() === false) return false;
    if (!desk.params.accessToken) return refuse(NO_TOKEN);
    const refused = stakes.begin();
    if (refused) return refuse(refused.why ?? game.advice);
    if (game.checksAtStart && !play.choices()) return refuse(play.whyNot?.() ?? game.advice);
    results.begin(stake !== undefined);
    run.begin(betPeriod(desk.params), () => void placeGameBet());
    return true;
  }

  function refuse(why: string): false {
    screen.say(why, 'refusal');
    return false;
  }

  /** The player gives up the run's number too: nothing of that run acts any more. */
  function stop(): void {
    if (!run.isOn) return;
    run.end('Stopped.');
    run.number += 1;
  }

  async function placeGameBet(): Promise<void> {
    const ofRun = run.number;
    // What an older run has left comes to its end first.
    if (run.isResting || inFlight.some((other) => other !== ofRun)) return;
    if (run.isUsedUp) return run.end(USED_UP);
    if (!run.hasRoom() || !code.prepareNativeSnapshot() || !flow.tryEnter()) return;
    inFlight.push(ofRun);
    try {
      const choices = play.choices();
      if (!choices) return run.end(play.whyNot?.() ?? game.advice, 'error');
      const amount = stakes.next();
      if (typeof amount !== 'number') return run.end(amount.why ?? game.advice, 'error');
      const terms = run.terms();
      const stake = { amount, currency: desk.unit.currency, identifier: secureIdentifier() };
      const request = play.request(choices, stake);
      const answer = await desk.send(game.id, request);
      const bet = findBet(game.id, answer);
      if (!answer.ok) throw new Error(`The casino answered with status ${answer.status}.`);
      const basics = strictBasics(bet, stake);
      if (basics && results.has(basics.id)) throw new Error('The answer is that of an earlier bet.');
      const result = basics && play.read(bet, basics, choices, answer.sent ?? request);
      if (!result) throw new UnreadableBet('it tells no result.');
      handleBetResult(result, choices, ofRun, terms);
    } catch (error) {
      handleFailure(error, ofRun);
    } finally {
      inFlight.splice(inFlight.indexOf(ofRun), 1);
      flow.leave();
      run.requestEnded();
    }
  }

  function handleFailure(error: unknown, ofRun: number): void {
    const failure = readFailure(error);
    const { fate, text, body } = failure;
    if (run.putOff(failure) || isParallelBetRefusal(body) || (run.callsOff && fate === 'not sent')) return;
    console.error(`${game.id} request failed:`, error);
    if (ofRun === run.number) run.end(`${getGame(game.id)!.title} request failed. Stopped. ${text}`, 'error');
    // The player must hear of a bet that may have been placed, however late.
    if (fate !== 'uncertain') return;
    run.report.warn(text);
    run.countUnknown(ofRun);
  }

  function handleBetResult(result: Result, choices: Choices, ofRun: number, terms: Terms): void {
    const acts = ofRun === run.number && run.isOn;
    screen.drawSoon(() => play.draw(result));
    if (acts) screen.clearError();
    const localRule = play.localRule?.(result, choices) ?? NO_RULE;
    const isHit = results.add(result, play.row(result), { run: ofRun, acts, localRule });
    run.settle(result, acts ? terms : null, isHit, ofRun);
  }

  screen.startClicked.listen(() => (run.isOn ? stop() : start()));
  desk.unloading.listen(stop);
  return { start, stop, markBet: results.mark };
}
