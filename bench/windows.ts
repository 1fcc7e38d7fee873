// Whether ten game windows that bet every 100 ms keep their pace, in sight and minimised.
// npm run build && node --import tsx bench/windows.ts
import { setTimeout as pause } from 'node:timers/promises';
import { startPlaying } from '../e2e/application.ts';

const GAMES = [
  'dice',
  'plinko',
  'primedice',
  'wheel',
  'dice',
  'plinko',
  'primedice',
  'wheel',
  'dice',
  'dice',
];
const SECONDS = 15;

const play = await startPlaying();
await play.signIn();
const pages = await Promise.all(GAMES.map((game) => play.openGame(game)));
for (const page of pages) {
  await page.type('.dice-basic-controls input.number', '0.01');
  await page.click('.dice-start-button');
}

const placed = () => play.simulator.ledger.totals({ currency: 'usdt' }).bets;
async function measure(title: string): Promise<void> {
  await pause(2000);
  const [before, start] = [placed(), performance.now()];
  await pause(SECONDS * 1000);
  const pace = ((placed() - before) * 1000) / (performance.now() - start);
  console.log(`Ten games, ${title} ${pace.toFixed(1)} of 100 bets a second`);
}
await measure('in sight: ');
for (const { window } of pages) window.hide();
await measure('minimised:');
await play.stop();
