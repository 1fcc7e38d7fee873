import type { ChallengeHit, ChallengePlan, ChallengeRunPhase } from '../../../common/challenges/run.ts';
import { element } from '../../dom.ts';
import { describeEndHere } from '../texts.ts';

type Tone = 'info' | 'playing' | 'good' | 'warning';

export interface ChallengeNotice {
  readonly element: HTMLElement;
  say(text: string, tone?: Tone): void;
  follow(status: ChallengeRunPhase, reason?: string, hit?: ChallengeHit): void;
}

/** Tells in the game window which challenge is played here, and how it goes. */
export function createNotice({ game }: ChallengePlan): ChallengeNotice {
  const line = element('p', { id: 'challengeRunNotice', role: 'status' });
  const rules = element('p', { class: 'challenge-run-rules' }, game?.rules ?? '');
  const notice = element(
    'section',
    { class: 'originals-card challenge-run', 'data-tone': 'info' },
    element('div', {}, element('b', {}, `Challenge, game ${game?.index ?? ''}`), rules),
    line,
  );

  const say = (text: string, tone: Tone = 'info') => {
    line.textContent = text;
    notice.dataset.tone = tone;
  };
  return {
    element: notice,
    say,
    follow(status, reason = '', hit) {
      if (reason === 'posted') return say(`${hit?.publicBetId} was posted to the Challenges chat.`, 'good');
      // Good news and doubts stay in sight.
      if (notice.dataset.tone === 'good') return;
      if (status === 'stopping' || status === 'review' || status === 'drained') {
        say(describeEndHere(reason, hit), 'warning');
      }
    },
  };
}
