import { own } from '../json.ts';

/** Why a challenge run waits or has ended. Without a reason, it goes on. */
export interface ChallengeEnd {
  readonly reason?: EndReason;
  /** The public number of the bet that fulfils the rules, whether it was posted or not. */
  readonly publicBetId?: string;
  /** A sentence from elsewhere, for example why the casino has refused a bet. */
  readonly error?: string;
  /** The player must first do something on the casino's site. */
  readonly needsPlayer?: boolean;
}

/**
 * What a reason means. The player reads the sentences. In them, `{bet}` and `{id}` stand for the bet that
 * fulfils the rules, and `{why}` for the error of the `ChallengeEnd`.
 */
interface Meaning {
  /** What has happened to the run. */
  readonly text?: string;
  /** The same for a player who already looks at the game window. Missing: there is no difference. */
  readonly here?: string;
  /** What became of the bet that fulfils the rules, if there is one. Missing: its bet ID was not posted. */
  readonly bet?: string;
  /** True if the player may want to try again. */
  readonly offersRetry?: true;
  /** True if the home window may play the game again by itself. */
  readonly isHarmless?: true;
}

const TABLE = {
  /** The error says it all. */
  other: { text: '{why}' },

  'no-feed': { text: 'The channel cannot be reached. No game is started until it answers.' },
  'numbers-lost': { text: 'The casino sends no bet IDs now. No bets are placed until it does.' },
  'launch-retry': { text: 'Trying again in a moment.' },
  'plan-unconfirmed': { text: 'The rules have just changed. Trying again in a moment.' },

  'feed-lost': { text: 'The channel cannot be reached.', isHarmless: true, offersRetry: true },
  'challenge-changed': { text: 'The rules of this game have changed.', isHarmless: true },
  'challenge-over': { text: 'This challenge is over.', isHarmless: true },
  'game-over': { text: 'This game is over.', isHarmless: true },

  paused: { text: 'You have turned the challenges off.', isHarmless: true, offersRetry: true },
  'manual-stop': { text: 'You have stopped this game.', offersRetry: true },
  'controls-changed': { text: 'The settings were changed, so the game was stopped.', offersRetry: true },
  'count-used-up': {
    text: 'Your bet count is used up. Type a new one in the game window to go on.',
    here: 'Your bet count is used up. Type a new one to go on.',
  },
  'automation-closed': {
    text: 'You have switched accounts.',
    bet: '{bet} fulfils the rules. The challenge or account changed before posting.',
  },
  'posting-preference-unconfirmed': {
    text: 'The game did not confirm your choice about the chat, so it was stopped.',
  },

  'home-closed': { text: 'The home window was closed.' },
  'home-crashed': { text: 'The home window has crashed.' },
  'home-reloaded': { text: 'The home window was reloaded.' },
  'game-disposed': { text: 'Its window was closed.', offersRetry: true },
  'window-crashed': { text: 'Its window has crashed.', offersRetry: true },
  'window-reloaded': { text: 'Its window was reloaded.', isHarmless: true },

  'launch-unconfirmed': { text: 'The game window did not open.', offersRetry: true },
  'boot-failed': { text: 'The game did not start. Look at its window.' },
  'preparation-failed': {
    text: 'The game could not be set to these rules. Its window says why.',
    offersRetry: true,
  },
  'start-unconfirmed': {
    text: 'The game did not start. Look at its window.',
    here: 'The game did not start.',
  },
  'native-stop': {
    text: 'The game has stopped, and no bet was posted. Look at its window.',
    here: 'The game has stopped, and no bet was posted.',
    offersRetry: true,
  },
  stopped: { text: 'The game has stopped. Look at its window.', here: 'The game has stopped.' },

  'request-rejected': { text: 'The casino has refused a bet. {why}', offersRetry: true },
  'minimum-bet-unconfirmed': { text: 'A bet was below the minimum, so it was not placed.' },
  'bet-mismatch': {
    text: 'A bet did not have the planned amount or currency. Check your bets on the casino’s site.',
  },
  'outcome-unconfirmed': {
    text: 'Nobody knows how the last bet has ended. Check your bets on the casino’s site.',
    here: 'The current round could not be confirmed. Check the active game on Stake before continuing.',
  },
  'bet-open': {
    text: 'Your last bet is still open. Finish it in its window, or on the casino’s site.',
    here: 'Your last bet is still open. Finish it here, or on the casino’s site.',
  },

  'goal-reached': { bet: '{bet} fulfils the rules. Its bet ID is being posted.' },
  posted: { bet: 'Bet ID posted to the Challenges chat. It is {id}.' },
  'already-played': { text: 'You have finished this game.', bet: '{bet} was posted to the Challenges chat.' },
  'public-id-unconfirmed': {
    text: 'A bet fulfils the rules, but its bet ID did not arrive. Look at its window.',
    here: 'A bet fulfils the rules, but its bet ID did not arrive.',
  },
  'unqualified-bet': { bet: '{bet} fulfils the rules, but it did not win. Its bet ID was not posted.' },
  'posting-disabled': {
    bet: '{bet} fulfils the rules. Its bet ID was not posted, because you have turned posting off.',
  },
  'challenge-unconfirmed': {
    bet: '{bet} fulfils the rules. Its bet ID was not posted, because the challenge may be over or have new rules.',
  },
  'storage-unavailable': {
    bet: '{bet} fulfils the rules. Posting could not be prepared. Restart and check the connection.',
  },
  'invalid-post-ledger': {
    bet: '{bet} fulfils the rules. The list of posted bets cannot be read, so nothing was posted.',
  },
  'post-ledger-full': {
    bet: '{bet} fulfils the rules. The list of posted bets is full, so nothing was posted.',
  },
  'already-posted': { bet: '{bet} fulfils the rules, but another bet was already posted for this game.' },
  'post-rejected': {
    bet: '{bet} fulfils the rules. {why} Bet ID was not posted. Check the challenge rules and connection.',
    offersRetry: true,
  },
  'post-unconfirmed': {
    bet: '{bet} fulfils the rules. The Bet ID delivery could not be confirmed. Check Challenges chat.',
  },
} satisfies Readonly<Record<string, Meaning>>;

export type EndReason = keyof typeof TABLE;

/**
 * Returns what the reason means. If the application is built anew while it runs, a newer window may send a
 * reason that is not in this table. It counts as "stopped".
 */
export function meaningOf({ reason = 'stopped' }: ChallengeEnd): Meaning {
  return own<Meaning>(TABLE, reason) ?? TABLE.stopped;
}
