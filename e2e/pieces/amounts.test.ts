import assert from 'node:assert/strict';
import { after, beforeEach, test } from 'node:test';
import { closeBrowser, openPage, type ViewHandle } from '../../practice/harness.ts';
import { selectOption } from '../../practice/sample.ts';

declare global {
  /** The amount field of a game, with the player's wallet and the stakes that follow from the field. */
  var play: {
    choose(choice: object): void;
    /** Sets the value of one bitcoin. */
    setRate(usd: number): Promise<void>;
    /** Writes an amount, like a run with a raised stake. */
    write(amount: number): void;
    /** Begins a run, and returns its first stake. */
    stake(): unknown;
    next(): unknown;
    lose(): void;
    afterLoss(): { action: string; percent: string };
  };
}

let page: ViewHandle;
beforeEach(async () => {
  page = await openPage({
    html: '<main></main>',
    script: `
      import { displayUnit } from './src/window/wallet/display-unit.ts';
      import { PlayerWallet } from './src/window/wallet/player-wallet.ts';
      import { GAME_VOICE } from './src/window/wallet/voice.ts';
      import { createAdvancedBlock } from './src/window/games/kit/controls/advanced-block.ts';
      import { amountField } from './src/window/games/kit/controls/amount-field.ts';
      import { amountStakes, lenientAmounts } from './src/window/games/kit/loops/stakes.ts';

      localStorage.clear();
      const rates = (rate) => ({ currencies: [{ name: 'btc', rates: [{ currency: 'usd', rate }] }] });
      let rate = 64000;
      const wallet = new PlayerWallet({
        query: async () => JSON.stringify({ data: { currencyConfiguration: rates(rate), user: { balances: [] } } }),
        currencyConfig: rates(rate),
        voice: GAME_VOICE,
      });
      wallet.choose({ selectedCurrency: 'btc', displayFiat: true });
      const unit = displayUnit(wallet);
      const amount = amountField(unit, { id: 'amount', isBet: true, sign: '~' });
      const advanced = createAdvancedBlock(unit, { stopHints: '~' });
      document.querySelector('main').append(amount.input, ...amount.notes, advanced.element);
      const stakes = amountStakes({ unit }, { amount, advanced, say: () => {} }, lenientAmounts);
      globalThis.play = {
        choose: (choice) => wallet.choose(choice),
        setRate: (usd) => {
          rate = usd;
          return wallet.refresh();
        },
        write: amount.write,
        stake: () => stakes.begin() ?? stakes.next(),
        next: stakes.next,
        lose: () => stakes.step('loss'),
        afterLoss: () => advanced.step('loss'),
      };`,
  });
});
after(closeBrowser);

const shown = () => page.run(() => document.querySelector<HTMLInputElement>('#amount')!.value);
const stake = () => page.run(() => play.stake());
const show = (displayFiat: boolean) =>
  page.run((isFiat) => play.choose({ displayFiat: isFiat }), displayFiat);

test('an amount that was raised to the smallest bet follows a new rate, also during a run', async () => {
  await page.type('#amount', '0.0001');
  await page.press('Enter');
  assert.deepEqual([await shown(), await stake()], ['0.00064', 0.00000001]);
  await page.run(() => play.setRate(80_000));
  assert.deepEqual([await shown(), await page.run(() => play.next())], ['0.0008', 0.00000001]);
});

test('an amount keeps the digits that its field does not show', async () => {
  await page.type('#amount', '1');
  await page.press('Enter');
  await show(false);
  assert.deepEqual([await shown(), await stake()], ['0.00001563', 0.000015625]);
  await show(true);
  assert.deepEqual([await shown(), await stake()], ['1', 0.000015625]);
  await show(false);
  // The player has not finished typing when the unit changes.
  await page.type('#amount', '0.00001563');
  await show(true);
  assert.deepEqual([await shown(), await stake()], ['1', 0.000015625]);
  await show(false);
  await page.type('#amount', '0.00001563');
  await page.press('Enter');
  assert.equal(await stake(), 0.00001563, 'A typed amount has only the digits that were typed.');
  await page.type('#amount', '');
  await page.press('Enter');
  assert.deepEqual(await stake(), {});
});

