import { meaningOf } from '../../../common/challenges/ends.ts';
import type { ChallengePlan } from '../../../common/challenges/run.ts';
import { exceedsLimit } from '../../../common/challenges/stake.ts';
import { accountOf } from '../../../common/session.ts';
import { watchChannel } from '../monitor.ts';
import { followSwitches, isPostingOn } from '../switches.ts';
import { describeEnd, describeLost, describeTooMuch } from '../texts.ts';
import { lossesOf } from './losses.ts';
import { describeStake } from './prepare.ts';
import type { ChallengeRun, ChallengeRunOptions } from './run.ts';
import { type ChallengeTable, type ChallengeWindow, openTable } from './table.ts';

/** Plays a challenge in the game that has just been loaded. */
export async function playChallenge(around: ChallengeWindow): Promise<void> {
  const { plan, unloading } = around;
  const table = openTable(around);
  if (!plan.challengeRunId) return letPlayerPlay(table, around);
  unloading.listen(
    vornMessages.listen('originals-challenge-continue', (next) => void playForHome(table, around, next)),
  );
  await playForHome(table, around, plan);
}

/** Plays a run that the home window has started and controls. */
async function playForHome(
  table: ChallengeTable,
  { settings, params, wallet, unloading, clock }: ChallengeWindow,
  plan: ChallengePlan,
): Promise<void> {
  const { challengeRunId: runId = '' } = plan;
  const { maxBetUsd, maxLossUsd } = settings;
  const losses = lossesOf(accountOf(params), clock);
  const hear: ChallengeRunOptions['tell'] = (status, end) => {
    const detail = { runId, status, ...end };
    dispatchEvent(new CustomEvent('vorn-challenge-status', { detail }));
    vornMessages.notify('originals-challenge-status', detail);
  };
  const ask = () => vornMessages.request('originals-challenge-state', { runId });
  const asked = await ask();
  if (!asked.ok) {
    // The window was reloaded, which has ended its run. The home window sends the next one.
    table.notice.show(plan);
    return table.notice.say(`${asked.error} The home window shows what happens next.`);
  }
  const prepared = await table.prepare(plan);
  if (!prepared) return hear('drained', { reason: 'preparation-failed' });
  // The state may have changed while the game was prepared.
  const known = await ask();
  const run = table.takeUp(plan, prepared, {
    state: known.ok ? known.state : null,
    isPosting: known.ok ? known.postEnabled : plan.postBetIdChat,
    refuse(stake) {
      if (exceedsLimit(stake, maxBetUsd, wallet.view)) return describeTooMuch(stake.usdValue, maxBetUsd);
      return losses.usd + stake.usdValue > maxLossUsd ? describeLost(maxLossUsd) : null;
    },
    onMoney: (money) => losses.count(money, wallet.view),
    hear,
  });
  for (const leave of followHome(run, runId)) unloading.listen(leave);
  if (!known.ok) run.stop('start-unconfirmed');
  else if (known.stopReason) run.stop(known.stopReason);
  else run.start();
}

function followHome(run: ChallengeRun, runId: string): readonly (() => void)[] {
  return [
    vornMessages.listen('originals-challenge-stop', (told) => {
      if (told.runId === runId) run.stop(told.reason);
    }),
    vornMessages.listen('originals-challenge-update', (told) => {
      if (told.runId === runId) run.update(told.state);
    }),
    vornMessages.listen('originals-challenge-post-enabled', (told) => {
      if (told.runId === runId) run.setPostEnabled(told.enabled);
    }),
  ];
}

/** Lets the player start and stop the game, until it is over or the number of a bet was posted. */
async function letPlayerPlay(
  table: ChallengeTable,
  { plan, settings, unloading }: ChallengeWindow,
): Promise<void> {
  const prepared = await table.prepare(plan);
  if (!prepared) return;
  const { notice } = table;
  let state = plan.monitorState ?? null;
  let isSentIn = false;
  const hear: ChallengeRunOptions['tell'] = (status, end = {}) => {
    const { offersRetry } = meaningOf(end);
    isSentIn ||= status === 'post' && !offersRetry;
    // After a win, Start only says that the game is finished.
    if (status !== 'drained' || (isSentIn && !table.findWin(plan))) return;
    table.onStart = begin;
    const advice = offersRetry
      ? 'Press Start to try again.'
      : end.reason === 'challenge-changed' && 'Press Prepare in the home window to play by the new rules.';
    if (advice) notice.say(`${describeEnd(end, { isHere: true })} ${advice}`, 'warning');
  };
  const takeUp = () =>
    table.takeUp(plan, prepared, { state, isPosting: isPostingOn(), refuse: () => null, onMoney() {}, hear });
  const begin = () => {
    const won = table.findWin(plan);
    if (won) return notice.conclude(won);
    table.onStart = null;
    prepared.set();
    takeUp().start();
  };
  // This run has not started yet, but it already reports when the game is over.
  takeUp();
  table.onStart = begin;
  const won = table.findWin(plan);
  if (won) notice.conclude(won);
  else {
    const stake = describeStake(prepared);
    notice.say(`The game is set to these rules. Press Start: each bet is ${stake}, the minimum.`);
  }

  const monitor = watchChannel(settings.channel, (next) => {
    // The state from the home window applies until the channel has answered in this window.
    if (next.updatedAt === null) return;
    state = next;
    table.run?.update(next);
  });
  unloading.listen(monitor.close);
  followSwitches((name, isOn) => {
    if (name === 'post') table.run?.setPostEnabled(isOn);
    else if (!isOn && !table.onStart) table.run?.stop('paused');
  }, table.ended);
}
