import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { closeBrowser, openPage } from '../../practice/harness.ts';

after(closeBrowser);

const SCRIPT = `
  import { createBalancePicker, GAME_PICKER, HOME_PICKER } from './src/window/wallet/balance-picker.ts';
  import { readBalances } from './src/window/wallet/balances.ts';
  import { PlayerWallet } from './src/window/wallet/player-wallet.ts';
  import { GAME_VOICE, HOME_VOICE } from './src/window/wallet/voice.ts';

  const isGame = location.search === '?game';
  localStorage.clear();
  const wallet = new PlayerWallet({
    query: async () => '{}',
    balances: readBalances(
      [['btc', 1], ['usdt', 5], ['usdc', 0.5]].map(([currency, amount]) => ({ available: { currency, amount } })),
    ),
    currencyConfig: { currencies: [{ name: 'usdc', rates: [{ currency: 'usd', rate: 1 }] }] },
    voice: isGame ? GAME_VOICE : HOME_VOICE,
  });
  const picker = createBalancePicker(wallet, isGame ? GAME_PICKER : HOME_PICKER);
  document.body.append(picker.element);
  Object.assign(globalThis, { wallet, picker });
`;

interface Globals {
  wallet: { applyBalanceUpdate(update: object): void; choose(choice: object): void };
  picker: { setLocked(isLocked: boolean): void };
}

async function openPicker(kind: 'home' | 'game') {
  const page = await openPage({ script: SCRIPT, styles: ['wallet.css'], query: kind });
  const rows = () =>
    page.run(() =>
      [...document.querySelectorAll('.balance-item:not([hidden])')].map((row) =>
        row.getAttribute('data-currency'),
      ),
    );
  const update = (currency: string, balanceAmount: number) =>
    page.run((to) => (globalThis as unknown as Globals).wallet.applyBalanceUpdate(to), {
      currency,
      balanceAmount,
    });
  const isOpen = () => page.run(() => document.querySelector('.balance-menu.open') !== null);
  return { page, rows, update, isOpen };
}

test('a currency is found and chosen by keyboard alone', async () => {
  const { page, rows, isOpen } = await openPicker('home');
  await page.press('Tab');
  await page.press('Enter');
  assert.ok(await isOpen());
  await page.type('.balance-search', 'us');
  assert.deepEqual(await rows(), ['usdt', 'usdc']);
  await page.press('ArrowDown');
  await page.press('ArrowDown');
  await page.press('Enter');
  assert.ok(!(await isOpen()));
  assert.equal(await page.text('.balance-amount'), '0.50000000 USDC');
  assert.equal(await page.run(() => localStorage.getItem('vornBalanceCurrency')), 'usdc');

  await page.press('Enter');
  assert.deepEqual(await rows(), ['btc', 'usdt', 'usdc']);
  await page.press('Escape');
  assert.ok(!(await isOpen()));
});

test('an open menu keeps all its rows, and only the home window adds new ones to it', async () => {
  for (const kind of ['home', 'game'] as const) {
    const { page, rows, update } = await openPicker(kind);
    await page.run(() => (globalThis as unknown as Globals).wallet.choose({ hideLowBalances: true }));
    await page.click('.balance-button');
    await update('usdc', 0);
    await update('doge', 4);
    await page.waitFor(
      () =>
        document.querySelector('[data-currency="usdc"] .balance-item-amount')?.textContent ===
        '0.00000000 USDC',
    );
    assert.deepEqual(await rows(), ['btc', 'usdt', 'usdc', ...(kind === 'home' ? ['doge'] : [])]);
    await page.click('.balance-button');
    await page.click('.balance-button');
    assert.deepEqual(await rows(), ['btc', 'usdt', 'doge']);
  }
});

test('during a run, the currency cannot be changed, but the balance is still updated', async () => {
  const { page, update, isOpen } = await openPicker('game');
  await page.click('.balance-button');
  await page.run(() => (globalThis as unknown as Globals).picker.setLocked(true));
  assert.ok(!(await isOpen()));
  assert.ok(await page.run(() => document.querySelector<HTMLButtonElement>('.balance-button')?.disabled));
  await update('usdt', 4);
  await page.waitFor(() => document.querySelector('.balance-amount')?.textContent === '4.00000000 USDT');
});
