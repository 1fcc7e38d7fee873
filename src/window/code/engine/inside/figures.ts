import type { LastBet, RunCounters } from '../../../../common/scripts/records.ts';
import { withoutResidue } from '../../../../common/scripts/results.ts';

const COUNTED = ['bets', 'wins', 'losses', 'wagered', 'payout', 'profit'] as const;
type Counted = Readonly<Record<(typeof COUNTED)[number], number>>;

const BEST_OF = 10;

function add(list: readonly number[], value: number, sign: 1 | -1 = 1): readonly number[] {
  return [...list, value].sort((a, b) => sign * (b - a)).slice(0, BEST_OF);
}

const FRESH = {
  highestProfit: 0,
  lowestProfit: 0,
  highestBet: 0,
  highestLoss: 0,
  maxDrawdown: 0,
  streak: 0,
  previousMultiplier: 0,
  highestMultipliers: [] as readonly number[],
  bestB2bMultipliers: [] as readonly number[],
  winStreaks: [] as readonly number[],
  lossStreaks: [] as readonly number[],
};

/** The figures that a script can read about its run. They begin at the start, or at its last reset. */
export class Figures {
  #best = { ...FRESH };
  #baseline: Counted = { bets: 0, wins: 0, losses: 0, wagered: 0, payout: 0, profit: 0 };
  #startedAt = Date.now();

  reset(run: RunCounters): void {
    this.#best = { ...FRESH };
    this.#baseline = run;
    this.#startedAt = Date.now();
  }

  counted(run: RunCounters): Counted {
    const since = (name: keyof Counted) => withoutResidue(run[name] - this.#baseline[name]);
    return Object.fromEntries(COUNTED.map((name) => [name, since(name)])) as Counted;
  }

  /** Counts a bet. Returns its multiplier times the one before, or 0 unless both bets have won. */
  count({ amount, payoutMultiplier, profit, outcome }: LastBet, run: RunCounters): number {
    const best = this.#best;
    const total = this.counted(run).profit;
    best.highestBet = Math.max(best.highestBet, amount);
    best.highestLoss = Math.max(best.highestLoss, -profit);
    best.highestProfit = Math.max(best.highestProfit, total);
    best.lowestProfit = Math.min(best.lowestProfit, total);
    best.maxDrawdown = Math.max(best.maxDrawdown, withoutResidue(best.highestProfit - total));
    const both = payoutMultiplier > 1 && best.previousMultiplier > 1;
    const backToBack = both ? payoutMultiplier * best.previousMultiplier : 0;
    if (backToBack) best.bestB2bMultipliers = add(best.bestB2bMultipliers, backToBack);
    best.previousMultiplier = payoutMultiplier;
    if (outcome === 'win') {
      if (best.streak < 0) best.lossStreaks = add(best.lossStreaks, best.streak, -1);
      best.streak = Math.max(best.streak, 0) + 1;
      best.highestMultipliers = add(best.highestMultipliers, payoutMultiplier);
    } else if (outcome === 'loss') {
      if (best.streak > 0) best.winStreaks = add(best.winStreaks, best.streak);
      best.streak = Math.min(best.streak, 0) - 1;
    }
    return backToBack;
  }

  /** Returns all figures, under the names that scripts use. */
  read(run: RunCounters) {
    const best = this.#best;
    const { bets, wins, losses, wagered, payout, profit } = this.counted(run);
    const seconds = (Date.now() - this.#startedAt) / 1000;
    const perSecond = (value: number) => (seconds > 0 ? value / seconds : 0);
    const number = Math.max(1, bets);
    return {
      currentStreak: best.streak,
      streak: best.streak,
      rollNumber: number,
      betNumber: number,
      profit,
      wagered,
      wins,
      losses,
      highestProfit: best.highestProfit,
      lowestProfit: best.lowestProfit,
      highestBet: best.highestBet,
      highestLoss: best.highestLoss,
      rtp: wagered > 0 ? payout / wagered : 0,
      timeRunning: Math.floor(seconds),
      betsPerSecond: perSecond(bets),
      profitPerHour: perSecond(profit * 3600),
      drawdown: Math.max(0, withoutResidue(best.highestProfit - profit)),
      maxDrawdown: best.maxDrawdown,
      highestMultipliers: [...best.highestMultipliers],
      bestB2bMultipliers: [...best.bestB2bMultipliers],
      bestWinStreaks: best.streak > 0 ? add(best.winStreaks, best.streak) : [...best.winStreaks],
      worstLossStreaks: best.streak < 0 ? add(best.lossStreaks, best.streak, -1) : [...best.lossStreaks],
    };
  }
}
