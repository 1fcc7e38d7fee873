import { isAmount, withoutNoise } from '../money/wallet.ts';
import { outcomeOfBet } from '../outcome.ts';
import { add, emptySum } from '../sum.ts';
import { ScriptError } from './fault.ts';
import type { LastBet, RunCounters, ScriptBetResult } from './records.ts';

const SMALLEST_PLACES = 12;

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

export class RunTally {
  submitted = 0;
  readonly #counts = { bets: 0, wins: 0, losses: 0, ties: 0, winStreak: 0, lossStreak: 0 };
  readonly #sums = { wagered: emptySum(), payout: emptySum(), profit: emptySum(), profitUsd: emptySum() };

  /** `usdRate`: 0 if it isn't known. */
  count({ amount, payout, profit, outcome }: LastBet, usdRate: number): void {
    const counts = this.#counts;
    counts.bets += 1;
    counts[COUNTERS[outcome]] += 1;
    if (outcome !== 'tie') {
      counts.winStreak = outcome === 'win' ? counts.winStreak + 1 : 0;
      counts.lossStreak = outcome === 'loss' ? counts.lossStreak + 1 : 0;
    }
    const amounts = { wagered: amount, payout, profit, profitUsd: profit * usdRate };
    for (const name of SUMS) add(this.#sums[name], amounts[name]);
  }

  read(inFlight: number): RunCounters {
    const { wagered, payout, profit, profitUsd } = this.#sums;
    return {
      ...this.#counts,
      submitted: this.submitted,
      inFlight,
      wagered: withoutResidue(wagered.value),
      payout: withoutResidue(payout.value),
      profit: withoutResidue(profit.value),
      profitUsd: withoutResidue(profitUsd.value),
    };
  }
}
