import type { LedgerBet } from '../../simulator/ledger.ts';
import { getGame } from '../../src/common/games.ts';
import type { StatsTotals } from '../../src/common/statistics/snapshot.ts';

interface Lost {
  /** A message with this text tells the player about the bet. */
  readonly mark: string;
  isTold: boolean;
}

type Sums = Pick<StatsTotals, 'bets' | 'wagered' | 'payout'>;

const NONE: Sums = { bets: 0, wagered: 0, payout: 0 };
/** Sums may differ by this much, because they were added up in different orders. */
const SLACK = 1e-6;

/**
 * Compares the casino's books with what the players have seen, bet by bet. Forgets bets that agree, so that
 * two hours need no more memory than ten minutes.
 */
export class Books {
  readonly faults: string[] = [];
  rows = 0;
  /** The sums of the rows, by game. */
  readonly #shown = new Map<string, Sums>();
  readonly #booked = new Map<string, LedgerBet>();
  readonly #lost = new Map<string, Lost>();

  /** Called when the casino has settled a bet. */
  book(bet: LedgerBet): void {
    this.#booked.set(bet.id, bet);
  }

  /** Called when a game window has a new row. */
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

  /** Called when a bet is uncertain. */
  lose(identifier: string, mark: string): void {
    this.#lost.set(identifier, { mark, isTold: false });
  }

  /** Called with each message that the player reads. */
  tell(text: string): void {
    for (const bet of this.#lost.values()) bet.isTold ||= text.includes(bet.mark);
  }

  /** Compares the rows of a game with what the statistics have counted. */
  compare(game: string, counted: Sums): void {
    const shown = this.#shown.get(game);
    if (!shown) return void this.faults.push(`${game} has no row at all.`);
    // A hand has no row if its last answer was lost, but the live feed may tell the statistics its result.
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

  /** Checks the bets without a row, when no bet is open. Returns how many there are. */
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
