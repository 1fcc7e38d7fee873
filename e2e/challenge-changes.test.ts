import assert from 'node:assert/strict';
import { after, afterEach, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import type { PageHandle } from '../practice/page-handle.ts';
import { cards } from '../practice/sample.ts';
import { until } from '../practice/until.ts';
import { startTrusting } from '../simulator/trust.ts';
import { next } from '../src/common/signal.ts';
import { startChallenged } from './challenged.ts';

await startTrusting(import.meta.url);

const play = await startChallenged();
const { simulator, home, shell, announce, openBy, letPlay, doing } = play;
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
  await doing('needs $1,000 a bet, but your limit is $1');
  await home.click('.challenge-prepare:enabled');
  await play.windowsAre(3);
  assert.ok(ledger.bets.slice(before).every(({ amount }) => Number(amount) === 0.1));
});

/** Prepares the challenge by hand, and waits until the player may press Start. */
async function prepare(rules: string): Promise<PageHandle> {
  await home.waitFor(
    (text) => document.querySelector('.challenge-rules')?.textContent?.includes(text),
    rules,
  );
  const game = await openBy('.challenge-prepare');
  await game.waitFor(() =>
    document.querySelector('#challengeRunNotice')?.textContent?.includes('Press Start'),
  );
  return game;
}

/** Cuts the channel off, and returns what the home window says while bets are still placed. */
async function loseFeed() {
  channel.refuse(503);
  await home.waitFor(
    () => document.querySelector('.challenges-view .link-state')?.textContent === 'Feed lost',
  );
  const before = ledger.bets.length;
  await until(() => ledger.bets.length > before + 5, 'No bets are placed without the feed.');
  return home.run(notice);
}
const notice = () => document.querySelector('.challenges-notice:not([hidden])')?.textContent;

test('if the feed is lost during a run, the home window does not call new bets paused', async () => {
  announce('Limbo', HOPELESS);
  await hasRows(await letPlay(), 3);
  assert.equal(await loseFeed(), undefined);
  await home.click('.challenges-auto-option input');
  assert.match(await home.waitFor(notice), /New bets are paused/);
});

test('if the feed is lost during a prepared game, new bets are not called paused either', async () => {
  announce('Limbo', HOPELESS);
  const game = await prepare(HOPELESS);
  await game.click('.dice-start-button');
  await hasRows(game, 3);
  assert.equal(await loseFeed(), undefined);
});

test('a run goes on when the player unticks a stop rule that the challenge ignores', async () => {
  announce('Limbo', HOPELESS);
  const game = await letPlay();
  await hasRows(game, 3);
  await game.click('#limboStopOnHit');
  await hasRows(game, 10);
});

test('a blackjack hand in a challenge never raises its stake', async () => {
  simulator.misbehave({ on: '/_api/casino/blackjack/bet', drawn: cards('6S 6H 5D 10H 10C 10D') });
  announce('Blackjack', 'Win the bet');
  const game = await letPlay();
  await doing('You have finished this game.');
  assert.equal(await game.text('#blackjackNextBet'), '');
  // The last bet of the test before may only arrive now.
  const hands = ledger.bets.filter(({ game }) => game === 'blackjack');
  assert.deepEqual(
    hands.map(({ amount }) => Number(amount)),
    [0.1],
  );
});

test('the bet count covers the whole challenge, even if the run is interrupted', async () => {
  const before = ledger.bets.length;
  const placed = () => ledger.bets.length - before;
  let answer = () => {};
  const typed = new Promise<void>((resolve) => {
    answer = resolve;
  });
  simulator.misbehave({ on: 'limbo', wait: () => typed, times: Number.POSITIVE_INFINITY });
  const id = announce('Limbo', HOPELESS);
  const game = await letPlay();
  await game.type('#betLimitInput', '30');
  await game.press('Enter');
  answer();
  await hasRows(game, 3);

  // The announcement is edited.
  channel.edit(id, start('Limbo', 'Hit at least 900,000x'));
  await game.waitFor(() => document.querySelector('.challenge-run-rules')?.textContent?.includes('900,000x'));
  await hasRows(game, 12);

  // The switch is turned off and on.
  await home.click('.challenges-auto-option input');
  await doing('No bets are placed');
  await home.click('.challenges-auto-option input');
  await hasRows(game, 18);

  await doing('Your bet count is used up.');
  assert.deepEqual([placed(), shell.windows.length], [30, 2]);
  await game.type('#betLimitInput', '5');
  await game.press('Enter');
  await hasRows(game, 35);
  await doing('Your bet count is used up.');

  // A new window goes on with the same bet count.
  const closed = next(game.window.closed);
  game.window.close();
  await closed;
  await home.click('.challenges-auto-option input');
  const again = await letPlay();
  await doing('Your bet count is used up.');
  assert.equal(placed(), 35);
  assert.equal(await again.text('.bet-limit-state'), 'used up');
});

test('a prepared window follows the announcement and the switches of the home window', async () => {
  const id = announce('Limbo', HOPELESS);
  const game = await prepare(HOPELESS);
  const says = (text: string) =>
    game.waitFor(
      (piece) => document.querySelector('#challengeRunNotice')?.textContent?.includes(piece),
      text,
    );
  const click = async () => {
    // After a run, Start ignores clicks for a moment.
    await game.waitFor(() => document.querySelector('.dice-start-button')?.ariaDisabled !== 'true');
    await game.click('.dice-start-button');
  };
  await click();
  await hasRows(game, 3);

  // The channel announces the last winner, and then corrects this.
  const write = (winners: number) => start('Limbo', `${HOPELESS}\nWinners (${winners}/5)`);
  channel.edit(id, write(5));
  await says('This game is over');
  await game.waitFor(() => document.querySelector('[data-run="idle"]'));
  const before = ledger.bets.length;
  await click();
  await pause(500);
  await says('This game is over');
  assert.equal(ledger.bets.length, before);
  channel.edit(id, write(4));
  await home.waitFor(() => document.querySelector('.challenge-card.active'));
  await click();
  await says('Betting 0.1 USDT');

  const flick = () => home.click('.challenges-auto-option input');
  await flick();
  await flick();
  await says('You have turned the challenges off. Press Start to try again.');

  const said = simulator.casino.chat.length;
  await home.click('.challenges-post-option input');
  await click();
  simulator.fix('limbo', 1_000_000);
  await says('Its bet ID was not posted, because you have turned posting off.');
  assert.equal(simulator.casino.chat.length, said);
  await home.click('.challenges-post-option input');
});
