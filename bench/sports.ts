// Copies bets from the feed by the rules of three players, and compares the copies with what the rules allow.
// Then plays a long feed: memory use and the speed of the list should stay the same.
// npm run bench -- sports [minutes of copying at 5 bets a second] [minutes of a feed at 50 bets a second]
import { setTimeout as pause } from 'node:timers/promises';
import { paramsFor, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { expectedCopies, RULE_SETS, selectionsOf, setRules, startCopying } from '../practice/sports-page.ts';

const [copying = 10, watching = 60] = process.argv.slice(3).map(Number);
const PARTS = 6;
/** The long feed is played in fast motion, with this many bets at once. */
const BUNDLE = 300;

const accounts = RULE_SETS.map(() => ({ balances: { usdt: 100_000 } }));
const play = await startPlaying({ simulator: { seed: 'bench', accounts } });
const { simulator, shell } = play;
await play.signIn();
const pages: PageHandle[] = [];
for (const [place, account] of simulator.accounts.entries()) {
  const page = await play.openGame('sports', paramsFor(simulator, account, shell.userAgent, 'sports'));
  await setRules(page, RULE_SETS[place]!);
  await startCopying(page);
  pages.push(page);
}

const end = new AbortController();
const betting = simulator.sports.keepBetting(5, end.signal).catch(() => {});
await pause(copying * 60_000);
end.abort();
await betting;
await pause(3000);
for (const [place, account] of simulator.accounts.entries()) {
  const wanted = expectedCopies(simulator, account.name, RULE_SETS[place]!);
  const placed = simulator.sports.placed.filter((bet) => bet.account === account).map(selectionsOf);
  const twice = placed.length - new Set(placed).size;
  const strange = placed.filter((bet) => !wanted.includes(bet)).length;
  const left = wanted.filter((bet) => !placed.includes(bet)).length;
  console.log(
    `Rules ${place + 1}: ${placed.length} copies of ${wanted.length}, ${twice} twice, ${strange} strange, ${left} left out`,
  );
}

for (const page of pages.splice(1)) page.window.close();
const [page] = pages as [PageHandle];
await page.click('.sports-start');
const { session } = await page.window.page.attached;
const bets = watching * 60 * 50;
for (let part = 0; part <= PARTS; part++) {
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  const { nodes } = await session.send('Memory.getDOMCounters');
  const slowest = await page.run(async () => {
    const gaps: number[] = [];
    let last = performance.now();
    while (gaps.length < 120) {
      await new Promise(requestAnimationFrame);
      gaps.push(performance.now() - last);
      last = performance.now();
    }
    return gaps.sort((a, b) => a - b)[Math.floor(gaps.length * 0.95)]!;
  });
  console.log(
    `${String((bets / PARTS) * part).padStart(7)} bets of the feed: ${(usedSize / 1e6).toFixed(1)} MB, ${nodes} nodes, 95 of 100 frames within ${slowest.toFixed(0)} ms`,
  );
  if (part === PARTS) break;
  for (let sent = 0; sent < bets / PARTS; sent += BUNDLE) {
    simulator.sports.bustle(BUNDLE);
    // Waits until the list shows the last of these bets.
    await page.waitFor(
      (id) => document.querySelector<HTMLElement>('.sports-table tbody tr')?.dataset.bet === id,
      simulator.sports.shown.findLast(({ type }) => type === 'SportBet')!.id,
    );
  }
}
await play.stop();
