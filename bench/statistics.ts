// Measures the cost of the statistics: the time for each bet, and the memory for up to a million bets.
// node --import tsx bench/statistics.ts
import { GAMES } from '../src/common/games.ts';
import { createStore } from '../src/common/statistics/store.ts';
import { memoryInUse } from './figures.ts';

function measure(bets: number): void {
  const before = memoryInUse();
  const store = createStore({ currency: 'btc' });
  const start = performance.now();
  for (let i = 0; i < bets; i++) {
    const { id: game, title: label } = GAMES[i % 10]!;
    const payout = i % 2 ? 0.00000002 : 0;
    const payoutMultiplier = payout * 1e8;
    store.record({ id: `bet:${i}`, game, label, currency: 'btc', amount: 1e-8, payout, payoutMultiplier });
  }
  const microseconds = ((performance.now() - start) * 1000) / bets;
  const kilobytes = (memoryInUse() - before) / 1024;
  const { seriesPoints } = store.diagnostics();
  console.log(
    `${bets.toLocaleString('en')} bets: ${microseconds.toFixed(2)} µs each, ${kilobytes.toFixed(0)} KiB kept, ${seriesPoints} points in the curve`,
  );
}

measure(10_000);
measure(10_000);
measure(1_000_000);