test('when the unit changes, a half-typed amount is cleared and not replaced by an older one', async () => {
  await page.type('#amount', '100');
  await page.press('Enter');
  await page.type('#amount', '8');
  await show(false);
  assert.deepEqual([await shown(), await stake()], ['', {}]);
  assert.match(await page.text('.field-refusal'), /Enter the amount again/);
});

test('the value below an amount is updated at each key', async () => {
  await show(false);
  const worth = (field: string) =>
    page.run(
      (id) => document.querySelector(`${id} ~ :is(.dice-bet-hint, .dice-advanced-hint)`)!.textContent,
      field,
    );
  for (const field of ['#amount', '#stopOnLoss']) {
    for (const [typed, told] of [
      ['0.00001', '~ 0.64 USD'],
      ['0,1', '~ 6400.00 USD'],
      ['1,000', ''],
      ['', ''],
    ]) {
      await page.type(field, typed!);
      assert.equal(await worth(field), told, `${field}: ${typed}`);
    }
  }
  await page.type('#amount', '1');
  await page.press('Enter');
  await page.click('#amount');
  await page.run(() => play.write(2));
  assert.deepEqual([await shown(), await worth('#amount')], ['1', 'Next bet: 2 BTC.']);
  await page.press('Enter');
  assert.deepEqual([await shown(), await worth('#amount')], ['2', '~ 128000.00 USD']);
});

test("a raised amount shows the player's own amount beside it, until the player enters another one", async () => {
  const own = () =>
    page.run(() => document.querySelector<HTMLElement>('.dice-bet-hint')!.dataset.own ?? 'the same');
  const enter = (field: string, text: string) => page.type(field, text).then(() => page.press('Enter'));
  await enter('#amount', '1');
  await enter('#lossIncrease', '100');
  await stake();
  assert.equal(await own(), 'the same');
  for (const raised of ['2', '4']) {
    await page.run(() => play.lose());
    await stake();
    assert.deepEqual([await shown(), await own()], [raised, '1 USD']);
  }
  await show(false);
  assert.deepEqual([await shown(), await own()], ['0.0000625', '0.00001563 BTC']);
  await show(true);
  await page.run(() => play.lose());
  // The field ignores these keys, so the player has typed nothing.
  await page.click('#amount');
  for (const key of [' ', 'x', 'Enter']) await page.press(key);
  assert.deepEqual([await shown(), await own()], ['8', '1 USD']);
  await page.type('#amount', '50');
  assert.equal(await own(), 'the same');
  for (const typed of ['8', '50']) {
    await enter('#amount', typed);
    assert.equal(await own(), 'the same');
  }
  await enter('#amount', '-5');
  await show(false);
  assert.equal(await own(), 'the same');
});

test('entering a percentage selects "Increase", and removing it restores the action before', async () => {
  const type = async (percent: string) => {
    await page.type('#lossIncrease', percent);
    await page.press('Enter');
    return page.run(() => play.afterLoss());
  };
  assert.deepEqual(await type('0'), { action: 'reset', percent: '0' });
  assert.deepEqual(await type('-5'), { action: 'reset', percent: '' });
  assert.deepEqual(await type('100'), { action: 'increase', percent: '100' });
  assert.deepEqual(await type('0'), { action: 'reset', percent: '0' });
  await type('50');
  assert.deepEqual(await type(''), { action: 'reset', percent: '' });
  await selectOption(page, '#lossAction', 'increase');
  await type('50');
  assert.deepEqual(await type('0'), { action: 'increase', percent: '0' });
});

test('an amount or a limit in another currency is refused with a reason', async () => {
  const paste = async (field: string, text: string) => {
    await page.type(field, text);
    await page.press('Enter');
    return page.run(() => document.querySelector('.field-refusal')?.textContent);
  };
  for (const text of ['0.5 BTC', '€5']) {
    assert.equal(await paste('#amount', text), 'Enter an amount in USD.');
    assert.deepEqual(await stake(), {});
  }
  assert.equal(await paste('#amount', '$5'), undefined);
  assert.equal(await shown(), '5');
  await paste('#stopOnLoss', '2 USD');
  assert.equal(await paste('#stopOnLoss', '0.5 BTC'), 'Enter an amount in USD. It is still 2.');
});
