import { asSentence, messageOf } from '../../../../common/errors.ts';
import { type Fields, textOf } from '../../../../common/json.ts';
import { isLateBetRefusal, isParallelBetRefusal } from '../../../../common/refusals.ts';
import {
  type ErrorTone,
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
import { type Hand, type HandGame, type HandPlay, type Opened, type Step, Unconfirmed } from './hand-game.ts';
import { publicBetLabel } from './house-bets.ts';
import { secureIdentifier } from './identifier.ts';
import { betPeriod } from './period.ts';
import { NO_TOKEN, Run, type Terms, USED_UP } from './run.ts';
import type { Remark, RunScreen } from './run-screen.ts';
import { createSeat } from './seat.ts';
import { amountStakes, guidedStakes, strictAmounts } from './stakes.ts';
import { trackResults } from './tracker.ts';

/** The run ends after this many failed steps in a row. */
const MAX_REFUSALS = 5;
const RECHECK_MS = 5000;
const NONE_OPEN =
  'You have no open bet in this game now. Check your bets on the casino’s site to see how the last one ended. You can start again.';
const ANOTHER_OPEN = 'You have another open hand in this game, which this window cannot continue.';
const NO_LIST = 'The casino does not say whether the hand is still open. This window asks again.';
const ADVICE = 'Finish any open hand on the casino’s site, then you can start again.';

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
  let hand: Hand<Choices, State> | null = null;
  let isBusy = false;
  /** Nobody knows how the last hand stands. */
  let isInDoubt = false;
  let refusals = 0;
  /** The run ends after the open hand. The result of this hand moves no stake and is no hit. */
  let isFinishing = false;
  let whyFinishing = '';
  /** An earlier window, a challenge or a script left this hand open. The run that resumes it ends with it. */
  let isInherited = false;
  /** A challenge, not the player, named the stakes of the last run. */
  let isGuided = false;
  let terms: Terms | null = null;

  const { advice, limitsAreHeard } = game;
  const run = new Run({
    desk,
    screen,
    play,
    stakes,
    pending: () => 0,
    advice,
    limitsAreHeard,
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
      // The public number may arrive while the next hand is open.
      finish('Stopped on a hit.');
    },
  });

  function showState(): void {
    if (isInDoubt) screen.showRun('locked');
    else if (run.isOn) screen.showRun(isFinishing ? 'finishing' : 'running');
    else screen.showRun(isBusy ? 'finishing' : hand ? 'paused' : 'idle');
    const isPlaying = run.isOn || isBusy || hand !== null || isInDoubt;
    if (!isPlaying) seat.leave();
    desk.announceRunning(isPlaying, run.isOn && !isFinishing, isInDoubt);
  }

  /** Ends the run for this reason, or updates the reason for the end of the last one. */
  function tell(why: string, tone?: ErrorTone): void {
    if (run.isOn) end(why, tone);
    else run.report.conclude(why, tone);
  }

  function end(why: string, tone?: ErrorTone): void {
    isFinishing = false;
    run.end(why, tone);
  }

  function refuse(why: string): false {
    screen.say(why, 'refusal');
    return false;
  }

  function start(stake?: GivenStake): boolean {
    if (run.isOn || isBusy || isInDoubt) return false;
    if (!desk.params.accessToken) return refuse(NO_TOKEN);
    // An open hand keeps its stake and its choices.
    if (hand) isInherited ||= isGuided;
    else {
      isGuided = stake !== undefined;
      stakes.fix(stake);
      if (play.mayStart?.() === false) return false;
      const refused = stakes.begin();
      if (refused) return refuse(refused.why ?? game.advice);
      if (!play.choices()) return refuse(play.whyNot?.() ?? game.advice);
    }
    seat.interrupt();
    isFinishing = isInherited;
    whyFinishing = 'The open hand is finished. You can start again.';
    refusals = 0;
    results.begin(stake !== undefined);
    const paceMs = code.isActive() ? undefined : game.paceMs;
    run.begin(paceMs ?? betPeriod(desk.params), () => void tick(), hand !== null);
    return true;
  }

  function stop(): void {
    if (run.isOn) {
      if (!isFinishing) finish('Stopped.');
    } else if (hand) {
      // A refused step has ended the run but not the hand. Scripts and challenges can't press Resume.
      isInherited = true;
      start();
    }
  }

  /** Ends the run after the open hand. */
  function finish(why: string): void {
    if (!hand && !isBusy) return end(why);
    isFinishing = true;
    whyFinishing = why;
    if (hand) screen.say('Finishing the open hand.');
    showState();
  }

  async function tick(): Promise<void> {
    if (isBusy || !run.isOn || isInDoubt || run.isResting) return;
    isBusy = true;
    try {
      if (hand) await playOn(hand);
      else if (isFinishing) end(whyFinishing);
      else if (run.isUsedUp) end(USED_UP);
      else await open();
    } finally {
      isBusy = false;
      if (run.isOn && isFinishing && !hand && !isInDoubt) end(whyFinishing);
      else showState();
    }
  }

  async function open(): Promise<void> {
    if (play.isOpen?.() === false || !(await code.waitForNextRound()) || !code.prepareNativeSnapshot())
      return;
    if (!seat.isTaken) await sitDown();
    // A script may have taken so long that the run has stopped or the round has closed.
    if (!run.isOn || isFinishing || play.isOpen?.() === false) return;
    const choices = play.choices();
    if (!choices) return end(play.whyNot?.() ?? game.advice, 'error');
    const amount = stakes.next();
    if (typeof amount !== 'number') return end(amount.why ?? game.advice, 'error');
    if (!flow.tryEnter()) return;
    const identifier = (game.makeIdentifier ?? secureIdentifier)();
    const stake = { amount, currency: desk.unit.currency, identifier };
    terms = run.terms();
    try {
      await exchange({ choices, stake }, null);
    } catch (error) {
      await openingFailed(error);
    } finally {
      flow.leave();
    }
  }

  async function playOn(open: Hand<Choices, State>): Promise<void> {
    let step: Step;
    try {
      step = await choose(open);
    } catch (error) {
      console.error(`${game.id} decision failed:`, error);
      return end(messageOf(error), 'error');
    }
    if (!flow.tryEnter({ continuation: true })) return;
    try {
      const isOpen = await isStillOpen(open);
      if (isOpen === null) run.rest(NO_LIST);
      if (isOpen) await exchange(open, step);
      refusals = 0;
    } catch (error) {
      await stepFailed(error, open, step);
    } finally {
      flow.leave();
    }
  }

  /** Whether a step would play this hand. If not, the hand is given up. Null: the casino doesn't say. */
  async function isStillOpen({ id }: Hand<Choices, State>): Promise<boolean | null> {
    const found = await seat.find(id);
    if (found === 'none') forget(NONE_OPEN);
    if (found === 'another') beginDoubt(ANOTHER_OPEN);
    return found === 'unknown' ? null : found === 'ours';
  }

  async function choose(open: Hand<Choices, State>): Promise<Step> {
    const own = await play.decide(open, isFinishing);
    const round = code.isActive() && !isFinishing && play.script?.describe(open);
    if (!play.script || !round) return own;
    try {
      const decision = await code.decideAction(round, play.script.action(own));
      const chosen = play.script.step(decision, open);
      if (chosen) return isFinishing ? own : chosen;
    } catch (error) {
      console.error(`${game.id} script decision failed:`, error);
    }
    isFinishing = true;
    whyFinishing = 'Code could not choose a legal action.';
    screen.say(`${whyFinishing} Finishing the current round.`, 'error');
    return own;
  }

  /** The last warning about the bet. It disappears as soon as the casino has confirmed the bet. */
  let doubted: Remark | null = null;
  const tellDoubt = (why: string) => {
    if (!why) return screen.clearError(doubted);
    screen.say(why, 'error');
    doubted = screen.said;
  };

  async function exchange(opened: Opened<Choices>, step: Step | null): Promise<void> {
    const before = step ? hand : null;
    const send = async () => {
      const body = step ? step.body : play.request(opened.choices, opened.stake);
      const isConfirmed = step !== null && seat.hasAsked;
      const answer = await desk.send(game.id, body, step?.verb ?? 'bet', { isConfirmed });
      const bet = findBet(game.id, answer);
      const { ok, status, body: reply } = answer;
      if (!ok) throw new NoResult('uncertain', statusInWords(status), reply, status);
      return bet;
    };
    const bet = await (play.exchange?.(opened, step, send, tellDoubt) ?? send());
    const state = play.follow(bet, opened, before?.state ?? null, step);
    const id = textOf(bet.id);
    if (state === null || !id || (before ? before.id !== id : results.has(id))) {
      throw new Error('The casino’s answer does not fit this hand.');
    }
    hand = { ...opened, id, state };
    seat.hear();
    screen.clearError();
    if (bet.active === false) settle(hand, bet);
    else screen.drawSoon(() => play.show(state));
  }

  function settle(closed: Hand<Choices, State>, bet: Fields): void {
    const basics = strictBasics(bet, closed.stake);
    const result = basics && play.settle(basics, closed, bet);
    if (!result) throw new UnreadableBet('the casino’s answer does not add up.');
    hand = null;
    isInherited = false;
    const acts = run.isOn && !isFinishing;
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
    run.settle(result, acts ? terms : null, hits.length > 0);
  }

  async function openingFailed(error: unknown): Promise<void> {
    const failure = readFailure(error);
    const { fate, text, body } = failure;
    // A bet that Stop has called off is no failure.
    if (run.putOff(failure) || (fate === 'not sent' && isFinishing)) return;
    // The bet was too late for its round. The run goes on with the next round.
    const isLate = fate === 'not sent' || isLateBetRefusal(body);
    if (isLate && play.isOpen?.() === false) return screen.say(text, toneOf(failure));
    if (fate === 'uncertain') {
      console.error(`${game.id} request failed:`, error);
      run.countUnknown();
      return beginDoubt(text, error);
    }
    // A hand may still be open, whatever reason the casino gives for the refusal.
    if (fate === 'refused' && (await seat.isEmpty()) === false) {
      return beginDoubt(`You still have an open bet in this game. ${text}`);
    }
    if (!isParallelBetRefusal(body)) end(text, toneOf(failure));
  }

  async function stepFailed(error: unknown, open: Hand<Choices, State>, step: Step): Promise<void> {
    const failure = readFailure(error, step.name);
    const { fate, text, body } = failure;
    seat.interrupt();
    if (run.putOff(failure)) return;
    console.error(`${game.id} request failed:`, error);
    if (fate === 'uncertain') {
      run.countUnknown();
      return beginDoubt(text, error);
    }
    refusals += 1;
    const mayRepeat = fate === 'not sent' || isParallelBetRefusal(body);
    const refusal = { ...failure, hand: open, step, isLast: isFinishing };
    const answer = mayRepeat ? 'retry' : play.refused?.(refusal) || text;
    const why = answer === 'retry' ? text : answer;
    // After Stop, the hand must still be played to its end, so any refused step is tried again.
    if (refusals < MAX_REFUSALS && (answer === 'retry' || isFinishing))
      return screen.say(why, toneOf(failure));
    // The player may have finished the hand on the casino's site.
    const isGone = fate === 'refused' && (await isStillOpen(open).catch(() => null)) === false;
    if (!isGone) end(why, toneOf(failure));
  }

  /** Locks the game until the casino lists no open bet of it, or the player says that the hand is settled. */
  function beginDoubt(why: string, error?: unknown): void {
    isInDoubt = true;
    tell(error instanceof Unconfirmed ? error.message : `${asSentence(why)} ${ADVICE}`, 'error');
    play.doubt?.(() => endDoubt('You can start again.'));
    showState();
    recheckSoon();
  }

  function recheckSoon(): void {
    desk.clock.after(RECHECK_MS, () => void recheck());
  }

  async function recheck(): Promise<void> {
    if (!isInDoubt) return;
    if (await seat.isEmpty()) endDoubt(NONE_OPEN);
    else recheckSoon();
  }

  function endDoubt(why: string): void {
    if (!isInDoubt) return;
    isInDoubt = false;
    play.doubt?.(null);
    forget(why);
  }

  function forget(why: string): void {
    hand = null;
    isInherited = false;
    play.show(null);
    tell(why);
    showState();
  }

  /** Claims the game for this window, and takes over the hand that an earlier window has left open. */
  async function sitDown(): Promise<void> {
    const refused = await seat.take();
    if (refused) return end(refused, 'error');
    const left = play.leftOpen?.();
    if (!left) return;
    if (left === 'unknown') {
      if (await seat.isEmpty()) return forget(NONE_OPEN);
      return beginDoubt('A hand was open when its window closed.');
    }
    hand = left;
    isInherited = true;
    play.show(hand.state);
    const isOpen = await isStillOpen(hand).catch(() => null);
    if (isOpen) tell('A hand is still open. Press Resume to finish it.');
    if (isOpen === null) tell('A hand may still be open. Press Resume to check, and to finish it.');
  }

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
