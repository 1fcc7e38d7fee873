import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ManualClock } from '../../common/clock.ts';
import type { LiveStatsCommand } from '../../common/statistics/command.ts';
import type { LiveStatsSnapshot } from '../../common/statistics/snapshot.ts';
import { ShellDouble, type WindowDouble } from '../../shell/double.ts';
import { pageAddress } from '../../shell/shell.ts';
import { Hub } from '../hub.ts';
import { installLiveStatsHost } from './host.ts';

function setUp() {
  const shell = new ShellDouble();
  const clock = new ManualClock();
  const host = installLiveStatsHost(new Hub(shell, () => shell.windows), clock);
  const command = (window: WindowDouble, wanted: LiveStatsCommand) =>
    window.request('vorn-stats-command', wanted) as Promise<LiveStatsSnapshot>;
  const open = async (currency: string, player = 'ada') => {
    const url = pageAddress('originals-game');
    const window = shell.openWindow({ url, kind: 'app', width: 800, height: 600 });
    await command(window, { action: 'init', player, currency });
    return window;
  };
  let lastId = 0;
  const bet = (from: WindowDouble, game: 'dice' | 'keno' = 'dice') => {
    const apiUrl = `/_api/casino/${game}/${game === 'dice' ? 'roll' : 'bet'}`;
    const token = host.capture({ apiUrl, options: { method: 'POST', body: '{"currency":"btc"}' } }, from)!;
    const settled = { id: `bet:${++lastId}`, game, currency: 'btc', amount: 1, payout: 0 };
    host.observe(token, settled, { ok: true, status: 200 });
  };
  return { clock, host, command, open, bet };
}

const pushesTo = (window: WindowDouble) =>
  window.received.map(({ payload }) => {
    const { currency, game, range, totals } = payload as LiveStatsSnapshot;
    return [currency, game, range, totals.bets];
  });

test('a burst of bets reaches each open panel in one push, and no closed one', async () => {
  const { clock, command, open, bet } = setUp();
  const [first, second, third] = [await open('btc'), await open('btc'), await open('btc')];
  await command(first, { action: 'watch', visible: true });
  await command(second, { action: 'watch', visible: true });
  await command(second, { action: 'filter', game: 'keno' });
  await command(second, { action: 'range', range: '50' });
  for (let i = 0; i < 20; i++) bet(third, i % 4 ? 'dice' : 'keno');
  await clock.pass(16);
  assert.deepEqual(pushesTo(first), [['btc', 'all', 'all', 20]]);
  assert.deepEqual(pushesTo(second), [['btc', 'keno', '50', 5]]);
  assert.deepEqual(pushesTo(third), []);
  assert.equal((await command(third, { action: 'watch', visible: true })).totals.bets, 20);

  bet(third);
  first.end();
  await clock.pass(16);
  assert.equal(pushesTo(first).length, 1);
  assert.equal(pushesTo(third).length, 1);
});

test('the first page chooses the currency, and a change clears the totals and shows all games again', async () => {
  const { clock, host, command, open, bet } = setUp();
  const first = await open('btc');
  const second = await open('eth');
  assert.equal((await command(second, { action: 'snapshot' })).currency, 'btc');
  bet(second);
  await command(first, { action: 'filter', game: 'dice' });
  await command(first, { action: 'watch', visible: true });
  await command(second, { action: 'currency', currency: 'ETH' });
  await clock.pass(16);
  assert.deepEqual(pushesTo(first).at(-1), ['eth', 'all', 'all', 0]);

  host.reset('ada');
  const { currency } = await command(second, { action: 'init', player: 'ada', currency: 'ltc' });
  assert.equal(currency, 'ltc', 'the currency is chosen again after a new sign-in');
});

test('each player has his own statistics, also in the windows that he has left open', async () => {
  const { host, command, open, bet } = setUp();
  const bets = async (window: WindowDouble) => {
    const { currency, totals } = await command(window, { action: 'snapshot' });
    return [currency, totals.bets];
  };
  const ada = await open('btc');
  bet(ada);
  host.reset('bob');
  const bob = await open('btc', 'bob');
  for (const window of [ada, bob, ada]) bet(window);
  assert.deepEqual(
    [await bets(ada), await bets(bob)],
    [
      ['btc', 3],
      ['btc', 1],
    ],
  );
  await command(bob, { action: 'filter', game: 'keno' });
  const { game } = await command(bob, { action: 'init', player: 'ada', currency: 'btc' });
  assert.equal(game, 'all', 'the next player has not chosen this game');
  await command(bob, { action: 'init', player: 'bob', currency: 'btc' });
  await command(ada, { action: 'currency', currency: 'eth' });
  await command(ada, { action: 'reset' });
  assert.deepEqual(
    [await bets(ada), await bets(bob)],
    [
      ['eth', 0],
      ['btc', 1],
    ],
  );
});
