import type { ChallengeEligibility, ChallengeState } from '../../common/challenges/challenge.ts';
import { type ChallengeEnd, meaningOf } from '../../common/challenges/ends.ts';
import { asSentence } from '../../common/errors.ts';
import type { AutomationStatus } from './automation-status.ts';

/** Why the player must read the rules of a challenge or a game himself. */
const DOUBTS: Readonly<Record<string, string>> = {
  'unknown-game': 'Game unavailable.',
  'unsupported-rules': 'These rules need confirmation before preparing.',
  'shared-rules': 'The channel names a rule for the bet IDs of all games. Please read it there.',
  'stale-session': 'Waiting for a current challenge.',
  'active-game-unconfirmed': 'Waiting for the active game to be confirmed.',
  'unconfirmed-game-order': 'Waiting for the previous game to finish.',
  'unsupported-game-count': 'The announced game count needs confirmation.',
  'incomplete-game-list': 'Waiting for all three games.',
  'invalid-snapshot': 'Challenge rules could not be confirmed.',
  'invalid-winner-count': 'The number of winners is not clear.',
  'minimum-bet-unconfirmed': 'The minimum bet has not been announced yet.',
  'conflicting-minimum-bet': 'The minimum bet is not clear.',
  'conflicting-game-count': 'The channel names different numbers of games.',
  'ambiguous-game-sections': 'The list of games is not clear.',
  'eligibility-unconfirmed': 'Please check whether you may take part.',
  'deadline-unconfirmed': 'The end of the challenge is not clear.',
};
const ANY_DOUBT = 'Please read these rules yourself before you play.';

export function describeReasons(codes: readonly string[]): string {
  return [...new Set(codes.map((code) => DOUBTS[code] ?? ANY_DOUBT))].join(' ');
}

/** Returns who can win. Empty: everybody. */
export function describeAudience({ minimumVipLevel }: ChallengeEligibility): string {
  return minimumVipLevel ? 'Only VIP users can win: Bronze VIP and above.' : '';
}

/** Returns who may take part, and the deadline. */
export function describeConditions({ eligibility, deadlineAt }: ChallengeState): readonly string[] {
  const { excludePreviousParts, noRepeatedWinners } = eligibility;
  return [
    ...(excludePreviousParts
      ? [`Winners of the previous ${excludePreviousParts} parts cannot participate.`]
      : []),
    ...(noRepeatedWinners ? ['A participant can win only one game in this challenge.'] : []),
    ...(deadlineAt ? [`Deadline: ${deadlineAt.slice(0, 16).replace('T', ' ')} UTC.`] : []),
  ];
}

export function inDollars(usd: number): string {
  const minimumFractionDigits = Number.isInteger(usd) ? 0 : 2;
  return `$${usd.toLocaleString('en-US', { minimumFractionDigits, maximumFractionDigits: 8 })}`;
}

/** The text for a game whose smallest bet exceeds the player's limit. */
export function describeTooMuch(asked: number, most: number): string {
  return (
    `This game needs ${inDollars(asked)} a bet, but your limit is ${inDollars(most)}. ` +
    'To play it yourself, press Prepare in the home window.'
  );
}

/** The text for a game that could exceed the player's limit for the losses of a day. */
export function describeLost(most: number): string {
  return `The next bet could exceed your loss limit of ${inDollars(most)} a day. To play it yourself, press Prepare in the home window.`;
}

/** What became of a bet that fulfils the rules, if the run has ended for another reason. */
const NOT_POSTED = '{bet} fulfils the rules. Its bet ID was not posted.';

/** Returns why a run waits or has ended. `isHere`: the player reads it in the game window. */
export function describeEnd(end: ChallengeEnd, { isHere = false } = {}): string {
  const { publicBetId, error } = end;
  const { text, here = text, bet = NOT_POSTED } = meaningOf(end);
  // Only a reason without a text of its own is always about a bet.
  return [isHere ? here : text, (publicBetId || !text) && bet]
    .filter(Boolean)
    .join(' ')
    .replace('{bet}', publicBetId ? `Bet ${publicBetId}` : 'A bet')
    .replace('{id}', publicBetId ?? '')
    .replace('{why}', () => asSentence(error ?? 'The casino gave no reason.'));
}

/** Returns what the automation is doing, as a word and a sentence. */
export function describeAutomation(
  automation: AutomationStatus,
  title: string,
): readonly [word: string, sentence: string] {
  const { status, reason, publicBetId } = automation;
  const why = describeEnd(automation);
  switch (status) {
    case 'paused':
      return ['Off', 'No bets are placed until you turn this on.'];
    case 'watching':
      return ['Watching', 'The next active game will be played, unless another game window is open.'];
    case 'launching':
      return ['Opening', `${title} is being set to the rules.`];
    case 'playing':
      return ['Playing', `${title}: bets are placed until one fulfils the rules.`];
    case 'stopping':
      return ['Stopping', publicBetId ? why : `${why} Open bets are settled first.`];
    case 'waiting':
      return ['Waiting', why];
    case 'review':
      if (!reason) return ['Your turn', 'Something in this challenge is not clear. Please read it yourself.'];
      return [
        'Your turn',
        meaningOf(automation).offersRetry ? `${why} Turn the switch off and on to try again.` : why,
      ];
  }
}
