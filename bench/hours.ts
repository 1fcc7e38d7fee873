// Plays two hours in twelve windows in fast motion, while everything goes wrong that can. Each bet in the
// casino's books must have exactly one row, or its player was told of it. Memory use must not grow.
// npm run bench -- hours 120 SEED
import { memoryInUse } from './figures.ts';
import { playHours } from './hours/hours.ts';

/**
 * How much memory use may grow after the first ten minutes, in MiB. Some growth is normal: the casino's books
 * fill up, and the engine goes on compiling. Keeping 300 bytes of each bet would exceed this.
 */
const MOST_GROWTH = 18;

const minutes = Number(process.argv[3] ?? 120);
const seed = process.argv[4] ?? Math.random().toString(36).slice(2, 8);
console.log(
  `${minutes} minutes in fast motion. To play them again: npm run bench -- hours ${minutes} ${seed}`,
);

const began = performance.now();
/** Memory use in MiB, measured every ten minutes. */
const memory: number[] = [];
const { rows, lost, faults } = await playHours({
  minutes,
  seed,
  tell(minute, bets) {
    memory.push(memoryInUse() / 2 ** 20);
    const took = ((performance.now() - began) / 1000).toFixed(0);
    const figures = `${bets} bets, ${memory.at(-1)!.toFixed(1)} MiB, after ${took} s`;
    console.log(`${String(minute).padStart(5)} min: ${figures}`);
  },
});
console.log(`${rows} bets are rows, and of ${lost} more their players were told.`);
for (const fault of faults.slice(0, 20)) console.log(`WRONG: ${fault}`);
const [, afterTenMinutes = Number.NaN] = memory;
const isGrowing = memory.at(-1)! > afterTenMinutes + MOST_GROWTH;
if (isGrowing) console.log('WRONG: the memory grows.');
if (faults.length > 0 || isGrowing) process.exitCode = 1;
