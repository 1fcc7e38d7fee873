// Simulates an indecisive player in fast motion, while the casino loses answers and makes other faults. Each
// bet must be the one that its window shows, and have exactly one row, or its player was told of it.
// With `told`, it prints all that the player does.
// npm run bench -- walk 10 SEED dice,hilo told
import { walk } from './walk/walk.ts';

const [minutes = '10', seed = Math.random().toString(36).slice(2, 8), games = 'all', told] =
  process.argv.slice(3);
console.log(`To walk the same way again: npm run bench -- walk ${minutes} ${seed} ${games}`);

const began = performance.now();
const { bets, faults } = await walk({
  minutes: Number(minutes),
  seed,
  games: games === 'all' ? undefined : games.split(','),
  tell: told ? console.log : undefined,
});
const counts = Object.entries(bets).map(([game, count]) => `${game} ${count}`);
console.log(`Bets: ${counts.join(', ')}.`);
console.log(`${((performance.now() - began) / 1000).toFixed(0)} s, ${faults.length} faults.`);
for (const fault of faults.slice(0, 30)) console.log(`WRONG: ${fault}`);
if (faults.length > 0) process.exitCode = 1;
