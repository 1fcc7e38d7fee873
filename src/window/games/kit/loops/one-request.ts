import { messageOf } from '../../../../common/errors.ts';
import { getGame } from '../../../../common/games.ts';
import type { Fields } from '../../../../common/json.ts';
import { isParallelBetRefusal, lacksBalance } from '../../../../common/refusals.ts';
import {
  findBet,
  isSignedOut,
  readFailure,
  statusInWords,
  toneOf,
  UnreadableBet,
} from '../../../casino/answer.ts';
import type { HouseBet } from '../../../casino/house-bets.ts';
import { type Basics, lenientBasics, NO_RULE, type Outcome, type Stake, strictBasics } from '../bet.ts';
import type { Desk } from '../desk.ts';
import type { Engine, GivenStake } from '../driver.ts';
import type { GameRecord } from '../game-record.ts';
import type { Play } from '../play.ts';
import type { Screen } from '../screen.ts';
import { betIdLabel, publicBetLabel } from './house-bets.ts';
import { pieces, secureIdentifier } from './identifier.ts';
import { betPeriod } from './period.ts';
import { AT_HIT, NO_TOKEN, Run, type Terms, USED_UP } from './run.ts';
import type { RunScreen } from './run-screen.ts';
import { amountStakes, guidedStakes, lenientAmounts, type StakeRules, strictAmounts } from './stakes.ts';
import { trackResults } from './tracker.ts';

/** A game whose bet is one request. A run sends a bet at every period, if the bet flow allows it. */
export interface OneRequestGame<Choices, Result extends Outcome> extends GameRecord {
  /** Tells the player what to check when the controls make no valid bet. Default: "Enter an amount." */
  readonly advice?: string;
  readonly makeIdentifier?: () => string;
  /** Ends the run when the player clears the picks. A waiting run would bet again at the first new pick. */
  readonly endsWithoutPicks?: true;
  readonly noToken?: string;
  /** Called once. Builds the game's controls and its stage, and returns the functions that use them. */
  build(screen: Screen, desk: Desk): OneRequestPlay<Choices, Result>;
}

export interface OneRequestPlay<Choices, Result extends Outcome> extends Play<Choices, Result> {
  /**
   * Sends the further requests that a bet of this game may need, and returns the settled bet. Other bets may
   * start before that, unless a rule needs this result. The bet count includes the bet from the beginning.
   */
  readonly finish?: (bet: Fields, stake: { readonly identifier: string }) => Promise<Fields>;
}

/** The differences between the two kinds of one-request games. */
interface Manner {
  readonly amounts: StakeRules;
  readonly makeIdentifier: () => string;
  readonly readBasics: (bet: Fields, stake: Stake) => Basics | null;
  readonly label: (bet: HouseBet) => string | null;
  readonly noToken: string;
  /**
   * True: the first failure ends the run, and an answer after the run only adds a row. False: the run goes on
   * after most failures, and a late answer still moves the stake and can be a hit.
   */
  readonly isStrict: boolean;
}

export const runIntervalGame = loop({
  amounts: lenientAmounts,
  makeIdentifier: pieces(2),
  readBasics: lenientBasics,
  label: betIdLabel,
  noToken: 'API Key not available.',
  isStrict: false,
});

export const runStrictGame = loop({
  amounts: strictAmounts,
  makeIdentifier: secureIdentifier,
  readBasics: strictBasics,
  label: publicBetLabel,
  noToken: NO_TOKEN,
  isStrict: true,
});

/** The casino has settled the bet, so an error of the game only means that its result is unknown. */
function readResult<Result>(read: () => Result): Result {
  try {
    return read();
  } catch (error) {
    throw new UnreadableBet(messageOf(error), { cause: error });
  }
}

