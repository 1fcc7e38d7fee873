import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import type { GameName } from '../simulator/games/index.ts';
import type { LedgerBet } from '../simulator/ledger.ts';
import { type Playing, startPlaying } from './application.ts';
import type { PageHandle } from './page-handle.ts';

interface Sample {
  /** Makes the choices, with a stop rule of the game's own among them. */
  readonly choose?: (page: PageHandle) => Promise<unknown>;
  /** What the casino draws: at first something that the stop rule passes over, then what it waits for. */
  readonly miss: unknown;
  readonly hit: unknown;
  /** The row after its bet number, as it follows from the casino's books. */
  readonly cells: (bet: LedgerBet) => readonly unknown[];
}

const times = (value: unknown) => `${Number(value).toFixed(2)}x`;
const usdt = (value: unknown) => `${Number(value).toFixed(8)} USDT`;

const GAMES: { readonly [game in GameName]?: Sample } = {
  dice: {
    choose: (page) => page.click('#stopOnTargetCheck'),
    miss: 1,
    hit: 99,
    cells: ({ amount, payout, payoutMultiplier, state: { result } }) => [
      usdt(amount),
      `${Number(result).toFixed(2)} (${times(99 / (100 - Number(result)))})`,
      Number(payout) > 0 ? times(payoutMultiplier) : '-',
      usdt(payout),
    ],
  },
  keno: {
    async choose(page) {
      for (const number of [40, 1, 2]) await page.click(`.keno-cell[data-value="${number}"]`);
      assert.equal(
        await page.run(() => document.querySelector('select#kenoTargetSelect option:checked')?.textContent),
        '10.40x',
      );
    },
    miss: [0, 39, 10, 11, 12, 13, 14, 15, 16, 17],
    hit: [0, 1, 39, 11, 12, 13, 14, 15, 16, 17],
    cells: ({ payout, payoutMultiplier, state: { risk } }) => [
      '40, 1, 2',
      '4012',
      risk,
      times(payoutMultiplier),
      usdt(payout),
    ],
  },
  limbo: {
    choose: (page) => page.click('#limboExtraBet'),
    miss: 1.99,
    hit: 2,
    cells: ({ amount, payout, payoutMultiplier, state: { result } }) => [
      usdt(amount),
      times(result),
      '2.00x10.00x',
      times(payoutMultiplier),
      usdt(payout),
    ],
  },
  plinko: {
    async choose(page) {
      for (const id of ['#plinkoStopOnTarget', '#plinkoUseSide']) await page.click(id);
      await page.click('.plinko-bin:nth-child(13)');
    },
    miss: [...'RRRRLLLLLLLLLLLL'],
    hit: [...'RRRRRRLLLLRRRRRR'],
    cells: ({ amount, payout, payoutMultiplier, state: { risk, rows, path } }) => [
      risk,
      rows,
      (path as string[]).filter((step) => step === 'R').length + 1,
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
  wheel: {
    async choose(page) {
      await page.click('.wheel-odds[data-multiplier="1.5"]');
      await page.click('#wheelStopExact');
    },
    miss: 1,
    hit: 0,
    cells: ({ amount, payout, payoutMultiplier, state: { segments } }) => [
      'Low',
      segments,
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
  primedice: {
    async choose(page) {
      await page.type('#pdChance', '50');
      await page.press('Enter');
      const ranges = () =>
        page.run(() =>
          [1, 2].map((i) => document.querySelector<HTMLInputElement>(`#pdTarget${i}`)!.value).join('/'),
        );
      assert.equal(await ranges(), '25.00/75.01');
      await page.drag('.pd-handle[data-index="0"]', 5000);
      await page.press('ArrowLeft');
      assert.equal(await ranges(), '99.96/99.99');
      await page.drag('.pd-handle[data-index="0"]', -5000);
      await page.click('#pdStopTarget');
    },
    miss: 99.99,
    hit: 99.98,
    cells: ({ amount, payout, payoutMultiplier, state: { result } }) => [
      'Roll Between',
      '0.01 – 99.99',
      Number(result).toFixed(2),
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};

const MISSES = 5;

let play: Playing;
before(async () => {
  play = await startPlaying();
  await play.signIn();
});
after(() => play.stop());

for (const [game, { choose, miss, hit, cells }] of Object.entries(GAMES)) {
  test(`${game}: the run ends at the hit, and each row tells what the casino has booked`, async () => {
    const { simulator } = play;
    const page = await play.openGame(game);
    await page.type('.dice-basic-controls input.number', '1.5');
    await choose?.(page);
    // The later rule has the last word while it holds.
    simulator.misbehave({ on: game, drawn: hit, times: MISSES + 1 });
    simulator.misbehave({ on: game, drawn: miss, times: MISSES });
    await page.click('.dice-start-button');
    await page.waitFor(
      () => document.querySelector('.stop-hit') && document.querySelector('[data-run="idle"]'),
    );

    const booked = simulator.ledger.bets.filter((bet) => bet.game === game);
    const rows = await page.waitFor((count) => {
      const texts = [...document.querySelectorAll('.originals-results-row')].map((row) =>
        [...row.children].map((cell) => cell.textContent).join('  '),
      );
      return texts.length === count && texts.every((text) => text.startsWith('casino:')) ? texts : null;
    }, booked.length);
    const expected = booked.map((bet) => [bet.iid.replace('house', 'casino'), ...cells(bet)].join('  '));
    assert.deepEqual(rows.sort(), expected.sort());
    assert.ok(rows.length > MISSES, 'The stop rule has taken a miss for a hit.');
    assert.equal(await page.run(() => document.querySelectorAll('.stop-hit').length), 1);
    assert.deepEqual(page.problems, []);
  });
}

test('a run bets the same worth when another window chooses a currency, and Stop stays in sight', async () => {
  const { home, simulator } = play;
  const choose = (currency: string) =>
    home.run((code) => document.querySelector<HTMLElement>(`[data-currency="${code}"]`)?.click(), currency);
  const page = await play.openGame('dice');
  await page.type('.dice-basic-controls input.number', '8');
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelector('.originals-results-row'));
  await choose('btc');
  await page.waitFor(() => document.querySelector('.originals-results-row')?.textContent?.includes('BTC'));
  assert.equal(Number(simulator.ledger.bets.at(-1)?.amount), 0.000125);
  assert.equal(await page.text('.amount-unit'), 'BTC');
  assert.equal(await page.run(() => globalThis.__VORN_GAME_PARAMS?.selectedCurrency), 'btc');

  await page.click('.originals-tab:nth-child(2)');
  await page.click('#rhEnabled');
  await page.click('#betLimitInput');
  const isInSight = await page.run(() => {
    const stop = document.querySelector('.dice-start-button')!;
    const { left, top, bottom } = stop.getBoundingClientRect();
    return [top, bottom - 1].every((y) => document.elementFromPoint(left + 20, y) === stop);
  });
  assert.ok(isInSight);
  await page.click('.dice-start-button');
  await page.waitFor(() => document.querySelector('[data-run="idle"]'));
  await choose('usdt');
});
