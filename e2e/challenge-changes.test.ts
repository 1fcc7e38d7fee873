import assert from 'node:assert/strict';
import { after, afterEach, test } from 'node:test';
import { startTrusting } from '../simulator/trust.ts';
import { startChallenged } from './challenged.ts';
import type { PageHandle } from './page-handle.ts';
import { cards } from './sample.ts';

await startTrusting(import.meta.url);

const play = await startChallenged();
const { simulator, home, announce, letPlay, doing } = play;
const { channel, ledger } = simulator;
after(() => play.stop());
afterEach(() => play.tidyUp());

/** Rules that no bet fulfils. */
const HOPELESS = 'Hit at least 1,000,000x';
const start = (game: string, rules: string) =>
  `Let the Vizirivar Challenge begin!\nGame 1: ${game}\n${rules}`;
const hasRows = (game: PageHandle, count: number) =>
  game.waitFor((least) => document.querySelectorAll('#resultsBody > *').length >= least, count);

test('the channel does not decide how much is bet', async () => {
  const asks = (price: string) => `Stake Vizirivar Challenge begins in 1 minute! Min bet ${price}`;
  const announcement = channel.publish(asks('$0.10'), 1);
  channel.publish(start('Limbo', HOPELESS));
  const before = ledger.bets.length;
  const game = await letPlay();
  assert.match(await home.text('.challenges-auto-option'), /At most \$1 a bet/);
  await hasRows(game, 3);

  channel.edit(announcement, asks('$1 000'));
  await doing('asks for $1,000 a bet, and at most $1 is bet for you');
  await home.click('.challenge-prepare:enabled');
  await play.windowsAre(3);
  assert.ok(ledger.bets.slice(before).every(({ amount }) => Number(amount) === 0.1));
});

test('a blackjack round of a challenge costs no more than its stake', async () => {
  simulator.misbehave({ on: '/_api/casino/blackjack/bet', drawn: cards('6S 6H 5D 10H 10C 10D') });
  const before = ledger.bets.length;
  announce('Blackjack', 'Win the bet');
  await letPlay();
  await doing('Your bet for this game was sent in.');
  assert.deepEqual(
    ledger.bets.slice(before).map(({ amount }) => Number(amount)),
    [0.1],
  );
});
