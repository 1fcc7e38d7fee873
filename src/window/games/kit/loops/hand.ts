import { messageOf } from '../../../../common/errors.ts';
import { type Fields, textOf } from '../../../../common/json.ts';
import { isLateBetRefusal, isParallelBetRefusal } from '../../../../common/refusals.ts';
import {
  findBet,
  NoResult,
  readFailure,
  statusInWords,
  toneOf,
  UnreadableBet,
} from '../../../casino/answer.ts';
import { NO_RULE, type Outcome, strictBasics } from '../bet.ts';
import type { Desk } from '../desk.ts';
import type { Engine, GivenStake } from '../driver.ts';
import { type HandGame, type HandPlay, type Step, Unconfirmed, type Warn } from './hand-game.ts';
import { publicBetLabel } from './house-bets.ts';
import { secureIdentifier } from './identifier.ts';
import { KnownHand, type NewHand, type OpenHand } from './known-hand.ts';
import { betPeriod } from './period.ts';
import { AT_HIT, NO_TOKEN, Run, USED_UP } from './run.ts';
import type { Remark, RunScreen, RunState } from './run-screen.ts';
import { createSeat } from './seat.ts';
import { amountStakes, guidedStakes, strictAmounts } from './stakes.ts';
import { trackResults } from './tracker.ts';

/** The run ends after this many failed steps in a row. */
const MAX_REFUSALS = 5;
const NO_LIST = 'The casino does not say whether the hand is still open. This window asks again.';

/**
 * Plays games whose bets are hands. Each hand is opened, played on and settled before the next one opens, and
 * Stop plays an open hand to its end. If nobody knows how a hand stands, no request is sent until the casino
 * lists no open bet of the game.
 */
