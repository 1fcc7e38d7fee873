import type { ChallengeEnd } from '../../../common/challenges/ends.ts';
import type { ChallengePlan } from '../../../common/challenges/run.ts';
import { createSiteButton } from '../../casino/open-site.ts';
import { element } from '../../dom.ts';
import { describeEnd } from '../texts.ts';

type Tone = 'info' | 'playing' | 'good' | 'warning';

export interface ChallengeNotice {
  readonly element: HTMLElement;
  /** Shows the game and its rules, and removes the message of an earlier run. */
  show(plan: ChallengePlan): void;
  /** Says that the number of a bet that fulfils the rules is posted, or nothing. */
  showPosting(isPosting: boolean): void;
  say(text: string, tone?: Tone): void;
  /** Says something after the message, which stays. */
  add(text: string): void;
  /** Says how the game has ended for the player. */
  conclude(end: ChallengeEnd): void;
  /** Called with each status of the run. Without an `end`, it goes on. */
  follow(end?: ChallengeEnd): void;
}

/** Shows in the game window which challenge is played, and how the run goes. */
export function createNotice(apiUrl: string): ChallengeNotice {
  const line = element('p', { id: 'challengeRunNotice', role: 'status' });
  const title = element('b', {});
  const rules = element('p', { class: 'challenge-run-rules' });
  const posting = element(
    'p',
    { class: 'challenge-run-posting', hidden: true },
    'Qualifying Bet IDs are posted to the Challenges chat.',
  );
  const site = createSiteButton(apiUrl);
  site.hidden = true;
  const notice = element(
    'section',
    { class: 'originals-card challenge-run', 'data-tone': 'info' },
    element('div', {}, title, rules),
    element('div', {}, posting, line, site),
  );

  let message = '';
  const say = (text: string, tone: Tone = 'info') => {
    message = line.textContent = text;
    notice.dataset.tone = tone;
  };
  const conclude = (end: ChallengeEnd) => {
    const isWon = end.reason === 'posted' || end.reason === 'already-played';
    say(describeEnd(end, { isHere: true }), isWon ? 'good' : 'warning');
  };
  return {
    element: notice,
    say,
    conclude,
    add(text) {
      line.textContent = `${message} ${text}`.trim();
    },
    show({ game }) {
      title.textContent = `Challenge, game ${game?.index ?? ''}`;
      rules.textContent = game?.rules ?? '';
      say('');
    },
    showPosting(isPosting) {
      posting.hidden = !isPosting;
    },
    follow(end) {
      site.hidden = !end?.needsPlayer;
      // The message about the posted number stays.
      if (end && notice.dataset.tone !== 'good') conclude(end);
    },
  };
}
