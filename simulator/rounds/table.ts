import { randomUUID } from 'node:crypto';
import type { Account } from '../accounts.ts';
import { multiply, toText, type Units } from '../amount.ts';
import type { Casino, PlacedBet } from '../casino.ts';
import { readCurrency, readStake } from '../currencies.ts';
import { type Draw, drawNumbers } from '../fair.ts';
import { type Fields, readNumber } from '../game.ts';
import type { LedgerBet } from '../ledger.ts';
import type { Misbehaviour } from '../misbehaviour.ts';

/** A bet in a round of crash or slide. */
export interface LiveBet {
  readonly account: Account;
  entry: LedgerBet;
  readonly stake: Units;
  readonly cashoutAt: number;
  readonly mood: Misbehaviour;
}

export interface Round {
  readonly id: string;
  readonly startTime: string;
  status: string;
  /** The start of the current status. `until` is its end. */
  timestamp: string;
  until: number;
  /** The current multiplier. At the end of the round: the result. */
  multiplier: number;
  elapsed: number;
  readonly bets: LiveBet[];
}

/** Receives each change of a round, and each bet that has ended. */
export interface Crier {
  round(round: Round): void;
  ended(bet: PlacedBet, mood: Misbehaviour): void;
}

const HIGHEST_TARGET = 1_000_000;
const REMEMBERED_ROUNDS = 30;
/** After a bet, a fast round waits at least this long for further bets. */
const LAST_CALL_MS = 400;

/** Plays the rounds of crash or slide, one after another. */
export class RoundTable {
  /** The speed of the rounds. 1: as fast as at the real casino. */
  pace: number;
  round: Round = openRound();
  /** The past rounds, latest first. */
  readonly history: Round[] = [];
  readonly #game: string;
  readonly #casino: Casino;
  readonly #crier: Crier;
  readonly #draw: Draw;
  readonly #decided: number[] = [];
  #pause: NodeJS.Timeout | undefined;
  #goOn = () => {};
  /** The time when the phase would end without its minimum duration. */
  #due = 0;
  #next: Round = this.round;

  constructor(game: string, casino: Casino, pace: number, crier: Crier) {
    this.#game = game;
    this.#casino = casino;
    this.pace = pace;
    this.#crier = crier;
    this.#draw = drawNumbers({ serverSeedId: '', serverSeed: randomUUID(), clientSeed: game }, 0);
  }

  /** Sets the results of the next rounds. */
  decide(...multipliers: readonly number[]): void {
    this.#decided.push(...multipliers);
  }

  async run(play: (result: number) => Promise<void>): Promise<void> {
    while (true) {
      this.round = this.#next;
      this.#next = openRound();
      await play(this.#decided.shift() ?? Math.max(1, Math.floor(99 / (1 - this.#draw())) / 100));
      this.history.unshift(this.round);
      this.history.splice(REMEMBERED_ROUNDS);
    }
  }

  /** Stops the rounds. The current one is never finished. */
  stop(): void {
    clearTimeout(this.#pause);
  }

  /**
   * Sets and publishes the status of the round, and waits until it ends. `shortest`: its minimum duration.
   */
  async phase(status: string, ms: number, shortest = 0): Promise<void> {
    const paced = ms / this.pace;
    const lasts = Math.max(shortest, paced);
    const timestamp = new Date().toISOString();
    this.#due = Date.now() + paced;
    Object.assign(this.round, { status, timestamp, until: Date.now() + lasts });
    this.#crier.round(this.round);
    await this.wait(lasts);
  }

  wait(ms: number): Promise<void> {
    return new Promise((resolve) => {
      this.#goOn = resolve;
      this.#pause = setTimeout(resolve, ms).unref();
    });
  }

  /** The minimum duration only gives clients time to bet. After a bet, the phase may end sooner. */
  #callLast(): void {
    const rest = Math.max(LAST_CALL_MS, this.#due - Date.now());
    if (Date.now() + rest >= this.round.until) return;
    clearTimeout(this.#pause);
    this.#pause = setTimeout(this.#goOn, rest).unref();
  }

  /** Puts bets into this round, or the next if betting is closed. If one is invalid, all are refused. */
  place(
    account: Account,
    { currency: code, bets }: { readonly currency: unknown; readonly bets: readonly Fields[] },
    identifier: string | null,
    mood: Misbehaviour,
  ): readonly PlacedBet[] {
    const currency = readCurrency(code);
    const wishes = bets.map((fields) => readWish(fields, currency));
    account.check(
      currency,
      wishes.reduce((sum, { stake }) => sum + stake, 0n),
    );
    return wishes.slice(0, mood.accepted).map((wish) => this.#take(account, wish, identifier, mood));
  }

  #take(account: Account, wish: Wish, identifier: string | null, mood: Misbehaviour): PlacedBet {
    const { currency, stake, cashoutAt } = wish;
    account.move(currency, -stake);
    const isLate = mood.nextRound || this.round.status !== 'starting';
    const round = isLate ? this.#next : this.round;
    const entry: LedgerBet = {
      id: randomUUID(),
      iid: `house:${this.#casino.nextBetNumber++}`,
      game: this.#game,
      user: account.name,
      currency,
      amount: toText(stake),
      amountMultiplier: 1,
      payout: '0',
      payoutMultiplier: 0,
      identifier,
      state: { gameId: round.id, cashoutAt, result: 'pending' },
      at: new Date().toUTCString(),
    };
    round.bets.push({ account, entry, stake, cashoutAt, mood });
    account.liveBets.set(entry.id, entry);
    if (!isLate) this.#callLast();
    return { account, entry, active: true, change: -stake };
  }

  /** Settles the open bets for which `isOver` is true. `autocashout` pays their target, `busted` nothing. */
  settle(result: 'autocashout' | 'busted', isOver: (bet: LiveBet) => boolean): void {
    const open = this.round.bets.filter(({ entry }) => entry.state.result === 'pending');
    for (const bet of open.filter(isOver)) {
      const { account, entry, stake, cashoutAt, mood } = bet;
      const payoutMultiplier = mood.ending ? 1 : result === 'busted' ? 0 : cashoutAt;
      const payout = multiply(stake, payoutMultiplier);
      const at = new Date().toUTCString();
      bet.entry = {
        ...entry,
        payout: toText(payout),
        payoutMultiplier,
        state: { ...entry.state, result: mood.ending ?? result },
        at,
      };
      account.liveBets.delete(entry.id);
      account.move(entry.currency, payout);
      this.#casino.ledger.write(bet.entry, stake, payout);
      this.#crier.ended({ account, entry: bet.entry, active: false, change: payout }, mood);
    }
  }
}

interface Wish {
  readonly currency: string;
  readonly stake: Units;
  readonly cashoutAt: number;
}

function readWish(fields: Fields, currency: string): Wish {
  return {
    currency,
    stake: readStake(fields.amount, currency),
    cashoutAt: readNumber(fields, 'cashoutAt', 1.01, HIGHEST_TARGET, 8),
  };
}

export function openRound(): Round {
  const now = new Date().toISOString();
  return {
    id: randomUUID(),
    startTime: now,
    status: 'starting',
    timestamp: now,
    until: 0,
    multiplier: 1,
    elapsed: 0,
    bets: [],
  };
}
