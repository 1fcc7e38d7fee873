import type { ChallengeEligibility, ChallengeState } from '../../common/challenges/challenge.ts';
import type { ChallengeHit } from '../../common/challenges/run.ts';
import { asSentence } from '../../common/errors.ts';
import type { AutomationStatus } from './automation-status.ts';
import type { PostResult } from './run/post.ts';

/** Why the player must read the rules of a challenge or a game himself. */
const DOUBTS: Readonly<Record<string, string>> = {
  'unknown-game': 'Game unavailable.',
  'unsupported-rules': 'These rules need confirmation before preparing.',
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

/** `{bet}` is replaced by the bet that fulfils the rules, and `{why}` by the casino's reason. */
const ENDS: Readonly<Record<string, string> & Record<Exclude<PostResult, 'posted'>, string>> = {
  'already-played': 'You have finished this game. {bet} was posted to the Challenges chat.',
  'launch-retry': 'Trying again in a moment.',
  'challenge-changed': 'The rules of this game have changed.',
  'challenge-over': 'This challenge is over.',
  'game-over': 'This game is over.',
  'feed-lost': 'The channel cannot be reached.',
  'no-feed': 'The channel cannot be reached. No bets are placed until it answers.',
  paused: 'You have turned the challenges off.',
  'manual-stop': 'You have stopped this game.',
  'automation-closed': 'You have switched accounts.',
  'game-disposed': 'Its window was closed.',
  'window-crashed': 'Its window has crashed.',
  'window-reloaded': 'Its window was reloaded.',
  'bet-open': 'Your last bet is still open. Press Resume in its window, or finish it on the casino’s site.',
  'native-stop': 'The game has stopped, and no bet was posted. Look at its window.',
  'request-rejected': 'The casino has refused a bet. {why}',
  'preparation-failed': 'The game could not be set to these rules. Its window says why.',
  'start-unconfirmed': 'The game did not start. Look at its window.',
  'launch-unconfirmed': 'The game window did not open.',
  'plan-unconfirmed': 'The rules have just changed. Trying again in a moment.',
  'posting-preference-unconfirmed': 'The game did not confirm your choice about the chat, so it was stopped.',
  'goal-reached': '{bet} fulfils the rules. Its bet ID is being posted.',
  'posting-disabled':
    '{bet} fulfils the rules. Its bet ID was not posted, because you have turned posting off.',
  'challenge-unconfirmed':
    '{bet} fulfils the rules. Its bet ID was not posted, because the challenge may be over or have new rules.',
  'public-id-unconfirmed': '{bet} fulfils the rules, but its bet ID did not arrive. Look at its window.',
  'numbers-lost': 'The casino sends no bet IDs now. No bets are placed until it does.',
  'count-used-up': 'Your bet count is used up. Type a new one in the game window to go on.',
  'unqualified-bet': '{bet} fulfils the rules, but it did not win. Its bet ID was not posted.',
  'post-unconfirmed':
    '{bet} fulfils the rules. The Bet ID delivery could not be confirmed. Check Challenges chat.',
  'storage-unavailable':
    '{bet} fulfils the rules. Posting could not be prepared. Restart and check the connection.',
  'invalid-post-ledger':
    '{bet} fulfils the rules. The list of posted bets cannot be read, so nothing was posted.',
  'already-posted': '{bet} fulfils the rules, but another bet was already posted for this game.',
  'post-ledger-full': '{bet} fulfils the rules. The list of posted bets is full, so nothing was posted.',
  'post-rejected': '{bet} fulfils the rules. Bet ID was not posted. {why}',
  'controls-changed': 'The settings were changed, so the game was stopped.',
  'minimum-bet-unconfirmed': 'A bet was below the minimum, so it was not placed.',
  'bet-mismatch': 'A bet did not have the planned amount or currency. Check your bets on the casino’s site.',
  'outcome-unconfirmed': 'Nobody knows how the last bet has ended. Check your bets on the casino’s site.',
};

/** Added if a run has found such a bet, but has ended for another reason. */
const UNSENT = '{bet} fulfils the rules. Its bet ID was not posted.';

/** After these reasons, the player may want to try again. */
export const TRY_AGAIN: readonly string[] = [
  'manual-stop',
  'native-stop',
  'game-disposed',
  'window-crashed',
  'request-rejected',
  'preparation-failed',
  'launch-unconfirmed',
  'controls-changed',
  'post-rejected',
  'paused',
  'feed-lost',
];

/** Returns why a run waits or has ended. `reason` is one of the codes above, or already a sentence. */
export function describeEnd(reason: string, { publicBetId, error }: ChallengeHit = {}): string {
  const text = ENDS[reason] ?? (/^\S*$/.test(reason) ? 'The game has stopped. Look at its window.' : reason);
  const whole = publicBetId && !text.includes('{bet}') ? `${text} ${UNSENT}` : text;
  return whole
    .replace('{bet}', publicBetId ? `Bet ${publicBetId}` : 'A bet')
    .replace('{why}', () => asSentence(error ?? 'Check the challenge rules and connection.'));
}

/** Like `describeEnd`, for a player who already looks at the game window. */
export function describeEndHere(reason: string, hit?: ChallengeHit): string {
  return describeEnd(reason, hit).replace(/ Look at its window\.| in its window/, '');
}

/** Returns what the automation is doing, as a word and a sentence. */
export function describeAutomation(
  { status, reason = '', hit }: AutomationStatus,
  title: string,
): readonly [word: string, sentence: string] {
  const why = describeEnd(reason, hit);
  switch (status) {
    case 'paused':
      return ['Off', 'No bets are placed until you turn this on.'];
    case 'watching':
      return ['Watching', 'The next active game will be played.'];
    case 'launching':
      return ['Opening', `${title} is being set to the rules.`];
    case 'playing':
      return ['Playing', `${title}: bets are placed until one fulfils the rules.`];
    case 'stopping':
      return ['Stopping', hit?.publicBetId ? why : `${why} Open bets are settled first.`];
    case 'waiting':
      return ['Waiting', why];
    case 'review':
      if (TRY_AGAIN.includes(reason)) return ['Your turn', `${why} Turn the switch off and on to try again.`];
      return [
        'Your turn',
        reason ? why : 'Something in this challenge is not clear. Please read it yourself.',
      ];
  }
}
