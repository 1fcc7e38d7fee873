/*
 * Mounts the statistics panel in a page and plays the other side from Node: a real statistics
 * store answers the commands of the panel, and snapshots of it are pushed as updates. The tests
 * share the store, the panel and its page, and they run in order, each starting from the bets and
 * the open panel that the one before left. The wallet is a small stand-alone object in the page,
 * with a rate of 50,000 USD for one btc.
 */
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { closeBrowser, openPage, type ViewHandle } from '../../practice/harness.ts';
import type { Json } from '../../src/common/json.ts';
import type { LiveStatsCommand } from '../../src/common/statistics/command.ts';
import { createStore } from '../../src/common/statistics/store.ts';

/** Shows the panel on a page, with its button in the header. */
const SCRIPT = `
import { Emitter } from './src/common/signal.ts';
import { mount, unmount } from './src/window/statistics/client.ts';
const wallet = { view: { selectedCurrency: 'btc', displayFiat: false, fiatCurrency: 'USD',
  currencyConfig: { currencies: [{ name: 'btc', rates: [{ currency: 'usd', rate: 50000 }] }] } },
  unitChanged: new Emitter(), ratesChanged: new Emitter() };
const start = () => mount({ anchor: document.querySelector('header'), wallet });
Object.assign(globalThis, { wallet, start, unmount });
start();`;

const store = createStore({ currency: 'btc' });
/**
 * Collects what the panel asks for, so that a test can check when it began and stopped watching.
 */
const commands: LiveStatsCommand[] = [];
let page: ViewHandle;

/**
 * Records a lost bet of 1 btc and returns the new state, ready to be pushed. The id is built from
 * the revision of the store before the bet, so it need not be counted here.
 */
function lose(): Json {
  const id = `bet:${store.getRevision()}`;
  const basics = { game: 'dice', label: 'Dice', currency: 'btc' } as const;
  store.record({ ...basics, id, amount: 1, payout: 0, payoutMultiplier: 0 });
  return store.snapshot() as unknown as Json;
}

const shownBets = (wanted: string) =>
  page.waitFor((text) => document.querySelector('.vorn-live-stats-badge')?.textContent === text, wanted);

before(async () => {
  page = await openPage({
    html: '<header></header>',
    styles: ['wallet.css', 'statistics.css'],
    script: SCRIPT,
    // Any command gets the current snapshot as its answer. This is how a panel that opens late
    // learns of bets whose updates it missed.
    answer: (_, command) => {
      commands.push(command as LiveStatsCommand);
      return store.snapshot();
    },
  });
});
after(closeBrowser);

test('only an open panel follows the statistics, and it ignores an outdated update', async () => {
  // The panel is still closed, so this bet must not reach the badge.
  page.push('vorn-stats-update', lose());
  assert.equal(await page.run(() => document.querySelector('.vorn-live-stats-badge')?.textContent), '0 bets');

  await page.click('.vorn-live-stats-launcher');
  await shownBets('1 bet');
  // Taken while the store holds one bet, but pushed after the state with two, as if it had been
  // overtaken on the way.
  const overtaken = store.snapshot() as unknown as Json;
  page.push('vorn-stats-update', lose());
  page.push('vorn-stats-update', overtaken);
  await shownBets('2 bets');
  // Gives the outdated update time to do harm. Without the wait, the second check could pass
  // before it was handled.
  await page.run(() => new Promise((resolve) => setTimeout(resolve, 50)));
  await shownBets('2 bets');

  await page.click('[aria-label="Minimize Stats"]');
  // Recorded while the panel is minimized. The count of 3 appears only once it is expanded again.
  page.push('vorn-stats-update', lose());
  await page.click('[aria-label="Expand Stats"]');
  await shownBets('3 bets');
  const visible = commands.flatMap((command) => (command.action === 'watch' ? command.visible : []));
  // The first false comes from mounting the closed panel, and the others follow the three clicks.
  assert.deepEqual(visible, [false, true, false, true]);
});

test('without bets, the chart says so, and names the currency if the player has changed it', async () => {
  const push = () => page.push('vorn-stats-update', store.snapshot() as unknown as Json);
  // Waits for the text and for the note to be visible, because a hidden note could still hold a
  // fitting text.
  const says = (wanted: string) =>
    page.waitFor((text) => {
      const note = document.querySelector<HTMLElement>('.vorn-live-stats-empty')!;
      return !note.hidden && note.textContent === text;
    }, wanted);
  // Choosing BTC again must also start without bets, although bets in btc were recorded before.
  for (const [currency, text] of [
    ['usdt', 'No bets yet since you chose USDT'],
    ['btc', 'No bets yet since you chose BTC'],
  ] as const) {
    store.setCurrency(currency);
    push();
    await says(text);
  }
  // After a reset, the note no longer speaks of a chosen currency.
  store.reset();
  push();
  await says('No bets yet');
  // The next test needs these three bets: it expects the loss of 3 btc in dollars.
  for (let i = 0; i < 3; i++) page.push('vorn-stats-update', lose());
  await shownBets('3 bets');
});

test("amounts are shown in the player's display unit", async () => {
  await page.run(() => {
    // The view is replaced first and the signal sent second, so that a listener reading the wallet
    // finds the new unit.
    const { wallet } = globalThis as unknown as { wallet: { view: object; unitChanged: { emit(): void } } };
    wallet.view = { ...wallet.view, displayFiat: true };
    wallet.unitChanged.emit();
  });
  // Three lost bets of 1 btc at 50,000 USD make -$150,000.00.
  await page.waitFor(() => document.querySelector('.vorn-live-stats-amount')?.textContent === '-$150,000.00');
});

test('Escape closes the panel and returns the focus, and a new mount keeps the panel in its place', async () => {
  // The focus has to be inside the panel, so that its return to the launcher can be seen.
  await page.run(() => document.querySelector<HTMLElement>('.vorn-live-stats select')!.focus());
  await page.press('Escape');
  assert.equal(await page.run(() => document.activeElement?.className), 'vorn-live-stats-launcher');
  assert.equal(await page.run(() => document.querySelector<HTMLElement>('.vorn-live-stats')!.hidden), true);

  await page.click('.vorn-live-stats-launcher');
  const place = () => page.run(() => document.querySelector('.vorn-live-stats')!.getBoundingClientRect().x);
  const before = await place();
  // Mounts a second time without unmounting first. The new panel must take the place of the old
  // one, at the same position and not beside it.
  await page.run(() => (globalThis as unknown as { start(): void }).start());
  assert.equal(await place(), before);
  assert.equal(await page.run(() => document.querySelectorAll('.vorn-live-stats').length), 1);
  assert.deepEqual(page.problems, []);
});
