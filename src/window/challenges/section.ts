import type { ChallengeGame } from '../../common/challenges/challenge.ts';
import { systemClock } from '../../common/clock.ts';
import { accountOf, type GameCard, type GameParams, type PlayerLogin } from '../../common/session.ts';
import type { WindowSettings } from '../../common/window-settings.ts';
import { element } from '../dom.ts';
import { createAutomation } from './automation.ts';
import { claimOf, readLedger } from './claims.ts';
import { cardFor, launchChallenge } from './launch.ts';
import { watchChannel } from './monitor.ts';
import { betCountOf, isUsedUp } from './run/bet-count.ts';
import { lossesOf } from './run/losses.ts';
import { setupFor } from './setups.ts';
import { isPostingOn, keepSwitch } from './switches.ts';
import { describeLost } from './texts.ts';
import { createChallengesView } from './view.ts';

export interface SectionOptions {
  readonly settings: NonNullable<WindowSettings['challenges']>;
  readonly player: Pick<PlayerLogin, 'userId' | 'userName'>;
  readonly getParams: (card: GameCard) => GameParams;
}

/** Shows the challenges on the home screen, and plays them if the player wants that. */
export function openChallenges(container: HTMLElement, options: SectionOptions): { close(): void } {
  const { settings, player, getParams } = options;
  let isPosting = isPostingOn();

  const styles = element('link', { rel: 'stylesheet', href: '/challenges.css' });
  document.head.append(styles);

  const view = createChallengesView(
    {
      onAutoChange(isOn) {
        keepSwitch('play', isOn);
        automation.setEnabled(isOn);
      },
      onPostIdChange(isOn) {
        isPosting = isOn;
        keepSwitch('post', isOn);
        automation.setPostEnabled(isOn);
      },
      onPrepare: (game) => openPrepared(game),
    },
    { isPosting, settings },
  );
  container.replaceChildren(view.element);
  const draw = () => view.render(monitor.getState(), automation.status, Date.now());

  const automation = createAutomation({
    planFor: (index) => monitor.planFor(index),
    launch(plan, hear) {
      const card = cardFor(plan);
      return launchChallenge(getParams(card), plan.challengeRunId ?? '', hear);
    },
    async refusalOf(rules) {
      // Without the ledger, the number of a bet could not be posted.
      if (isPosting && !readLedger()) return 'The list of posted bets cannot be read, so no bets are placed.';
      const { maxLossUsd } = settings;
      const isLost = lossesOf(accountOf(player), systemClock).usd + (rules.minUSD ?? 0) > maxLossUsd;
      if (isLost) return describeLost(maxLossUsd);
      const setup = await setupFor(rules);
      return 'refused' in setup ? setup.refused : null;
    },
    claimOf: (sessionId, ordinal) => claimOf(player, sessionId, ordinal),
    isCountUsedUp: (sessionId) => isUsedUp(betCountOf(accountOf(player), sessionId)),
    maxBetUsd: settings.maxBetUsd,
    newRunId: () => `challenge-${crypto.randomUUID()}`,
    onStatus: draw,
  });
  automation.setPostEnabled(isPosting);

  const monitor = watchChannel(settings.channel, (state) => {
    automation.update(state);
    draw();
  });
  draw();

  function openPrepared(game: ChallengeGame): boolean {
    const plan = monitor.planFor(game.index);
    if (!plan || automation.status.runId) return false;
    vornMessages.notify('open-originals-game-window', getParams(cardFor(plan)));
    return true;
  }

  return {
    close() {
      automation.close();
      monitor.close();
      view.element.remove();
      styles.remove();
    },
  };
}
