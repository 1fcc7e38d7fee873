import type { LedgerBet } from '../../simulator/ledger.ts';
import type { StatsTotals } from '../../src/common/statistics/snapshot.ts';

interface Lost {
  /** The words by which the player learns of this bet. */
  readonly mark: string;
  isTold: boolean;
}

/**
 * Compares bet by bet what the casino has booked with what the players have seen. Whatever agrees is forgotten at once,
 * so that two hours take no more room than ten minutes.
 */
export class Books {
  /** What does not agree, each in a sentence. */
  readonly faults: string[] = [];
  /** What the rows come to. */
  rows = 0;
  #wagered = 0;
  #payout = 0;
  readonly #booked = new Map<string, LedgerBet>();
  readonly #lost = new Map<string, Lost>();

  /** The casino has settled a bet. */
  book(bet: LedgerBet): void {
    this.#booked.set(bet.id, bet);
  }

  /** The window lists a bet. */
  row(id: string, amount: number, payout: number): void {
    const bet = this.#booked.get(id);
    this.#booked.delete(id);
    this.rows += 1;
    this.#wagered += amount;
    this.#payout += payout;
    if (!bet) this.faults.push(`The row of ${id} has no bet, or is its second one.`);
    else if (Number(bet.amount) !== amount || Number(bet.payout) !== payout) {
      this.faults.push(
        `${name(bet)} is ${bet.amount} and ${bet.payout}, its row says ${amount} and ${payout}.`,
      );
    }
  }

  /** No answer tells what became of a bet. */
  lose(identifier: string, mark: string): void {
    this.#lost.set(identifier, { mark, isTold: false });
  }

  /** The player reads this. */
  tell(text: string): void {
    for (const bet of this.#lost.values()) bet.isTold ||= text.includes(bet.mark);
  }

  /** Every bet must have come to its end. Gives how many of them have no row, as their answers were lost. */
  close({ bets, wagered, payout }: Pick<StatsTotals, 'bets' | 'wagered' | 'payout'>): number {
    const sums = (count: number, ...money: number[]) =>
      [count, ...money.map((sum) => sum.toFixed(6))].join(', ');
    const [shown, counted] = [sums(this.rows, this.#wagered, this.#payout), sums(bets, wagered, payout)];
    if (shown !== counted) this.faults.push(`The rows come to ${shown}, the statistics to ${counted}.`);
    for (const bet of this.#booked.values()) {
      const lost = this.#lost.get(bet.identifier ?? '');
      if (!lost) this.faults.push(`${name(bet)} has no row.`);
      else if (!lost.isTold) this.faults.push(`${name(bet)} was lost, and its player was not told.`);
    }
    return this.#booked.size;
  }
}

const name = ({ game, id, identifier }: LedgerBet) => `${game} ${id} (${identifier})`;
