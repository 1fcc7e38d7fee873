import type { Account } from '../../simulator/accounts.ts';
import { placeBet } from '../../simulator/casino.ts';
import { GAMES } from '../../simulator/games.ts';
import type { Simulator } from '../../simulator/simulator.ts';
import { finishByHand } from '../hours/by-hand.ts';

/** Hands that a player can play on the casino's site too. */
const HANDS = ['hilo', 'blackjack', 'videopoker', 'samurai'];
/** Bets of all windows may wait for a hand. */
const LONGEST_LEFT_MS = 8000;

export interface SiteVisits {
  /** Finishes an open hand, or opens one and leaves it for a while. */
  play(account: Account, game: string): string;
  /** Finishes whatever no window has. */
  tidyUp(isPlayed: (account: Account, game: string) => boolean): void;
}

/** What the player does with his hands on the casino's site. `blame` hears of one of those that a window has touched. */
export function visitSite(
  { casino }: Simulator,
  chance: () => number,
  blame: (game: string) => void,
): SiteVisits {
  let opened = 0;
  /** How he has left them. */
  const left = new Map<string, string>();

  const finish = (account: Account, game: string) => {
    for (const { entry } of account.openBets) {
      if (entry.game !== game) continue;
      const before = left.get(entry.id);
      if (before && before !== JSON.stringify(entry)) blame(game);
      left.delete(entry.id);
    }
    finishByHand({ casino, account }, game);
  };

  return {
    play(account, game) {
      if (!HANDS.includes(game)) return '';
      if (account.openBets.some(({ entry }) => entry.game === game)) {
        finish(account, game);
        return 'finishes a hand on the site';
      }
      const { example, identified } = GAMES.get(game)!;
      const name = identified && { identifier: `site-${++opened}` };
      const bet = { ...example, amount: 1, currency: 'usdt', ...name };
      const { entry, active } = placeBet(casino, account, game, bet);
      if (active) left.set(entry.id, JSON.stringify(entry));
      setTimeout(() => finish(account, game), chance() * LONGEST_LEFT_MS);
      return 'opens a hand on the site';
    },
    tidyUp(isPlayed) {
      for (const account of casino.accounts) {
        const games = new Set(account.openBets.map(({ entry }) => entry.game));
        for (const game of games) if (!isPlayed(account, game)) finish(account, game);
      }
    },
  };
}
