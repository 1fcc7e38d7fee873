// Two hours of ten windows in fast motion, with everything that can go wrong on the way: is each bet that the casino has
// booked a row, once, or one that its player was told of? And does it take no more memory at the end?
// npm run bench -- hours 120 SEED
import { memoryInUse } from './figures.ts';
import { playHours } from './hours/hours.ts';

const minutes = Number(process.argv[3] ?? 120);
const seed = process.argv[4] ?? Math.random().toString(36).slice(2, 8);
console.log(
  `${minutes} minutes in fast motion. To play them again: npm run bench -- hours ${minutes} ${seed}`,
);

const began = performance.now();
const { rows, lost, faults } = await playHours({
  minutes,
  seed,
  tell(minute, bets) {
    const memory = (memoryInUse() / 2 ** 20).toFixed(1);
    const took = ((performance.now() - began) / 1000).toFixed(0);
    console.log(`${String(minute).padStart(5)} min: ${bets} bets, ${memory} MiB, after ${took} s`);
  },
});
console.log(`${rows} bets are rows, and of ${lost} more their players were told.`);
for (const fault of faults.slice(0, 20)) console.log(`WRONG: ${fault}`);
if (faults.length > 0) process.exitCode = 1;
