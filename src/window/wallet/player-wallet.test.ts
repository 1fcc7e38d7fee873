import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import type { GraphqlBody } from '../../common/bridge.ts';
import { ManualClock } from '../../common/clock.ts';
import type { CurrencyConfig } from '../../common/money/currencies.ts';
import { Emitter, next } from '../../common/signal.ts';
import { storageIn } from '../storage-double.ts';
import { readBalances } from './balances.ts';
import { displayUnit } from './display-unit.ts';
import { PlayerWallet } from './player-wallet.ts';
import { GAME_VOICE, HOME_VOICE, type WalletVoice } from './voice.ts';

const rates = (USD: number, EUR?: number) => [
  { currency: 'usd', rate: USD },
  ...(EUR ? [{ currency: 'EUR', rate: String(EUR) }] : []),
];
const CONFIG: CurrencyConfig = {
  currencies: [
    { name: 'btc', rates: rates(40_000, 36_000) },
    { name: 'eth', rates: rates(2000, 1800) },
    { name: 'usdt', rates: rates(1) },
    { name: 'eur', rates: rates(1.25, 1) },
    { name: 'mystery', rates: [] },
  ],
};
const BALANCES = readBalances([
  { available: { amount: '0.5', currency: 'BTC' }, vault: { amount: 3, currency: 'btc' } },
  { available: { amount: 0.000002, currency: 'eth' } },
  { available: { amount: 7, currency: 'mystery' } },
  { available: { amount: 7 } },
]);

const stored = new Map<string, string>();
const storage = storageIn(stored);

beforeEach(() => stored.clear());

function openWallet(voice: WalletVoice = GAME_VOICE, replies: Record<string, unknown> = {}, account = '') {
  const page = new EventTarget();
  const told: unknown[] = [];
  for (const name of ['vorn-currency-change', 'vorn-fiat-change', 'vorn-balance-change']) {
    page.addEventListener(name, (event) => told.push([name, (event as CustomEvent).detail]));
  }
  const clock = new ManualClock();
  const asked: string[] = [];
  const wallet = new PlayerWallet({
    query: async ({ operationName = '' }: GraphqlBody) => {
      asked.push(operationName);
      const reply = await replies[operationName];
      if (reply === undefined) throw new Error('no connection');
      return typeof reply === 'string' ? reply : JSON.stringify(reply);
    },
    balances: BALANCES,
    currencyConfig: CONFIG,
    account,
    voice,
    page,
    storage,
    clock,
  });
  const otherWindow = (key: string, value: string) => {
    stored.set(key, value);
    page.dispatchEvent(Object.assign(new Event('storage'), { key }));
  };
  return { wallet, page, told, clock, asked, otherWindow };
}

test('a typed amount is converted when the player changes the unit', () => {
  const usd = { displayFiat: true, fiatCurrency: 'USD' };
  const cases = [
    [{ selectedCurrency: 'btc' }, { selectedCurrency: 'eth' }, 0.001, 0.02],
    [{ selectedCurrency: 'eth' }, usd, 0.01, 20],
    [{ selectedCurrency: 'eth', ...usd }, { displayFiat: false }, 20, 0.01],
    [{ selectedCurrency: 'btc', ...usd }, { selectedCurrency: 'eth' }, 5, 5],
    [{ selectedCurrency: 'btc', ...usd }, { fiatCurrency: 'EUR' }, 10, 9],
    [{ selectedCurrency: 'btc' }, { selectedCurrency: 'mystery' }, 5, null],
    [{ selectedCurrency: 'usdt' }, { displayFiat: true, fiatCurrency: 'EUR' }, 5, null],
  ] as const;
  for (const [before, after, typed, expected] of cases) {
    stored.clear();
    const { wallet } = openWallet();
    wallet.choose(before);
    const converted: (number | null)[] = [];
    wallet.unitChanged.listen((convert) => {
      const amount = convert(typed);
      converted.push(amount && Number(amount.toFixed(10)));
    });
    wallet.choose(after);
    assert.deepEqual(converted, [expected], JSON.stringify([before, after]));
  }
});

test('without a rate, a fiat amount cannot be bet', () => {
  const { wallet } = openWallet();
  const unit = displayUnit(wallet);
  wallet.choose({ selectedCurrency: 'mystery', displayFiat: true });
  assert.equal(unit.toStake(5), null);
  assert.equal(unit.hint(5), '');
  wallet.choose({ selectedCurrency: 'btc' });
  assert.equal(unit.toStake(20_000), 0.5);
  assert.equal(unit.hint(20_000), '0.50000000 BTC');
  wallet.choose({ displayFiat: false });
  assert.equal(unit.toDisplay(1, 'eth'), 0.05);
  assert.equal(unit.toDisplay(1, 'mystery'), null);
});

