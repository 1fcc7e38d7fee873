import { asSentence, messageOf } from '../../../../common/errors.ts';
import { type Fields, textOf } from '../../../../common/json.ts';
import { isLateBetRefusal, isParallelBetRefusal } from '../../../../common/refusals.ts';
import { findBet, NoResult, readFailure, UnreadableBet } from '../../../casino/answer.ts';
import { NO_RULE, type Outcome, strictBasics } from '../bet.ts';
import type { Desk } from '../desk.ts';
import type { Engine, GivenStake } from '../driver.ts';
import { type Hand, type HandGame, type HandPlay, type Opened, type Step, Unconfirmed } from './hand-game.ts';
import { publicBetLabel } from './house-bets.ts';
import { secureIdentifier } from './identifier.ts';
import { betPeriod } from './period.ts';
import { NO_TOKEN, Run, type Terms, USED_UP } from './run.ts';
import type { RunScreen } from './run-screen.ts';
import { createSeat } from './seat.ts';
import { amountStakes, guidedStakes, strictAmounts } from './stakes.ts';
import { trackResults } from './tracker.ts';

/** So many refused steps of one hand, one after another, are no accident. */
const MAX_REFUSALS = 5;
const RECHECK_MS = 5000;
const NONE_OPEN =
  'The casino lists no open bet any more, and your bets there tell what became of the last one. You can start again.';
const ANOTHER_OPEN = 'Another hand of yours is open at the casino, and this window plays only its own.';
const NO_LIST = 'The casino doesn’t say whether the hand is still open. It is asked again.';
const ADVICE = 'Finish the hand on the casino’s site, then you can start again.';

/**
 * The runner of games in which several requests make one bet, one after another: a hand is opened, continued
 * and settled before the next one opens. Stop plays an open hand to its end. A hand of which nobody knows how
 * it stands is never played on, and no other opens, until the casino's own list shows it settled.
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
  /** No further hand is wanted, and what the open one brings changes nothing. */
  let isFinishing = false;
  let whyFinishing = '';
  /** The hand is an earlier window's, or another run's: it is played to its end, and the run with it. */
  let isInherited = false;
  /** The last run had its stake from elsewhere, not from the player's own amount. */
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
      // A public number may come late, in the middle of the next hand.
      finish('Stopped on a hit.');
    },
  });

  function showState(): void {
    if (isInDoubt) screen.showRun('locked');
    else if (run.isOn) screen.showRun(isFinishing ? 'finishing' : 'running');
    else screen.showRun(isBusy ? 'finishing' : hand ? 'paused' : 'idle');
    const isPlaying = run.isOn || isBusy || hand !== null || isInDoubt;
    if (!isPlaying) seat.leave();
    desk.announceRunning(isPlaying, run.isOn && !isFinishing);
  }

  /** Says why nothing more is played. */
  function tell(why: string, tone?: 'error'): void {
    if (run.isOn) end(why, tone);
    else run.report.conclude(why, tone);
  }

  function end(why: string, tone?: 'error'): void {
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
    // An open hand is played on with the stake and the choices that it was opened with.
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
    whyFinishing = 'The open hand is settled. You can start again.';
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
      // A refusal has left it open. Whoever drives the game can't press Resume.
      isInherited = true;
      start();
    }
  }

  /** Ends the run once no hand is open. */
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
    // A script takes its time, and a round does not wait for it.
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

  /** Gives up a hand that the next step would not play. Null: nobody knows. */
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

  /** A round may last for long after the bet is known to be in it. */
  let doubted = '';
  const tellDoubt = (why: string) => {
    if (why) screen.say(why, 'error');
    else screen.clearError(doubted);
    doubted = why;
  };

  /** Sends one request of a hand and takes over what it comes to. */
  async function exchange(opened: Opened<Choices>, step: Step | null): Promise<void> {
    const before = step ? hand : null;
    const send = async () => {
      const body = step ? step.body : play.request(opened.choices, opened.stake);
      const isConfirmed = step !== null && seat.hasAsked;
      const answer = await desk.send(game.id, body, step?.verb ?? 'bet', { isConfirmed });
      const bet = findBet(game.id, answer);
      const { ok, status, body: reply } = answer;
      if (!ok) throw new NoResult('uncertain', `The casino answered with status ${status}.`, reply, status);
      return bet;
    };
    const bet = await (play.exchange?.(opened, step, send, tellDoubt) ?? send());
    const state = play.follow(bet, opened, before?.state ?? null, step);
    const id = textOf(bet.id);
    if (state === null || !id || (before ? before.id !== id : results.has(id))) {
      throw new Error('The answer does not follow from the hand.');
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
    if (!result) throw new UnreadableBet('it does not add up.');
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
    // Stop has called it off.
    if (run.putOff(failure) || (fate === 'not sent' && isFinishing)) return;
    // A round has closed before the bet could leave, or before it was there. The next one takes it.
    const isLate = fate === 'not sent' || isLateBetRefusal(body);
    if (isLate && play.isOpen?.() === false) return screen.say(text, 'error');
    if (fate === 'uncertain') {
      console.error(`${game.id} request failed:`, error);
      run.countUnknown();
      return beginDoubt(text, error);
    }
    // A refusal may mean, in whatever words, that a hand is still open.
    if (fate === 'refused' && (await seat.isEmpty()) === false) {
      return beginDoubt(`A bet of this game is still open at the casino. ${text}`);
    }
    if (!isParallelBetRefusal(body)) end(text, 'error');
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
    // Whoever has asked for the end of the run gets its last hand played to the end.
    if (refusals < MAX_REFUSALS && (answer === 'retry' || isFinishing)) return screen.say(why, 'error');
    // The player may have finished it on the casino's site.
    const isGone = fate === 'refused' && (await isStillOpen(open).catch(() => null)) === false;
    if (!isGone) end(why, 'error');
  }

  /** Nothing more is bet until the casino's list of open bets ends the doubt. */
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

  /** The casino has no open hand, so there is nothing to play on. */
  function forget(why: string): void {
    hand = null;
    isInherited = false;
    play.show(null);
    tell(why);
    showState();
  }

  /** One window of a player has the game at a time, and the hand that an earlier one may have left. */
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
    if (isOpen) tell('A hand is still open. Resume plays it to its end.');
    if (isOpen === null) tell('A hand may still be open. Resume asks the casino, and plays it to its end.');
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
