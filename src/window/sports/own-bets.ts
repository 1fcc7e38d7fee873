import type { CopyRecord, OwnSportBet } from '../../common/sports/copies.ts';
import type { CopyBooks } from './books.ts';
import type { SportsCasino } from './casino.ts';
import { FINAL_STATUSES } from './queries.ts';

/** Whether the payout of the bet is final. */
export function isSettled({ active, status, payout }: OwnSportBet): boolean {
  return active === false && FINAL_STATUSES.includes(status) && payout !== null;
}

export const UNCONFIRMED = 'confirmation required';

export interface OwnBetLists {
  readonly active: readonly OwnSportBet[];
  /** The latest first. */
  readonly history: readonly OwnSportBet[];
}

const MOST_LOOKUPS = 10;

type OwnBetQueries = Pick<SportsCasino, 'getActive' | 'getHistory' | 'lookupOwn'>;
type ConfirmedBooks = Pick<CopyBooks, 'records' | 'keep'>;

/** Follows the player's own bets at the casino, and records what has become of the copies. */
export class OwnBets {
  readonly #casino: OwnBetQueries;
  readonly #books: ConfirmedBooks;
  #lists: OwnBetLists = { active: [], history: [] };
  #refreshing: Promise<unknown> | null = null;
  /** The position at which the next look-ups of single bets begin. */
  #turn = 0;

  constructor(casino: OwnBetQueries, books: ConfirmedBooks) {
    this.#casino = casino;
    this.#books = books;
  }

  /**
   * Asks the casino for the player's bets. Simultaneous callers share one refresh. Returns null, or the
   * reason if neither list could be read. Fails if the copies can't be recorded.
   */
  refresh(): Promise<unknown> {
    this.#refreshing ??= this.#refresh().finally(() => {
      this.#refreshing = null;
    });
    return this.#refreshing;
  }

  async #refresh(): Promise<unknown> {
    const answers = await Promise.allSettled([this.#casino.getActive(), this.#casino.getHistory()]);
    const [active, history] = answers.map((answer) => (answer.status === 'fulfilled' ? answer.value : null));
    this.#lists = { active: active ?? this.#lists.active, history: history ?? this.#lists.history };

    const told = new Map([...(active ?? []), ...(history ?? [])].map((bet) => [bet.id, bet]));
    const open = this.#books.records.filter(({ id, state }) => id !== null && state !== 'settled');
    for (const id of this.#takeTurn(open.flatMap(({ id }) => (id && !told.has(id) ? [id] : [])))) {
      const bet = await this.#casino.lookupOwn(id).catch(() => null);
      if (bet) told.set(id, bet);
    }
    const changed = open.flatMap((copy) => {
      const bet = told.get(copy.id ?? '');
      const next = bet ? confirmed(copy, bet) : copy;
      return JSON.stringify(next) === JSON.stringify(copy) ? [] : [next];
    });
    if (changed.length > 0) await this.#books.keep(changed);
    const [failure] = answers.flatMap((answer) => (answer.status === 'rejected' ? [answer.reason] : []));
    return active || history ? null : failure;
  }

  /** Returns only a few ids at a time, so that a long list is looked up over several refreshes. */
  #takeTurn(ids: readonly string[]): readonly string[] {
    if (ids.length === 0) return ids;
    const start = this.#turn % ids.length;
    const taken = [...ids.slice(start), ...ids.slice(0, start)].slice(0, MOST_LOOKUPS);
    this.#turn = (start + taken.length) % ids.length;
    return taken;
  }

  /** The bets from the casino's lists, and the copies that these lists don't contain. */
  get lists(): OwnBetLists {
    const bets = new Map([...this.#lists.history, ...this.#lists.active].map((bet) => [bet.id, bet]));
    for (const copy of this.#books.records) {
      if (copy.row) bets.set(copy.row.id, copy.row);
      else if (copy.state === 'uncertain') bets.set(copy.id ?? copy.key, placeholder(copy));
    }
    const all = [...bets.values()].sort((a, b) => timeOf(b) - timeOf(a));
    return {
      active: all.filter((bet) => !isSettled(bet)).map((bet) => ({ ...bet, active: true })),
      history: all.filter(isSettled),
    };
  }
}

function timeOf({ createdAt }: OwnSportBet): number {
  return Date.parse(createdAt) || 0;
}

function confirmed(copy: CopyRecord, bet: OwnSportBet): CopyRecord {
  const row = { ...bet, createdAt: bet.createdAt || copy.createdAt };
  return { ...copy, row, state: isSettled(bet) ? 'settled' : 'accepted' };
}

/** Returns a row for a copy that may have been placed. */
function placeholder({ id, key, event, amount, currency, createdAt }: CopyRecord): OwnSportBet {
  return {
    id: id ?? key,
    iid: null,
    amount,
    currency,
    status: UNCONFIRMED,
    active: true,
    payout: null,
    payoutMultiplier: null,
    potentialMultiplier: null,
    createdAt,
    updatedAt: createdAt,
    event,
    outcomes: [],
  };
}

/** The sums of the copies since the window was opened, in one currency. */
export interface SportsSessionSummary {
  readonly staked: number;
  readonly returned: number;
  readonly profit: number;
  readonly wins: number;
  readonly losses: number;
  readonly copies: number;
  /** From all sessions, because the player must still check these copies. */
  readonly uncertain: number;
}

export function summarize(
  records: readonly CopyRecord[],
  sessionId: string,
  currency: string,
): SportsSessionSummary {
  const rows = records.flatMap(({ row, ...copy }) =>
    row && copy.sessionId === sessionId && row.currency === currency ? [row] : [],
  );
  const settled = rows.filter(isSettled).map(({ amount, payout }) => ({ amount, payout: payout ?? 0 }));
  const sum = (amounts: readonly number[]) => amounts.reduce((total, amount) => total + amount, 0);
  return {
    copies: rows.length,
    staked: sum(rows.map(({ amount }) => amount)),
    returned: sum(settled.map(({ payout }) => payout)),
    profit: sum(settled.map(({ amount, payout }) => payout - amount)),
    wins: settled.filter(({ amount, payout }) => payout > amount).length,
    losses: settled.filter(({ amount, payout }) => payout < amount).length,
    uncertain: records.filter(({ state }) => state === 'uncertain').length,
  };
}