test('very small amounts keep their digits in fiat', () => {
  const { wallet } = openWallet();
  const unit = displayUnit(wallet);
  wallet.choose({ selectedCurrency: 'btc' });
  assert.equal(unit.hint(0.00000001), '0.00040 USD');
  wallet.choose({ displayFiat: true });
  const profits = [-0.00011, 0.0045, -0.3, 12.345, 0].map(unit.formatProfit);
  assert.deepEqual(profits, ['-0.00011 USD', '+0.0045 USD', '-0.3 USD', '+12.35 USD', '0 USD']);
});

test('a new choice is announced in the form that each page expects, and reaches other windows', () => {
  const game = openWallet(GAME_VOICE);
  game.wallet.choose({ selectedCurrency: 'btc' });
  game.wallet.choose({ selectedCurrency: 'btc' });
  game.otherWindow('vornBalanceCurrency', 'LTC');
  game.otherWindow('vornBalanceCurrency', 'ltc');
  game.otherWindow('vornDisplayFiat', 'true');
  assert.deepEqual(game.told, [
    ['vorn-currency-change', 'btc'],
    ['vorn-currency-change', 'btc'],
    ['vorn-currency-change', 'ltc'],
    ['vorn-fiat-change', { displayFiat: true, fiatCurrency: 'USD' }],
  ]);

  const home = openWallet(HOME_VOICE);
  assert.equal(home.wallet.state.selectedCurrency, 'ltc');
  home.wallet.choose({ selectedCurrency: 'eth' });
  home.wallet.choose({ selectedCurrency: 'eth' });
  assert.deepEqual(home.told, [['vorn-currency-change', { selectedCurrency: 'eth' }]]);
});

test('the chosen unit is shared by all windows of one player, and restored later', () => {
  stored.set('vornBalanceCurrency', 'ltc');
  const open = (account: string) => openWallet(GAME_VOICE, {}, account);
  const [ada, bob] = [open('ada'), open('bob')];
  const tellAll = () => {
    for (const key of stored.keys())
      for (const { page } of [ada, bob]) page.dispatchEvent(Object.assign(new Event('storage'), { key }));
  };
  const units = () => [ada, bob].map(({ wallet }) => wallet.state.selectedCurrency);
  bob.wallet.choose({ selectedCurrency: 'btc', displayFiat: true });
  tellAll();
  assert.deepEqual([units(), ada.told], [['ltc', 'btc'], []]);
  // Ada selects another currency in another window.
  open('ada').wallet.choose({ selectedCurrency: 'eth' });
  tellAll();
  assert.deepEqual([units(), ada.told], [['eth', 'btc'], [['vorn-currency-change', 'eth']]]);
  assert.equal(open('bob').wallet.state.selectedCurrency, 'btc');
});

test('small balances can be hidden, but not the selected one or those without a rate', () => {
  const { wallet } = openWallet();
  const codes = () => wallet.rows.map(({ currency }) => currency);
  assert.deepEqual(codes(), ['btc', 'eth', 'mystery']);
  wallet.choose({ hideLowBalances: true });
  assert.deepEqual(codes(), ['btc', 'mystery']);
  wallet.choose({ selectedCurrency: 'eth' });
  assert.deepEqual(codes(), ['btc', 'eth', 'mystery']);
});

test('a live update changes one balance and adds an unknown one', () => {
  const { wallet, told } = openWallet();
  wallet.applyBalanceUpdate({ currency: 'BTC', balanceAmount: 0.25 });
  wallet.applyBalanceUpdate({ currency: 'doge', balanceAmount: 9 });
  wallet.applyBalanceUpdate({ currency: '', balanceAmount: 1 });
  assert.deepEqual(wallet.balances[0], {
    available: { amount: 0.25, currency: 'btc' },
    vault: { amount: 3, currency: 'btc' },
  });
  assert.deepEqual(wallet.balances.at(-1), {
    available: { amount: 9, currency: 'doge' },
    vault: { amount: 0, currency: 'doge' },
  });
  assert.deepEqual(told, [
    ['vorn-balance-change', { currency: 'btc' }],
    ['vorn-balance-change', { currency: 'doge' }],
  ]);
});

