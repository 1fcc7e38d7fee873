import type { Account } from '../../simulator/accounts.ts';
import { type Casino, placeBet } from '../../simulator/casino.ts';
import { GAMES } from '../../simulator/games.ts';
import { finishByHand } from './by-hand.ts';
import type { Watch } from './watch.ts';

/** The games whose hands the player can also play on the casino's site. */
const HANDS = ['hilo', 'blackjack', 'videopoker', 'samurai'];
/** A window may believe for this long that an open hand is its own. So the player waits with a new one. */
const WORD_HOLDS_MS = 5000;
/** How long the player leaves a hand open, at most. The bets of all windows may have to wait for it. */
const LONGEST_LEFT_MS = 8000;

interface Table {
  readonly account: Account;
  readonly game: string;
}

/** Simulates what the player does on the casino's own site. */
export class SiteVisits {
  readonly #casino: Casino;
  readonly #chance: () => number;
  readonly #watch: Watch;
  /** The hands that the player has left open there, as they were. No window may play them. */
  readonly #left = new Map<string, string>();
  #opened = 0;
  #finishedAt = 0;

  constructor(casino: Casino, chance: () => number, watch: Watch) {
    this.#casino = casino;
    this.#chance = chance;
    this.#watch = watch;
  }

  /** Finishes an open hand, or opens one and leaves it for a while. */
  play({ account, game }: Table): string {
    if (!HANDS.includes(game)) return '';
    if (account.openBets.some(({ entry }) => entry.game === game)) {
      this.#finish({ account, game });
      return 'finishes a hand on the site';
    }
    if (Date.now() - this.#finishedAt <= WORD_HOLDS_MS) return '';
    const { example, identified } = GAMES.get(game)!;
    const name = identified && { identifier: `site-${++this.#opened}` };
    const bet = { ...example, amount: 1, currency: 'usdt', ...name };
    const { entry, active } = placeBet(this.#casino, account, game, bet);
    if (active) this.#left.set(entry.id, JSON.stringify(entry));
    setTimeout(() => this.#finish({ account, game }), this.#chance() * LONGEST_LEFT_MS);
    return 'opens a hand on the site';
  }

  /** Finishes the open hands that no window plays. */
  tidyUp(isPlayed: (account: Account, game: string) => boolean): void {
    for (const account of this.#casino.accounts) {
      const games = new Set(account.openBets.map(({ entry }) => entry.game));
      for (const game of games) if (!isPlayed(account, game)) this.#finish({ account, game });
    }
  }

  #finish({ account, game }: Table): void {
    for (const { entry } of account.openBets) {
      const before = this.#left.get(entry.id);
      this.#left.delete(entry.id);
      if (before && before !== JSON.stringify(entry))
        this.#watch.faults.push(`${game}: a window has played a hand that was opened on the site.`);
    }
    this.#watch.atSite(() => finishByHand({ casino: this.#casino, account }, game));
    this.#finishedAt = Date.now();
  }
}