export function runHandGame<Choices, State, Result extends Outcome>(
  game: HandGame<Choices, State, Result>,
  play: HandPlay<Choices, State, Result>,
  screen: RunScreen,
  desk: Desk,
): Engine {
  const { flow, code } = desk;
  const stakes = guidedStakes(
    play.stakes ?? amountStakes(desk, screen, game.amounts ?? strictAmounts),
    code,
    desk.unit,
  );
  const seat = createSeat(desk, game.id);
  const known = new KnownHand<Choices, State>({
    game,
    play,
    seat,
    clock: desk.clock,
    tell,
    changed: showState,
  });
  /** The window is asking the casino something. */
  let isBusy = false;
  /** Why the run ends after the open hand. Null: it goes on. */
  let whyFinishing: string | null = null;
  /** The number of failed steps in a row. */
  let refusals = 0;
  let announced: RunState | null = null;

  const run = new Run({
    desk,
    screen,
    play,
    stakes,
    pending: () => 0,
    advice: game.advice,
    limitsAreHeard: game.limitsAreHeard,
    show: showState,
  });
  const results = trackResults({
    desk,
    screen,
    label: game.label ?? publicBetLabel,
    run,
    onHit() {
      if (!run.isOn) return;
      desk.stopManager.playSound();
      // The public number may arrive while the next hand is open, or the last one.
      if (!isFinishing()) finish(AT_HIT);
    },
  });

  /** Whether the open hand is the last one of the run. Its result then moves no stake and is no hit. */
  const isFinishing = () => whyFinishing !== null;

  function stateNow(): RunState {
    if (known.isInDoubt) return 'locked';
    if (run.isOn && !isFinishing()) return 'running';
    if (run.isOn || isBusy) return 'finishing';
    return known.hand ? 'paused' : 'idle';
  }

  function showState(): void {
    const state = stateNow();
    screen.showRun(state);
    if (state === 'idle') seat.leave();
    if (state === announced) return;
    announced = state;
    desk.announceRunning(state !== 'idle', state === 'running', state === 'locked');
  }

  /** Ends the run for this reason, or updates the reason for the end of the last one. */
  function tell(why: string, tone?: 'error'): void {
    if (run.isOn) run.end(why, tone);
    else run.report.conclude(why, tone);
  }

  function refuse(why: string): false {
    screen.say(why, 'refusal');
    return false;
  }

  function start(stake?: GivenStake): boolean {
    if (run.isOn || isBusy || known.isInDoubt) return false;
    if (!desk.params.accessToken) return refuse(NO_TOKEN);
    const whyNoCount = run.whyNoCount();
    if (whyNoCount) return refuse(whyNoCount);
    const { hand } = known;
    // An open hand keeps its stake and its choices.
    if (!hand) {
      stakes.fix(stake);
      if (play.mayStart?.() === false) return false;
      const refused = stakes.begin();
      if (refused) return refuse(refused.why ?? game.advice);
      if (!play.choices()) return refuse(play.whyNot?.() ?? game.advice);
    }
    seat.interrupt();
    whyFinishing = hand?.endsResumedRun ? 'The open hand is finished. You can start again.' : null;
    refusals = 0;
    results.begin(stake !== undefined);
    const paceMs = code.isActive() ? undefined : game.paceMs;
    run.begin(paceMs ?? betPeriod(desk.params), () => void tick(), hand !== null);
    return true;
  }

  function stop(): void {
    if (run.isOn) {
      if (isFinishing()) return;
      if (!game.hitsAfterStop) results.end();
      finish('Stopped.');
    } else if (known.hand) {
      // A refused step has ended the run but not the hand. Scripts and challenges can't press Resume.
      known.hand = { ...known.hand, endsResumedRun: true };
      start();
    }
  }

  /** Ends the run after the open hand. */
  function finish(why: string): void {
    if (!known.hand && !isBusy) return run.end(why);
    whyFinishing = why;
    const rest = known.hand ? 'Finishing the open hand.' : play.finishing?.();
    if (rest) screen.say(rest);
    showState();
  }

  async function tick(): Promise<void> {
    if (isBusy || !run.isOn || run.isResting) return;
    isBusy = true;
    try {
      if (known.hand) await playOn(known.hand);
      else if (run.isUsedUp) run.end(USED_UP);
      else await open();
    } finally {
      isBusy = false;
      if (run.isOn && whyFinishing !== null && !known.hand) run.end(whyFinishing);
      else showState();
    }
  }

  async function open(): Promise<void> {
    if (play.isOpen?.() === false || !(await code.waitForNextRound()) || !code.prepareNativeSnapshot())
      return;
    if (!seat.isTaken) await sitDown();
    // A script may have taken so long that the run has stopped or the round has closed.
    if (!run.isOn || isFinishing() || play.isOpen?.() === false) return;
    const choices = play.choices();
    if (!choices) return run.end(play.whyNot?.() ?? game.advice, 'error');
    const amount = stakes.next();
    if (typeof amount !== 'number') return run.end(amount.why ?? game.advice, 'error');
    if (!flow.tryEnter()) return;
    const identifier = (game.makeIdentifier ?? secureIdentifier)();
    const stake = { amount, currency: desk.unit.currency, identifier };
    const endsResumedRun = stakes.isFixed || game.neverResumes === true;
    try {
      await exchange({ choices, stake, terms: run.terms(), endsResumedRun }, null);
    } catch (error) {
      await openingFailed(error);
    } finally {
      flow.leave();
    }
  }

  async function playOn(open: OpenHand<Choices, State>): Promise<void> {
    let step: Step;
    try {
      step = await choose(open);
    } catch (error) {
      console.error(`${game.id} decision failed:`, error);
      return run.end(messageOf(error), 'error');
    }
    if (!flow.tryEnter({ continuation: true })) return;
    try {
      const isOpen = await known.confirm(open);
      if (isOpen === null) run.rest(NO_LIST);
      if (isOpen) await exchange(open, step);
      refusals = 0;
    } catch (error) {
      await stepFailed(error, open, step);
    } finally {
      flow.leave();
    }
  }

  async function choose(open: OpenHand<Choices, State>): Promise<Step> {
    const own = await play.decide(open, isFinishing());
    const round = code.isActive() && !isFinishing() && play.script?.describe(open);
    if (!play.script || !round) return own;
    try {
      const decision = await code.decideAction(round, play.script.action(own));
      const chosen = play.script.step(decision, open);
      // The player may have pressed Stop while the script was deciding.
      if (chosen) return isFinishing() ? own : chosen;
    } catch (error) {
      console.error(`${game.id} script decision failed:`, error);
    }
    whyFinishing = 'Code could not choose a legal action.';
    screen.say(`${whyFinishing} Finishing the current round.`, 'error');
    return own;
  }

  /** Opens a hand, or plays a step of an open one. Takes over what the answer says about it. */
  async function exchange(
    hand: NewHand<Choices> | OpenHand<Choices, State>,
    step: Step | null,
  ): Promise<void> {
    const before = 'id' in hand ? hand : null;
    const send = async () => {
      const body = step ? step.body : play.request(hand.choices, hand.stake);
      const isConfirmed = step !== null && seat.hasAsked;
      const answer = await desk.send(game.id, body, step?.verb ?? 'bet', { isConfirmed });
      const bet = findBet(game.id, answer);
      const { ok, status, body: reply } = answer;
      if (!ok) throw new NoResult('uncertain', statusInWords(status), reply, status);
      return bet;
    };
    const bet = await (play.exchange?.(hand, step, send, createWarning()) ?? send());
    const state = play.follow(bet, hand, before?.state ?? null, step);
    const id = textOf(bet.id);
    if (state === null || !id || (before ? before.id !== id : results.has(id))) {
      throw new Error('The casino’s answer does not fit this hand.');
    }
    const now = { ...hand, id, state };
    known.hand = now;
    seat.hear();
    screen.clearError();
    if (bet.active === false) settle(now, bet);
    else screen.drawSoon(() => play.show(state));
  }

  function createWarning(): Warn {
    let shown: Remark | null = null;
    return (why, advice = '') => {
      if (!why && !advice) return screen.clearError(shown);
      if (advice) {
        whyFinishing ??= 'Stopped.';
        // The end of the run repeats the advice.
        run.report.warn(advice, 'visit', false);
        showState();
      }
      const doubt = (isFinishing() && play.finishing?.()) || why;
      screen.say(`${doubt} ${advice}`.trim(), advice ? 'visit' : 'error');
      shown = screen.said;
    };
  }

  function settle(closed: OpenHand<Choices, State>, bet: Fields): void {
    const basics = strictBasics(bet, closed.stake);
    const result = basics && play.settle(basics, closed, bet);
    if (!result) throw new UnreadableBet('the casino’s answer does not add up.');
    known.hand = null;
    const acts = run.isOn && !isFinishing();
    screen.drawSoon(() => {
      play.show(closed.state);
      play.draw(result);
    });
    const localRule = play.localRule?.(result, closed.choices) ?? NO_RULE;
    const listing = { run: run.number, acts, localRule };
    const hits = (result.parts ?? [result]).filter((part) =>
      results.add(part, play.row(part as Result), listing),
    );
    if (result.warning) run.report.warn(result.warning);
    run.settle(result, acts ? closed.terms : null, hits.length > 0);
  }

  async function openingFailed(error: unknown): Promise<void> {
    const failure = readFailure(error);
    const { fate, text, body } = failure;
    // A bet that Stop has called off is no failure.
    if (run.putOff(failure) || (fate === 'not sent' && isFinishing())) return;
    // The bet was too late for its round. The run goes on with the next round.
    const isLate = fate === 'not sent' || isLateBetRefusal(body);
    if (isLate && play.isOpen?.() === false) return screen.say(text, toneOf(failure));
    if (fate === 'uncertain') {
      console.error(`${game.id} request failed:`, error);
      run.countUnknown(error instanceof Unconfirmed ? error.bets : 1);
      return known.beginDoubt(text, error);
    }
    // A hand may still be open, whatever reason the casino gives for the refusal.
    if (fate === 'refused' && (await seat.isEmpty()) === false) {
      return known.beginDoubt(`You still have an open bet in this game. ${text}`);
    }
    if (!isParallelBetRefusal(body)) run.end(text, toneOf(failure));
  }

  async function stepFailed(error: unknown, open: OpenHand<Choices, State>, step: Step): Promise<void> {
    const failure = readFailure(error, step.name);
    const { fate, text, body, needsPlayer } = failure;
    seat.interrupt();
    if (run.putOff(failure)) return;
    console.error(`${game.id} request failed:`, error);
    if (fate === 'uncertain') {
      run.countUnknown(1);
      return known.beginDoubt(text, error);
    }
    refusals += 1;
    const mayRepeat = fate === 'not sent' || isParallelBetRefusal(body);
    const refusal = { ...failure, hand: open, step, isLast: isFinishing() };
    const answer = mayRepeat ? 'retry' : play.refused?.(refusal) || text;
    const why = answer === 'retry' ? text : answer;
    // After Stop, the hand must still be played to its end, so any refused step is tried again. But if only the
    // player can help, the run ends, and he can resume it afterwards.
    if (!needsPlayer && refusals < MAX_REFUSALS && (answer === 'retry' || isFinishing())) {
      return screen.say(why, toneOf(failure));
    }
    // The player may have finished the hand on the casino's site.
    const isGone = fate === 'refused' && (await known.confirm(open).catch(() => null)) === false;
    if (!isGone) run.end(why, toneOf(failure));
  }

  /** Claims the game for this window, and takes over the hand that an earlier window has left open. */
  async function sitDown(): Promise<void> {
    const refused = await seat.take();
    if (refused) return run.end(refused, 'error');
    await known.inherit();
  }

  /** When the window opens, looks for a hand that an earlier window has left open. */
  async function lookAround(): Promise<void> {
    if (!play.leftOpen?.()) return;
    isBusy = true;
    showState();
    await sitDown();
    isBusy = false;
    showState();
  }

  screen.startClicked.listen(() => (run.isOn ? stop() : start()));
  desk.unloading.listen(() => {
    run.end('');
    seat.leave();
  });
  showState();
  void lookAround();
  return { start, stop, markBet: results.mark };
}