test('a refresh that brings no balances keeps the last ones and says why', async () => {
  const refusal = { errors: [{ message: 'Too many requests' }], data: { user: null } };
  const cases = [
    [refusal, 'Too many requests', 3],
    [undefined, 'no connection', 3],
    ['<!doctype html><title>Just a moment', 'The casino has sent a page in place of data.', 3],
    // If the API key has expired, the casino returns no user.
    [{ data: { user: null } }, 'The casino gives no balances.', 3],
    [{ data: { user: { balances: [] } } }, undefined, 0],
  ] as const;
  for (const [reply, trouble, count] of cases) {
    const { wallet } = openWallet(HOME_VOICE, { UserBalances: reply });
    await wallet.refresh();
    assert.equal(wallet.trouble?.message, trouble);
    assert.equal(wallet.balances.length, count);
  }
});

test('an outdated answer does not bring back an old balance', async () => {
  for (const [order, expected] of [
    [
      [0, 1],
      [4, 3],
    ],
    [
      [1, 0],
      [3, 3],
    ],
  ] as const) {
    const questions = [5, 3].map((amount) => {
      const reply = { data: { user: { balances: [{ available: { amount, currency: 'btc' } }] } } };
      const answered = new Emitter();
      return { reply: next(answered).then(() => reply), answer: () => answered.emit() };
    });
    const replies = questions.map(({ reply }) => reply);
    const { wallet, clock } = openWallet(HOME_VOICE, {
      get UserBalances() {
        return replies.shift();
      },
    });
    void wallet.refresh();
    wallet.applyBalanceUpdate({ currency: 'btc', balanceAmount: 4 });
    void wallet.refresh();
    const seen: unknown[] = [];
    for (const place of order) {
      questions[place]!.answer();
      await clock.pass(0);
      seen.push(wallet.balances[0]?.available.amount);
    }
    assert.deepEqual(seen, expected);
  }
});

test('the balances of another player who is signed in on the site are ignored', async () => {
  const [own, other] = ['a', 'b'].map((sign) => `${sign.repeat(8)}-0000-4000-8000-${sign.repeat(12)}`);
  for (const [id, count] of [
    [own, 0],
    [other, 3],
  ] as const) {
    const reply = { data: { user: { id, balances: [] } } };
    const { wallet } = openWallet(HOME_VOICE, { UserBalances: reply }, own);
    await wallet.refresh();
    assert.equal(wallet.balances.length, count);
  }
});

test('the home page is told of each refresh, and a game page only of new rates', async () => {
  const rates = { data: { currencyConfiguration: CONFIG } };
  for (const [voice, reply, event, count] of [
    [HOME_VOICE, undefined, 'vorn-currency-config-update', 1],
    [HOME_VOICE, rates, 'vorn-currency-config-update', 1],
    [GAME_VOICE, undefined, 'vorn-rate-refresh', 0],
    [GAME_VOICE, rates, 'vorn-rate-refresh', 1],
  ] as const) {
    const { wallet, page } = openWallet(voice, { CurrencyConfiguration: reply });
    let heard = 0;
    page.addEventListener(event, () => heard++);
    await wallet.refresh();
    assert.equal(heard, count, `${event} ${reply ? 'with' : 'without'} rates`);
  }
});

test('a closed wallet ignores the answers and updates of its old session', async () => {
  let answer = (_reply: unknown) => {};
  const reply = new Promise((resolve) => {
    answer = resolve;
  });
  const { wallet, told, clock, asked } = openWallet(GAME_VOICE, { UserBalances: reply });
  wallet.keepFresh('now');
  await clock.pass(10);
  wallet.close();
  answer({ data: { user: { balances: [] } } });
  wallet.applyBalanceUpdate({ currency: 'btc', balanceAmount: 0 });
  await clock.pass(200_000);
  assert.equal(wallet.balances, BALANCES);
  assert.deepEqual(told, []);
  assert.deepEqual(asked, ['UserBalances']);
});

test('if a currency only allows whole cents, the hint shows the rounded bet, not the typed amount', () => {
  const { wallet } = openWallet();
  const unit = displayUnit(wallet);
  wallet.choose({ selectedCurrency: 'eur', displayFiat: true });
  assert.deepEqual([unit.hint(0.0002, true), unit.hint(1.25, true)], ['0.01 EUR', '1 EUR']);
  wallet.choose({ displayFiat: false });
  assert.deepEqual([unit.hint(0.104, true), unit.hint(0.5, true)], ['0.1 EUR', unit.hint(0.5)]);
  // 1 USD, converted into bitcoin.
  wallet.choose({ selectedCurrency: 'btc' });
  assert.match(unit.hint(0.000015625, true), /USD$/);
});