function loop(manner: Manner) {
  const { amounts, readBasics, label, isStrict } = manner;
  return <Choices, Result extends Outcome>(
    game: OneRequestGame<Choices, Result>,
    play: OneRequestPlay<Choices, Result>,
    screen: RunScreen,
    desk: Desk,
  ): Engine => {
    const { flow, code } = desk;
    const { advice = 'Enter an amount.', makeIdentifier = manner.makeIdentifier } = game;
    const stakes = guidedStakes(play.stakes ?? amountStakes(desk, screen, amounts), code, desk.unit);
    /** The run number of each bet in flight. */
    const inFlight: number[] = [];
    const inFlightOf = (wanted: number) => inFlight.filter((ofRun) => ofRun === wanted).length;
    const run = new Run({ desk, screen, play, stakes, pending: () => inFlight.length, advice });
    const results = trackResults({
      desk,
      screen,
      label,
      run,
      onHit() {
        if (isStrict && !run.isOn) return;
        desk.stopManager.playSound();
        run.end(AT_HIT);
      },
    });

    function start(stake?: GivenStake): boolean {
      if (run.isOn) return false;
      stakes.fix(stake);
      // `mayStart` may only mark a wrong field. The last run's message would be misleading beside it.
      screen.clearError();
      if (play.mayStart?.() === false) return false;
      if (!desk.params.accessToken) return refuse(game.noToken ?? manner.noToken);
      const whyNoCount = run.whyNoCount();
      if (whyNoCount) return refuse(whyNoCount);
      const refused = stakes.begin();
      if (refused) return refuse(refused.why ?? advice);
      if (!play.choices()) return refuse(play.whyNot?.() ?? advice);
      results.begin(stake !== undefined);
      run.begin(betPeriod(desk.params), () => void placeGameBet());
      return true;
    }

    function refuse(why: string): false {
      screen.say(why, 'refusal');
      return false;
    }

    function stop(why = 'Stopped.'): void {
      if (!run.isOn) return;
      run.end(why);
      // After Stop, a late public number must not make a hit.
      if (isStrict) run.number += 1;
    }

    async function placeGameBet(): Promise<void> {
      const ofRun = run.number;
      // The bets of an older run are settled first.
      if (run.isResting || (isStrict && inFlight.some((other) => other !== ofRun))) return;
      if (run.isUsedUp) return run.end(USED_UP);
      if (!run.hasRoom(inFlightOf(ofRun)) || !code.prepareNativeSnapshot() || !flow.tryEnter()) return;
      let isInGate = true;
      const leaveGate = () => {
        if (isInGate) flow.leave();
        isInGate = false;
      };
      inFlight.push(ofRun);
      try {
        const choices = play.choices();
        if (!choices) {
          const why = play.whyNot?.() ?? advice;
          // Other runs wait: the player may be changing both ends of a range, one after the other.
          return isStrict || game.endsWithoutPicks ? run.end(why, 'error') : void refuse(why);
        }
        const amount = stakes.next();
        if (typeof amount !== 'number') return run.end(amount.why ?? advice, 'error');
        const terms = run.terms();
        const stake = { amount, currency: desk.unit.currency, identifier: makeIdentifier() };
        const request = play.request(choices, stake);
        const answer = await desk.send(game.id, request);
        const answered = findBet(game.id, answer);
        if (isStrict && !answer.ok) throw new Error(statusInWords(answer.status));
        if (play.finish && !terms.decides) leaveGate();
        const bet = play.finish ? await play.finish(answered, stake) : answered;
        const basics = readBasics(bet, stake);
        if (isStrict && basics && results.has(basics.id))
          throw new Error('The casino repeated its answer to an earlier bet.');
        const result = basics && readResult(() => play.read(bet, basics, choices, answer.sent ?? request));
        if (!result) throw new UnreadableBet('the casino’s answer has no result.');
        handleBetResult(result, choices, ofRun, terms);
      } catch (error) {
        handleFailure(error, ofRun);
      } finally {
        inFlight.splice(inFlight.indexOf(ofRun), 1);
        leaveGate();
        run.requestEnded();
      }
    }

    function handleFailure(error: unknown, ofRun: number): void {
      const failure = readFailure(error);
      const { fate, text, needsPlayer, body } = failure;
      if (run.putOff(failure) || (run.callsOff && fate === 'not sent')) return;
      if (isStrict && isParallelBetRefusal(body)) return;
      console.error(`${game.id} request failed:`, error);
      const isOfThisRun = ofRun === run.number;
      const tone = toneOf(failure);
      // The player must hear of an uncertain bet even after its run, and of a check that only he can pass.
      const isWarning = fate === 'uncertain' || needsPlayer;
      if (isWarning) run.report.warn(text, tone, fate === 'uncertain');
      else if (isOfThisRun && run.isOn) screen.say(text, tone);
      if (isOfThisRun && isStrict) {
        const why = `${getGame(game.id)!.title} request failed. Stopped.`;
        // The end of a run repeats its warnings.
        run.end(isWarning ? why : `${why} ${text}`, tone);
      }
      const hasNoMoney = fate === 'refused' && lacksBalance(body);
      const isAlone = inFlightOf(ofRun) === 1;
      // The other bets of the run may still pay, so it only pauses.
      if (isOfThisRun && hasNoMoney && !isAlone) run.rest(text);
      // Only the player can pass the casino's check, pay in money or sign in again. Until then, every bet would
      // fail, and a waiting run would bet again by itself, maybe hours later.
      else if (isOfThisRun && (hasNoMoney || needsPlayer || isSignedOut(error))) run.end(text, tone);
      // No stop rule can judge a result that can't be read, and the next one is probably no better.
      else if (isOfThisRun && error instanceof UnreadableBet) run.end(text, tone);
      if (fate === 'uncertain') run.countUnknown(1, ofRun);
    }

    function handleBetResult(result: Result, choices: Choices, ofRun: number, terms: Terms): void {
      const acts = ofRun === run.number && (run.isOn || !isStrict);
      screen.drawSoon(() => play.draw(result));
      if (run.isOn) screen.clearError();
      if (result.warning) run.report.warn(result.warning);
      const localRule = play.localRule?.(result, choices) ?? NO_RULE;
      const isHit = results.add(result, play.row(result), { run: ofRun, acts, localRule });
      run.settle(result, acts ? terms : null, isHit, ofRun);
    }

    screen.startClicked.listen(() => (run.isOn ? stop() : start()));
    desk.unloading.listen(() => stop(''));
    return { start, stop: () => stop(), markBet: results.mark };
  };
}
