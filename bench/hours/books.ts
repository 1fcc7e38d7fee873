import type { LedgerBet } from '../../simulator/ledger.ts';
import { getGame } from '../../src/common/games.ts';
import type { StatsTotals } from '../../src/common/statistics/snapshot.ts';

interface Lost {
  /** The words by which the player learns of this bet. */
  readonly mark: string;
  isTold: boolean;
}

type Sums = Pick<StatsTotals, 'bets' | 'wagered' | 'payout'>;

const NONE: Sums = { bets: 0, wagered: 0, payout: 0 };
/** Of sums that were added up in another order. */
const SLACK = 1e-6;

/**
 * Compares bet by bet what the casino has booked with what the players have seen. Whatever agrees is forgotten at once,
 * so that two hours take no more room than ten minutes.
 */
export class Books {
  /** What does not agree, each in a sentence. */
  readonly faults: string[] = [];
  /** How many there are. */
  rows = 0;
  /** What they come to, by their games. */
  readonly #shown = new Map<string, Sums>();
  readonly #booked = new Map<string, LedgerBet>();
  readonly #lost = new Map<string, Lost>();

  /** The casino has settled a bet. */
  book(bet: LedgerBet): void {
    this.#booked.set(bet.id, bet);
  }

  /** The window of a game lists a bet. */
  row(game: string, id: string, amount: number, payout: number): void {
    const bet = this.#booked.get(id);
    this.#booked.delete(id);
    this.rows += 1;
    this.#shown.set(game, add(this.#shown.get(game) ?? NONE, { bets: 1, wagered: amount, payout }));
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

  /** Compares the rows of a game with what the statistics have counted. */
  compare(game: string, counted: Sums): void {
    const shown = this.#shown.get(game);
    if (!shown) return void this.faults.push(`${game} has no row at all.`);
    // How a hand has ended whose last answer was lost, they may know by the live feed.
    const isHand = getGame(game)!.course === 'steps';
    const lost = [...this.#booked.values()].filter((bet) => isHand && bet.game === game);
    const most = lost
      .map(({ amount, payout }) => ({ bets: 1, wagered: Number(amount), payout: Number(payout) }))
      .reduce(add, shown);
    const isWrong = (sum: keyof Sums) =>
      counted[sum] < shown[sum] - SLACK || counted[sum] > most[sum] + SLACK;
    if ((['bets', 'wagered', 'payout'] as const).some(isWrong))
      this.faults.push(`The rows of ${game} come to ${text(shown)}, the statistics to ${text(counted)}.`);
  }

  /** Every bet must have come to its end. Gives how many of them have no row, as their answers were lost. */
  close(): number {
    for (const bet of this.#booked.values()) {
      const lost = this.#lost.get(bet.identifier ?? '');
      if (!lost) this.faults.push(`${name(bet)} has no row.`);
      else if (!lost.isTold) this.faults.push(`${name(bet)} was lost, and its player was not told.`);
    }
    return this.#booked.size;
  }
}

const name = ({ game, id, identifier }: LedgerBet) => `${game} ${id} (${identifier})`;
const text = ({ bets, wagered, payout }: Sums) => [bets, wagered, payout].join(', ');

function add(one: Sums, other: Sums): Sums {
  return {
    bets: one.bets + other.bets,
    wagered: one.wagered + other.wagered,
    payout: one.payout + other.payout,
  };
}
