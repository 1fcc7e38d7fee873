// Measures how much time the application adds to a bet, with the lease that holds its seed. Sends the same
// bet from the casino's own page and from a game window.
// npm run bench -- road
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { openApplication, paramsFor, takeWheel } from '../practice/application.ts';
import { removeFolder } from '../practice/until.ts';
import type { ChromiumPage } from '../src/shell/chromium/chromium-page.ts';
import { quantile } from './figures.ts';

const ROUNDS = 12;
const BETS = 50;
/** These bets are not measured. They are as many as a player places in the first minute. */
const WARM_UP_ROUNDS = 12;
/** A real casino needs about this long for an answer. */
const DISTANCE_MS = 30;

interface Bets {
  readonly url: string;
  readonly token: string;
  readonly count: number;
}

/**
 * Runs in a page. Places bets one after the other, and returns how long each took, in ms. In a game window,
 * `stakeFetch` sends them through the application.
 */
async function bet({ url, token, count }: Bets): Promise<number[]> {
  const send = globalThis.stakeFetch ?? fetch;
  const headers = { 'Content-Type': 'application/json', 'x-access-token': token };
  const choice = { target: 50.5, condition: 'above', amount: 0.001, currency: 'usdt' };
  const times: number[] = [];
  for (let i = 0; i < count; i++) {
    const body = JSON.stringify({ ...choice, identifier: crypto.randomUUID() });
    const start = performance.now();
    const response = await send(url, { method: 'POST', headers, body });
    const answer = await response.text();
    if (!response.ok) throw new Error(answer);
    times.push(performance.now() - start);
  }
  return times;
}

const apart = fork(fileURLToPath(new URL('casino-apart.ts', import.meta.url)), {
  execArgv: ['--import', 'tsx'],
});
const [{ casino, account }] = await once(apart, 'message');
const profileFolder = mkdtempSync(join(tmpdir(), 'vorn-road-'));
const { application, shell, casinoPages } = await openApplication(casino, profileFolder);
const page = await takeWheel(
  shell,
  application.openGame(paramsFor(casino, account, shell.userAgent, 'dice')),
);
await page.waitFor(() => VornSeedState?.get().ready);
const inPage = `(...args) => { const __name = (named) => named; return (${bet})(...args); }`;

async function compare(rounds: number, count: number): Promise<{ direct: number; through: number }> {
  const bets = { url: `${casino.url}/_api/casino/dice/roll`, token: account.token, count };
  const direct: number[] = [];
  const through: number[] = [];
  // In turns, so that other work of the machine slows both down equally.
  for (let round = 0; round < rounds; round++) {
    direct.push(...(await casinoPages[0]!.run<number[]>(inPage, bets)));
    through.push(...(await page.window.run<number[]>(inPage, bets)));
  }
  return { direct: quantile(direct, 0.5), through: quantile(through, 0.5) };
}

/**
 * Measures an empty call into a page and back. A bet needs two of these. The pause lets the processes fall
 * asleep first, as they do while a bet is in flight.
 */
async function measureCall({ page: there }: ChromiumPage): Promise<number> {
  const { session } = await there.attached;
  const times: number[] = [];
  for (let i = 0; i < 200; i++) {
    await pause(5);
    const start = performance.now();
    await session.send('Runtime.evaluate', { expression: '0' });
    times.push(performance.now() - start);
  }
  return quantile(times, 0.5);
}

await compare(WARM_UP_ROUNDS, BETS);
const near = await compare(ROUNDS, BETS);
console.log(`A bet sent by the casino's page: median ${near.direct.toFixed(1)} ms`);
console.log(`The same from a game window:     median ${near.through.toFixed(1)} ms`);
console.log(`The application adds ${(near.through - near.direct).toFixed(1)} ms to a bet.`);
const empty = (await measureCall(casinoPages[0]!)) + (await measureCall(page.window));
console.log(`On this machine, two empty calls into a page and back take ${empty.toFixed(1)} ms.`);

apart.send(DISTANCE_MS);
const far = await compare(ROUNDS, BETS / 2);
const ratio = far.through / far.direct;
console.log(`With a casino that answers after ${DISTANCE_MS} ms it takes ${ratio.toFixed(2)} times as long.`);
await application.quit();
apart.disconnect();
await removeFolder(profileFolder);
