import { getGame } from '../../../../common/games.ts';
import { asksToSlowDown, isParallelBetRefusal } from '../../../../common/refusals.ts';
import { NO_RULE, type Outcome } from '../bet.ts';
import type { Desk } from '../desk.ts';
import type { Engine, GivenStake } from '../driver.ts';
import type { Game, Play } from '../game.ts';
import { publicBetLabel } from './house-bets.ts';
import { secureIdentifier } from './identifier.ts';
import { betPeriod } from './period.ts';
import { findBet, readFailure, strictBasics, UnreadableBet } from './reply.ts';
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

/** One request on its way. */
interface Flight {
  readonly run: number;
  readonly sequential: boolean;
  readonly terms: Terms;
}

export function runGenerationGame<Choices, Result extends Outcome>(
  game: GenerationGame<Choices, Result>,
  play: Play<Choices, Result>,
  screen: RunScreen,
  desk: Desk,
): Engine {
  const { flow, code } = desk;
  const stakes = guidedStakes(play.stakes ?? amountStakes(desk, screen, strictAmounts), code, desk.unit);
  const inFlight = new Set<Flight>();
  const run = new Run({ desk, screen, play, stakes, pending: () => inFlight.size, advice: game.advice });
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
    screen.say('');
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

  /** No bet joins one of an older run, or one that must be alone, or comes alone where others are on their way. */
  function isRoomFor(sequential: boolean): boolean {
    if (sequential && inFlight.size > 0) return false;
    return [...inFlight].every((flight) => flight.run === run.number && !flight.sequential);
  }

  async function placeGameBet(): Promise<void> {
    if (!code.prepareNativeSnapshot() || !run.isOn) return;
    const sequential = flow.needsEachResult();
    if (!isRoomFor(sequential)) return;
    if (run.isUsedUp) return run.end(USED_UP);
    if (!run.hasRoom()) return;
    const choices = play.choices();
    if (!choices) return run.end(play.whyNot?.() ?? game.advice, 'error');
    const amount = stakes.next();
    if (typeof amount !== 'number') return run.end(amount.why ?? game.advice, 'error');
    if (!flow.tryEnter()) return;
    const flight = { run: run.number, sequential, terms: run.terms() };
    inFlight.add(flight);
    try {
      const stake = { amount, currency: desk.unit.currency, identifier: secureIdentifier() };
      const request = play.request(choices, stake);
      const answer = await desk.send(game.id, request);
      if (isParallelBetRefusal(answer.body) || (code.isActive() && asksToSlowDown(answer.body))) return;
      const bet = findBet(game.id, answer);
      if (!answer.ok) throw new Error(`The casino answered with status ${answer.status}.`);
      const basics = strictBasics(bet, stake);
      if (basics && results.has(basics.id)) throw new Error('The answer is that of an earlier bet.');
      const result = basics && play.read(bet, basics, choices, answer.sent ?? request);
      if (!result) throw new UnreadableBet('it tells no result.');
      handleBetResult(result, choices, flight);
    } catch (error) {
      handleFailure(error, flight);
    } finally {
      inFlight.delete(flight);
      flow.leave();
      run.requestEnded();
    }
  }

  function handleFailure(error: unknown, flight: Flight): void {
    const { fate, text } = readFailure(error);
    if (run.callsOff && fate === 'not sent') return;
    console.error(`${game.id} request failed:`, error);
    if (fate === 'uncertain') run.addUp(null, flight.run);
    if (flight.run === run.number && run.isOn)
      run.end(`${getGame(game.id)!.title} request failed. Stopped. ${text}`, 'error');
    // The player must hear of a bet that may have been placed, however late.
    else if (fate === 'uncertain') screen.say(text, 'error');
  }

  function handleBetResult(result: Result, choices: Choices, flight: Flight): void {
    const acts = flight.run === run.number && run.isOn;
    if (acts) {
      screen.drawSoon(() => play.draw(result));
      screen.clearError();
    }
    const localRule = play.localRule?.(result, choices) ?? NO_RULE;
    results.add(result, play.row(result), { run: flight.run, acts, localRule: () => localRule });
    if (!acts) return void run.addUp(result, flight.run);
    run.count(result);
    if (run.isOn) run.follow(result, flight.terms);
  }

  screen.startClicked.listen(() => (run.isOn ? stop() : start()));
  desk.unloading.listen(stop);
  return { start, stop, markBet: results.mark };
}
