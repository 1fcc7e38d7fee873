// What it costs a bet that its seed may not change below it: round trips to the main process, and time.
// npm run build && node --import tsx bench/seeds.ts
import { startPlaying } from '../e2e/application.ts';
import { quantile } from './figures.ts';

const ROUNDS = 10;
const BETS = 50;

/** Runs in a game window: times of bets, one after the other, in ms. */
async function bet(url: string, token: string, count: number, isTracked: boolean): Promise<number[]> {
  const { VornSeedActivity: activity } = globalThis;
  if (!isTracked) globalThis.VornSeedActivity = undefined;
  const headers = { 'Content-Type': 'application/json', 'x-access-token': token };
  const choice = { target: 50.5, condition: 'above', amount: 0.001, currency: 'usdt' };
  const times: number[] = [];
  for (let i = 0; i < count; i++) {
    const body = JSON.stringify({ ...choice, identifier: crypto.randomUUID() });
    const start = performance.now();
    const response = await stakeFetch(url, { method: 'POST', headers, body });
    if (!response.ok) throw new Error(await response.text());
    times.push(performance.now() - start);
  }
  globalThis.VornSeedActivity = activity;
  return times;
}

const play = await startPlaying();
const page = await play.openGame('dice');
await page.waitFor(() => VornSeedState?.get().ready);

let roundTrips = 0;
const { session } = await page.window.page.attached;
session.on('Runtime.bindingCalled', ({ payload }) => {
  if (payload.includes('"vorn-seed-command"')) roundTrips += 1;
});

const times: Record<'tracked' | 'free', number[]> = { tracked: [], free: [] };
const { url, account } = play.simulator;
for (let round = 0; round < ROUNDS; round++) {
  // In turns, so that whatever else the machine does slows both alike.
  for (const kind of ['free', 'tracked'] as const) {
    const isTracked = kind === 'tracked';
    times[kind].push(
      ...(await page.run(bet, `${url}/_api/casino/dice/roll`, account.token, BETS, isTracked)),
    );
  }
}
await play.stop();

const [free, tracked] = [quantile(times.free, 0.5), quantile(times.tracked, 0.5)];
console.log(`Round trips for the seed, each bet: ${roundTrips / times.tracked.length}`);
console.log(`A bet without them: median ${free.toFixed(1)} ms`);
console.log(`A bet with them:    median ${tracked.toFixed(1)} ms, ${(tracked - free).toFixed(1)} ms more`);
