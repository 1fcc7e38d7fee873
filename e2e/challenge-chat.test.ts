import assert from 'node:assert/strict';
import { after, afterEach, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import type { PageHandle } from '../practice/page-handle.ts';
import { until } from '../practice/until.ts';
import { startTrusting } from '../simulator/trust.ts';
import { Emitter, next } from '../src/common/signal.ts';
import { startChallenged } from './challenged.ts';

await startTrusting(import.meta.url);

const play = await startChallenged();
const { simulator, home, announce, letPlay, doing } = play;
after(() => play.stop());
afterEach(() => play.tidyUp());

const RULES = 'Hit at least 1,000,000x';
const flick = () => home.click('.challenges-auto-option input');

/** Starts a run, and lets the channel announce the first winner. */
async function playOn(): Promise<PageHandle> {
  const id = announce('Limbo', RULES);
  const game = await letPlay();
  await game.waitFor(() => document.querySelectorAll('#resultsBody > *').length > 2);
  simulator.channel.edit(id, `Let the Vizirivar Challenge begin!\nGame 1: Limbo\n${RULES}\nWinners (1/5)`);
  await home.waitFor(() => document.querySelector('.challenge-progress')?.textContent?.includes('1 / 5'));
  return game;
}

/** Makes the next bet fulfil the rules, and returns its public number. */
async function hit(): Promise<string> {
  const before = simulator.ledger.bets.length;
  simulator.fix('limbo', 1_000_000);
  const find = () => simulator.ledger.bets.slice(before).find(({ payoutMultiplier }) => payoutMultiplier > 0);
  const { iid } = await until(find, 'No bet fulfils the rules.');
  return iid.replace('house:', 'casino:');
}

/** Waits until the row of the bet is marked and shows its public number. */
const isMarked = (game: PageHandle, number: string) =>
  game.waitFor(
    (text) => document.querySelector('.stop-hit [data-cell="betid"]')?.textContent === text,
    number,
  );
const posted = () => simulator.casino.chat.map(({ message }) => message);

test('if the chat refuses a bet ID, the player reads why, and another bet can be posted', async () => {
  const game = await playOn();
  simulator.misbehave({ on: 'SendMessage', answer: { errorType: 'chatMuted', message: 'You are muted.' } });
  const refused = await hit();
  await doing(
    `Bet ${refused} fulfils the rules. You are muted. Bet ID was not posted. Check the challenge rules and connection.`,
  );
  assert.match(
    await game.text('#challengeRunNotice'),
    new RegExp(`${refused} .* You are muted\\. Bet ID was not posted\\.`),
  );
  await isMarked(game, refused);
  assert.deepEqual(posted(), []);

  await flick();
  await flick();
  await doing('Playing');
  const taken = await hit();
  await doing(`You have finished this game. Bet ${taken}`);
  const sent = simulator.requests.filter(({ body }) => body.includes('SendMessage'));
  assert.deepEqual(
    sent.map(({ body }) => JSON.parse(body).variables.message),
    [refused, taken],
  );
  assert.deepEqual(posted(), [taken]);
});

test('if the chat asks for a check, the game window offers to open the casino', async () => {
  const game = await playOn();
  simulator.misbehave({ on: 'SendMessage', answer: 403 });
  await hit();
  await doing('pass the check');
  await game.waitFor(() => document.querySelector('.challenge-run .button:not([hidden])'));
  await flick();
  await flick();
  await doing('Playing');
  await game.waitFor(() => document.querySelector('.challenge-run .button[hidden]'));
});

test('if the answer to a posted bet ID is lost, nothing more is bet or posted for this game', async () => {
  const before = posted().length;
  const game = await playOn();
  const read = new Emitter();
  const isRead = next(read);
  simulator.misbehave({ on: 'SendMessage', answer: 502, booked: true, wait: () => isRead });
  const number = await hit();
  await doing(`Bet ${number} fulfils the rules. Its bet ID is being posted.`);
  read.emit();
  const unconfirmed = `Bet ${number} fulfils the rules. The Bet ID delivery could not be confirmed.`;
  await doing(unconfirmed);
  const bets = simulator.ledger.bets.length;
  await flick();
  await doing('Off');
  await flick();
  await doing(unconfirmed);
  await pause(1500);
  assert.deepEqual([simulator.ledger.bets.length, posted().slice(before)], [bets, [number]]);
  await isMarked(game, number);
});

test('with posting turned off, the window shows the ID and the row of the hit', async () => {
  const before = posted().length;
  await home.click('.challenges-post-option input');
  const game = await playOn();
  const number = await hit();
  await doing(
    `Bet ${number} fulfils the rules. Its bet ID was not posted, because you have turned posting off.`,
  );
  assert.match(await game.text('#challengeRunNotice'), new RegExp(number));
  await isMarked(game, number);
  assert.equal(posted().length, before);
  await home.click('.challenges-post-option input');

  await game.click('.originals-tab:nth-child(3)');
  assert.equal(await game.text('.originals-code-empty'), 'Coming soon.');
});
