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
  const open = async (currency: string) => {
    const url = pageAddress('originals-game');
    const window = shell.openWindow({ url, kind: 'app', width: 800, height: 600 });
    await command(window, { action: 'init', currency });
    return window;
  };
  let lastId = 0;
  const bet = (game: 'dice' | 'keno' = 'dice', player = 'ada') => {
    const apiUrl = `/_api/casino/${game}/${game === 'dice' ? 'roll' : 'bet'}`;
    const headers = { 'X-Access-Token': player };
    const token = host.capture({ apiUrl, options: { method: 'POST', headers, body: '{"currency":"btc"}' } });
    if (!token) return;
    const settled = { id: `bet:${++lastId}`, game, currency: 'btc', amount: 1, payout: 0 };
    assert.ok(host.observe(token, settled, { ok: true, status: 200 }));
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
  for (let i = 0; i < 20; i++) bet(i % 4 ? 'dice' : 'keno');
  await clock.pass(16);
  assert.deepEqual(pushesTo(first), [['btc', 'all', 'all', 20]]);
  assert.deepEqual(pushesTo(second), [['btc', 'keno', '50', 5]]);
  assert.deepEqual(pushesTo(third), []);
  assert.equal((await command(third, { action: 'watch', visible: true })).totals.bets, 20);

  bet();
  first.end();
  await clock.pass(16);
  assert.equal(pushesTo(first).length, 1);
  assert.equal(pushesTo(third).length, 1);
});

test('the first page chooses the currency; a change begins anew and shows all games everywhere', async () => {
  const { clock, host, command, open, bet } = setUp();
  const first = await open('btc');
  const second = await open('eth');
  assert.equal(host.snapshot().currency, 'btc');
  bet();
  await command(first, { action: 'filter', game: 'dice' });
  await command(first, { action: 'watch', visible: true });
  await command(second, { action: 'currency', currency: 'ETH' });
  await clock.pass(16);
  assert.deepEqual(pushesTo(first).at(-1), ['eth', 'all', 'all', 0]);

  host.reset('bob');
  await command(second, { action: 'init', currency: 'ltc' });
  assert.equal(host.snapshot().currency, 'ltc', 'another player, another choice');
});

test('after a change of the account the new player’s bets count alone', async () => {
  const { host, open, bet } = setUp();
  await open('btc');
  bet('dice', 'ada');
  bet('dice', 'bob');
  assert.equal(host.snapshot().totals.bets, 2);
  host.reset('bob');
  await open('btc');
  // The windows of the other player are still playing.
  for (const player of ['ada', 'bob', 'ada']) bet('dice', player);
  assert.equal(host.snapshot().totals.bets, 1);
  host.renewToken('bob, with a new key');
  for (const player of ['ada', 'bob, with a new key']) bet('dice', player);
  assert.equal(host.snapshot().totals.bets, 2);
});
