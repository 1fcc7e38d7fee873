// Measures how soon the first window can be used, and what ten dice windows cost that bet every 100 ms:
// whether they keep their pace, visible and minimised, and how much of the machine they need.
// npm run bench -- windows
import { setTimeout as pause } from 'node:timers/promises';
import { startPlaying } from '../practice/application.ts';
import { loadOfChildren } from '../practice/processes.ts';
import { quantile } from './figures.ts';

const WINDOWS = 10;
const PERIOD_MS = 100;
const SECONDS = 15;

const started = performance.now();
// Each window has its own account, so that the casino's books tell them apart.
const accounts = Array.from({ length: WINDOWS }, () => ({ balances: { usdt: 10_000 } }));
const play = await startPlaying({ simulator: { accounts } });
await play.home.waitFor(() => document.querySelector('#loginForm:not([hidden])'));
console.log(`The first window can be used after ${((performance.now() - started) / 1000).toFixed(2)} s.`);

const { simulator } = play;
await play.signIn();
const arrivals = new Map(simulator.accounts.map(({ name }): [string, number[]] => [name, []]));
simulator.misbehave({
  on: 'dice',
  times: Number.POSITIVE_INFINITY,
  async wait() {
    arrivals.get(simulator.ledger.bets.at(-1)!.user)!.push(performance.now());
  },
});

const first = await play.openGame('dice', { betIntervalMs: PERIOD_MS });
await pause(2000);
const alone = loadOfChildren().bytes;
const others = simulator.accounts.slice(1).map((account) =>
  play.openGame('dice', {
    accessToken: account.token,
    cookieHeader: `session=${account.session}`,
    userName: account.name,
    betIntervalMs: PERIOD_MS,
  }),
);
const pages = [first, ...(await Promise.all(others))];
// Without a display, each window believes that it has the focus.
for (const page of pages.slice(1)) {
  await page.run(() => {
    document.hasFocus = () => false;
  });
}
for (const page of pages) {
  await page.type('.dice-basic-controls input.number', '0.01');
  await page.click('.dice-start-button');
}

async function measure(title: string): Promise<void> {
  await pause(2000);
  for (const times of arrivals.values()) times.length = 0;
  const before = loadOfChildren();
  await pause(SECONDS * 1000);
  const after = loadOfChildren();
  const lists = [...arrivals.values()];
  const gaps = lists.flatMap((times) => times.slice(1).map((time, i) => time - times[i]!));
  const late = quantile(gaps, 0.99) - PERIOD_MS;
  const bets = lists.reduce((sum, times) => sum + times.length, 0);
  const core = ((after.cpu - before.cpu) / SECONDS) * 100;
  console.log(
    `Ten windows, ${title} ${(bets / SECONDS).toFixed(1)} of 100 bets a second, late by ${late.toFixed(0)} ms at p99; ${core.toFixed(0)} % of a core`,
  );
  if (title === SEEN) {
    const each = (after.bytes - alone) / (WINDOWS - 1) / 2 ** 20;
    console.log(`Each further window takes ${each.toFixed(0)} MiB.`);
  }
}
const SEEN = 'in sight: ';
await measure(SEEN);
for (const { window } of pages) window.hide();
await measure('minimised:');
await play.stop();
