import { isAmount, withoutNoise } from '../money/wallet.ts';
import { outcomeOfBet } from '../outcome.ts';
import { RecentMap } from '../recent.ts';
import { add, emptySum } from '../sum.ts';
import { ScriptError } from './fault.ts';
import type { LastBet, RunCounters, ScriptBetResult } from './records.ts';

const SMALLEST_PLACES = 12;
/** The latest bets that are recognised when they are told again. */
const MAX_COUNTED = 512;

/** Removes rounding errors. A script that stops at a loss of 0.1 must not read 0.09999999999999999. */
export function withoutResidue(amount: number): number {
  return Number(withoutNoise(amount).toFixed(SMALLEST_PLACES));
}

/** Checks a settled bet, and adds its profit and outcome. */
export function judge(result: ScriptBetResult, game: string, currency: string): LastBet {
  const { amount, payout, payoutMultiplier } = result;
  if (![amount, payout, payoutMultiplier].every(isAmount)) {
    throw new ScriptError('invalid-result', 'The settled bet has no valid amount, payout or multiplier.');
  }
  if (result.currency !== currency || result.game !== game) {
    throw new ScriptError('invalid-result', 'The settled bet is of another game or currency than this run.');
  }
  const outcome = payoutMultiplier === 1 ? 'tie' : outcomeOfBet(amount, payout, payoutMultiplier);
  return { ...result, profit: withoutResidue(payout - amount), outcome };
}

const COUNTERS = { win: 'wins', loss: 'losses', tie: 'ties' } as const;
const SUMS = ['wagered', 'payout', 'profit', 'profitUsd'] as const;

/** Counts the settled bets of a run. */
export class RunTally {
  lastBet: LastBet | null = null;
  /** The value of one unit of the run's currency in US dollars. 0: not known yet. */
  usdRate = 0;
  readonly #counted = new RecentMap<string, true>(MAX_COUNTED);
  readonly #counts = { bets: 0, wins: 0, losses: 0, ties: 0, winStreak: 0, lossStreak: 0 };
  readonly #sums = { wagered: emptySum(), payout: emptySum(), profit: emptySum(), profitUsd: emptySum() };

  hasCounted(betId: string): boolean {
    return this.#counted.has(betId);
  }

  count(bet: LastBet): void {
    const { amount, payout, profit, outcome } = bet;
    this.lastBet = bet;
    this.#counted.set(bet.id, true);
    const counts = this.#counts;
    counts.bets += 1;
    counts[COUNTERS[outcome]] += 1;
    if (outcome !== 'tie') {
      counts.winStreak = outcome === 'win' ? counts.winStreak + 1 : 0;
      counts.lossStreak = outcome === 'loss' ? counts.lossStreak + 1 : 0;
    }
    const amounts = { wagered: amount, payout, profit, profitUsd: profit * this.usdRate };
    for (const name of SUMS) add(this.#sums[name], amounts[name]);
  }

  /** Returns all counters of the run. The `PlanQueue` counts the bets that were sent, and those in flight. */
  read({ submitted, inFlight }: Pick<RunCounters, 'submitted' | 'inFlight'>): RunCounters {
    const { wagered, payout, profit, profitUsd } = this.#sums;
    return {
      ...this.#counts,
      submitted,
      inFlight,
      wagered: withoutResidue(wagered.value),
      payout: withoutResidue(payout.value),
      profit: withoutResidue(profit.value),
      profitUsd: withoutResidue(profitUsd.value),
    };
  }
}
