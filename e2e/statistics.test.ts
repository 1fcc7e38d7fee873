import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import { type Playing, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';

const WINDOWS = 3;
const BETS = 15;
const LOST = 5;
const PATIENCE_MS = 60_000;

let play: Playing;
before(async () => {
  play = await startPlaying();
});
after(() => play.stop());

async function startBetting(page: PageHandle, amount: string): Promise<void> {
  await page.type('.dice-basic-controls input.number', amount);
  await page.type('#betLimitInput', String(BETS));
  await page.click('.dice-start-button');
}

/** Runs in the page. */
function readPanel(): readonly (string | undefined)[] {
  const texts = document.querySelectorAll(
    '.vorn-live-stats-badge, .vorn-live-stats-summary .vorn-live-stats-amount, .vorn-live-stats-outcomes > :not([hidden]) strong',
  );
  return Array.from(texts, (node) => node.textContent?.replaceAll(',', ''));
}

/** Returns what the panel must show, according to the casino's books. */
function expectedPanel(): readonly string[] {
  const { ledger } = play.simulator;
  const { bets, profit, amount } = ledger.totals({ currency: 'usdt' });
  const wins = ledger.bets.filter((bet) => Number(bet.payout) > Number(bet.amount)).length;
  const sums = [profit, amount].map((sum) => Number(sum).toFixed(8));
  return [...sums, `${bets} bets`, String(wins), String(bets - wins)];
}

test('the panel of one window shows what the casino has booked for all windows', async () => {
  const pages: PageHandle[] = [];
  for (let i = 0; i < WINDOWS; i++) pages.push(await play.openGame('dice'));
  const last = pages.at(-1)!;
  await last.waitFor(() => document.querySelector('.dice-start-button'));
  await last.click('.vorn-live-stats-launcher');

  await Promise.all(pages.map((page, i) => startBetting(page, `0.${i + 1}3`)));
  const { ledger } = play.simulator;
  const isComplete = () => ledger.totals({ currency: 'usdt' }).bets >= WINDOWS * BETS;
  const end = Date.now() + PATIENCE_MS;
  let shown = await last.run(readPanel);
  while (!(isComplete() && isDeepStrictEqual(shown, expectedPanel())) && Date.now() < end) {
    await pause(100);
    shown = await last.run(readPanel);
  }
  assert.ok(isComplete());
  assert.deepEqual(shown, expectedPanel());
});

test('bets with lost answers count as unknown, and no booked bet is missing', async () => {
  const { simulator } = play;
  const before = simulator.ledger.bets.length;
  simulator.misbehave({ on: 'dice', times: LOST, answer: 'cut', booked: true });
  const page = await play.openGame('dice');
  await startBetting(page, '0.1');
  await page.click('.vorn-live-stats-launcher');
  await page.waitFor(
    (booked, lost) => {
      const [wins, losses, unknown] = Array.from(
        document.querySelectorAll('.vorn-live-stats-outcomes > :not([hidden]) strong'),
        ({ textContent }) => Number(textContent),
      );
      return wins! + losses! + unknown! === booked && unknown === lost;
    },
    before + BETS,
    LOST,
  );
  assert.equal(simulator.ledger.bets.length, before + BETS);
});

test('a panel that the player has not moved never covers the controls, however small the window is', async () => {
  const page = await play.openGame('dice');
  await page.waitFor(() => document.querySelector('.dice-start-button'));
  await page.click('.vorn-live-stats-launcher');
  for (const width of [1300, 900, 640]) {
    await page.resize({ width, height: 600 });
    await page.waitFor(() => {
      const { left, top } = document.querySelector('.dice-start-button')!.getBoundingClientRect();
      return document.elementFromPoint(left + 10, top + 10)?.matches('.dice-start-button');
    });
  }
  await page.resize({ width: 1300, height: 600 });
  await page.waitFor(() => document.querySelector('.vorn-sidebar-handle:not([hidden])'));
  await page.resize({ width: 640, height: 600 });
  // The controls are below the board again, so the panel can be below its button.
  await page.waitFor(() => {
    const [button, panel] = ['.vorn-live-stats-launcher', '.vorn-live-stats'].map((s) =>
      document.querySelector(s)!.getBoundingClientRect(),
    );
    return Math.abs(button!.right - panel!.right) < 1;
  });
});

test('in a small window the panel ends above Start and leaves the header free', async () => {
  const page = await play.openGame('dice');
  await page.resize({ width: 650, height: 450 });
  await page.click('.vorn-live-stats-launcher');
  await page.waitFor(() => {
    const [header, panel, start] = ['.game-shell-header', '.vorn-live-stats', '.dice-start-button'].map((s) =>
      document.querySelector(s)!.getBoundingClientRect(),
    );
    return panel!.height > 0 && panel!.top >= header!.bottom - 1 && panel!.bottom < start!.top;
  });
});
