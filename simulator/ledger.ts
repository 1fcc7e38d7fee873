import { toText, type Units } from './amount.ts';
import type { Draw } from './fair.ts';

/** An accepted bet. Amounts are exact decimal texts in the bet's currency. */
export interface LedgerBet {
  readonly id: string;
  /** The public number, for example "house:123456789". */
  readonly iid: string;
  readonly game: string;
  readonly user: string;
  readonly currency: string;
  /** The whole stake. */
  readonly amount: string;
  /** The number of equal stakes in `amount`. */
  readonly amountMultiplier: number;
  readonly payout: string;
  readonly payoutMultiplier: number;
  readonly identifier: string | null;
  readonly state: Readonly<Record<string, unknown>>;
  /** Further fields of the bet in the answer, beside the state. */
  readonly more?: Readonly<Record<string, unknown>>;
  readonly at: string;
}

/** A bet that waits for the player's next step. */
export interface OpenBet {
  readonly entry: LedgerBet;
  /** The amount that the player set. `stake`: the sum of all stakes so far. */
  readonly single: Units;
  readonly stake: Units;
  readonly hand: unknown;
  readonly draw: Draw;
  /** The next results of the hand, if a test has set them. */
  readonly decided: unknown[];
}

export interface Totals {
  readonly bets: number;
  readonly amount: string;
  readonly payout: string;
  /** The player's profit. Negative: a loss. */
  readonly profit: string;
}

interface Sum {
  readonly user: string;
  readonly game: string;
  readonly currency: string;
  bets: number;
  amount: Units;
  payout: Units;
}

/** Keeps the latest bets, and the sums of all bets. */
export class Ledger {
  readonly #keep: number;
  readonly #bets = new Map<string, LedgerBet>();
  readonly #sums = new Map<string, Sum>();

  constructor(keep = 5000) {
    this.#keep = keep;
  }

  /** The latest bets, oldest first. */
  get bets(): LedgerBet[] {
    return [...this.#bets.values()];
  }

  find(id: string): LedgerBet | undefined {
    return this.#bets.get(id);
  }

  write(bet: LedgerBet, amount: Units, payout: Units): void {
    this.#bets.set(bet.id, bet);
    if (this.#bets.size > this.#keep) {
      for (const oldest of this.#bets.keys()) {
        this.#bets.delete(oldest);
        break;
      }
    }
    const { user, game, currency } = bet;
    const key = `${game} ${currency} ${user}`;
    const sum = this.#sums.get(key) ?? { user, game, currency, bets: 0, amount: 0n, payout: 0n };
    sum.bets += 1;
    sum.amount += amount;
    sum.payout += payout;
    this.#sums.set(key, sum);
  }

  /** Returns the sums of one currency, or only those of one game or user. */
  totals(of: { currency: string; game?: string; user?: string }): Totals {
    let [bets, amount, payout] = [0, 0n, 0n];
    for (const sum of this.#sums.values()) {
      if (sum.currency !== of.currency) continue;
      if ((of.game ?? sum.game) !== sum.game || (of.user ?? sum.user) !== sum.user) continue;
      bets += sum.bets;
      amount += sum.amount;
      payout += sum.payout;
    }
    return { bets, amount: toText(amount), payout: toText(payout), profit: toText(payout - amount) };
  }
}
