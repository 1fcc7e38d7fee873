import assert from 'node:assert/strict';
import { after, afterEach, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import type { PageHandle } from '../practice/page-handle.ts';
import { cards, says } from '../practice/sample.ts';
import { startTrusting } from '../simulator/trust.ts';
import { Emitter, next } from '../src/common/signal.ts';
import { startChallenged } from './challenged.ts';

await startTrusting(import.meta.url);

const play = await startChallenged();
const { announce, openBy, letPlay, windowsAre, doing } = play;
after(() => play.stop());
afterEach(() => play.tidyUp());

/** Waits until the run has ended and no bet is in flight. */
const rests = (game: PageHandle) => game.waitFor(() => document.querySelector('[data-run="idle"]'));
/** Waits until the game window names a bet that was not posted because of the player's stop. */
const namesUnposted = (game: PageHandle) =>
  game.waitFor(() =>
    /^You have stopped this game\. Bet casino:\d+ fulfils the rules\. Its bet ID was not posted\.$/.test(
      document.querySelector('#challengeRunNotice')?.textContent ?? '',
    ),
  );

test('a challenge is played until a bet meets its rules, and the ID of that bet is posted once', async () => {
  const { simulator } = play;
  announce('Plinko', 'Hit at least 2x\nYour Bet ID must be even');
  const game = await letPlay();
  await doing('You have finished this game.');

  const { chat } = simulator.casino;
  assert.equal(chat.length, 1);
  const bet = simulator.ledger.bets.find(({ iid }) => iid.replace('house:', 'casino:') === chat[0]?.message);
  assert.ok(
    bet && bet.payoutMultiplier >= 2 && Number(bet.iid.slice(-1)) % 2 === 0,
    JSON.stringify([chat, bet]),
  );
  assert.ok(simulator.ledger.bets.every(({ amount }) => Number(amount) >= 0.1));
  assert.equal(
    await game.text('#challengeRunNotice'),
    `Bet ID posted to the Challenges chat. It is ${chat[0]?.message}.`,
  );

  const count = simulator.ledger.bets.length;
  await pause(1500);
  assert.equal(simulator.ledger.bets.length, count);
  assert.deepEqual([...game.problems, ...play.home.problems], []);
});

test('each game of a challenge is played once, and its window closes when the game is over', async () => {
  const { simulator, home } = play;
  const { channel, casino, ledger } = simulator;
  const said = casino.chat.length;
  const write = (active: number) =>
    `Let the Vizirivar Challenge begin!\n${['Limbo', 'Dice', 'Wheel']
      .map((title, place) => {
        const head = `Game ${place + 1}: ${place > active ? 'To be revealed' : title}`;
        return place > active ? head : `${head}\nHit at least 1.2x\nWinners (${place < active ? 5 : 1}/5)`;
      })
      .join('\n\n')}`;
  channel.publish('Stake Vizirivar Challenge begins in 1 minute! Min bet $0.10', 1);
  const id = channel.publish(write(0));
  await home.click('.challenges-auto-option input');
  for (const active of [0, 1, 2]) {
    channel.edit(id, write(active));
    await home.waitFor(
      (index) => document.querySelector('.challenge-card.active')?.getAttribute('data-index') === index,
      String(active + 1),
    );
    await doing('You have finished this game.');
    await windowsAre(2);
  }
  channel.edit(id, write(3));
  await home.waitFor(() => document.querySelector('.challenges-history-day'));
  await windowsAre(1);
  const sent = casino.chat.slice(said).map(({ message }) => message.replace('casino:', 'house:'));
  const games = sent.map((iid) => ledger.bets.find((bet) => bet.iid === iid)?.game);
  assert.deepEqual(games, ['limbo', 'dice', 'wheel']);
});

test('after a lost answer, no more bets are placed, and the player reads that the result is unknown', async () => {
  const { simulator } = play;
  simulator.misbehave({ on: 'dice', answer: 500, booked: true });
  announce('Dice', 'Roll 50.50');
  const game = await letPlay();
  await doing('Nobody knows how the last bet has ended.');
  assert.match(await game.text('#challengeRunNotice'), /^The current round could not be confirmed\./);
  await rests(game);
  const count = simulator.ledger.bets.length;
  await pause(1500);
  assert.equal(simulator.ledger.bets.length, count);
});

test('a refused bet ends the run, but a request to slow down does not', async () => {
  const { simulator } = play;
  const before = simulator.ledger.bets.length;
  const read = new Emitter();
  const isRead = next(read);
  simulator.misbehave({ on: 'dice', answer: 422, wait: () => isRead, times: Number.POSITIVE_INFINITY });
  simulator.misbehave({ on: 'dice', answer: 429, wait: async () => {} });
  announce('Dice', 'Roll 50.50');
  await says(await letPlay(), 'slow down');
  read.emit();
  await doing('The casino has refused a bet.');
  assert.equal(simulator.ledger.bets.length, before);
});

test('after the player presses Stop, no bet ID is posted, even if a bet meets the rules', async () => {
  const { simulator } = play;
  const said = simulator.casino.chat.length;
  // Every bet fulfils the rules, but its public number comes after the player's stop.
  const stopped = new Emitter();
  simulator.misbehave({ houseBet: next(stopped), times: Number.POSITIVE_INFINITY });
  announce('Dice', 'Win the bet\nYour Bet ID must end with 0, 1, 2, 3, 4, 5, 6, 7, 8 or 9');
  const game = await letPlay();
  await game.waitFor(() => document.querySelectorAll('#resultsBody > *').length > 3);
  await game.click('.dice-start-button');
  await doing('You have stopped this game.');
  await rests(game);
  const count = simulator.ledger.bets.length;
  stopped.emit();
  await namesUnposted(game);
  assert.deepEqual([simulator.ledger.bets.length, simulator.casino.chat.length], [count, said]);

  // Only the challenge can start the game in this window, not the player.
  await game.click('.dice-start-button');
  await game.waitFor(() =>
    /^You have stopped this game\. .* This window only plays the challenge\./.test(
      document.querySelector('#challengeRunNotice')?.textContent ?? '',
    ),
  );
  assert.equal(simulator.ledger.bets.length, count);
});

test('if the player presses Stop during a hand, its bet ID is not posted, even if it wins', async () => {
  const { simulator } = play;
  const said = simulator.casino.chat.length;
  simulator.misbehave({ on: '/_api/casino/blackjack/bet', drawn: cards('KS 6H QS 10H KD KC') });
  const [asked, stopped] = [new Emitter(), new Emitter()];
  const wait = () => {
    asked.emit();
    return next(stopped);
  };
  simulator.misbehave({ on: '/_api/casino/blackjack/next', wait });
  const arrived = next(asked);
  announce('Blackjack', 'Win the bet');
  const game = await letPlay();
  await arrived;
  await game.click('.dice-start-button');
  await doing('You have stopped this game.');
  stopped.emit();
  await namesUnposted(game);
  assert.equal(simulator.casino.chat.length, said);
});

test('after the player closes the window of a run, the home window says how to go on', async () => {
  announce('Limbo', 'Hit at least 1,000,000x');
  const game = await letPlay();
  await game.waitFor(() => document.querySelector('.originals-results-row'));
  // Prevents new bets, so that none is in flight when the window closes.
  await game.run(() => {
    globalThis.VornGameCode = { isActive: () => false, canOpenRound: () => false } as never;
  });
  await pause(500);
  game.window.close();
  await doing('Its window was closed. Turn the switch off and on to try again.');
});

test('challenges never lose more in a day than the player allows', async (t) => {
  const { simulator, home } = play;
  const key = `vornChallengeLosses:${simulator.account.id}`;
  const lose = (usd: number) => {
    const day = new Date().toDateString();
    return home.run((name, text) => localStorage.setItem(name, text), key, JSON.stringify({ day, usd }));
  };
  t.after(() => lose(0));
  await lose(99.5);
  const before = simulator.ledger.bets.length;
  announce('Limbo', 'Hit at least 1,000,000x');
  await letPlay();
  await doing('could exceed your loss limit of $100 a day.');
  const count = simulator.ledger.bets.length;
  const lost = simulator.ledger.bets.slice(before).reduce((sum, { amount }) => sum + Number(amount), 0);
  assert.ok(lost > 0.3 && lost <= 0.5, `$${lost}`);
  announce('Dice', 'Win the bet');
  await home.waitFor(() => document.querySelector('.challenge-rules')?.textContent?.includes('Win the bet'));
  await doing('could exceed your loss limit of $100 a day.');
  assert.equal(simulator.ledger.bets.length, count);
});

test('a hit is posted even if its public number arrives after the bet count is used up', async () => {
  const { simulator } = play;
  const said = simulator.casino.chat.length;
  const usedUp = new Emitter();
  simulator.misbehave({ houseBet: next(usedUp), times: Number.POSITIVE_INFINITY });
  announce('Dice', 'Win the bet\nYour Bet ID must end with 0, 1, 2, 3, 4, 5, 6, 7, 8 or 9');
  const game = await letPlay();
  await game.type('#betLimitInput', '3');
  await game.press('Enter');
  await says(game, 'Bet count used up');
  usedUp.emit();
  await doing('You have finished this game.');
  assert.equal(simulator.casino.chat.length, said + 1);
});

test('a prepared game waits for Start, and then posts the first bet that meets the rules', async () => {
  const { simulator, home } = play;
  const said = simulator.casino.chat.length;
  announce('Plinko', 'Hit at least 0.2x');
  await home.waitFor(() => document.querySelector('.challenge-rules')?.textContent?.includes('0.2x'));
  const game = await openBy('.challenge-prepare');
  assert.equal(await home.text('.challenge-prepare'), 'Prepared');
  await game.waitFor(() =>
    document.querySelector('#challengeRunNotice')?.textContent?.includes('Press Start'),
  );
  assert.equal(await game.run(() => document.querySelector<HTMLInputElement>('#plinkoAmount')!.value), '0.1');
  const saysThatItPosts = (isExpected: boolean) =>
    game.waitFor(
      (isSaid) => document.querySelector('.challenge-run-posting')!.checkVisibility() === isSaid,
      isExpected,
    );
  await saysThatItPosts(true);
  for (const isOn of [false, true]) {
    await home.click('.challenges-post-option input');
    await saysThatItPosts(isOn);
  }
  const before = simulator.ledger.bets.length;
  simulator.fix('plinko', Array(16).fill('R'));
  await game.click('.dice-start-button');
  await game.waitFor(() =>
    document.querySelector('#challengeRunNotice')?.textContent?.includes('Bet ID posted'),
  );
  assert.equal(simulator.casino.chat.length, said + 1);
  assert.ok(simulator.ledger.bets.slice(before).every(({ amount }) => Number(amount) === 0.1));
});

test('a game that cannot be set to the rules says why, and its Start places no bet', async () => {
  const { simulator, home } = play;
  const count = simulator.ledger.bets.length;
  announce('Dice', 'Hit 3 times');
  await home.waitFor(() => document.querySelector('.challenge-rules')?.textContent?.includes('3 times'));
  const game = await openBy('.challenge-prepare');
  const says = (text: string) =>
    game.waitFor((whole) => document.querySelector('#challengeRunNotice')?.textContent === whole, text);
  const why =
    'Challenge could not be prepared. This game cannot prepare the stop condition: hits. This window only ' +
    'plays the challenge. To play this game yourself, open it in the home window.';
  await says(why);
  await game.run(() => document.querySelector('#challengeRunNotice')!.replaceChildren());
  await game.click('.dice-start-button');
  await says(why);
  assert.equal(simulator.ledger.bets.length, count);
});

test('the player can stop and restart a prepared game, and each run uses the rules of the challenge', async () => {
  const { simulator, home } = play;
  announce('Limbo', 'Hit at least 1,000,000x');
  await home.waitFor(() => document.querySelector('.challenge-rules')?.textContent?.includes('1,000,000x'));
  const game = await openBy('.challenge-prepare');
  const says = (text: string) =>
    game.waitFor(
      (piece) => document.querySelector('#challengeRunNotice')?.textContent?.includes(piece),
      text,
    );
  await says('Press Start');
  const rows = () => game.run(() => document.querySelectorAll('#resultsBody > *').length);
  await game.click('.dice-start-button');
  await game.waitFor(() => document.querySelectorAll('#resultsBody > *').length > 1);
  await game.click('.dice-start-button');
  await says('You have stopped this game. Press Start to try again.');
  const before = await rows();
  await game.type('#limboTarget', '2');
  await game.press('Enter');
  await game.click('.dice-start-button');
  await game.waitFor((count) => document.querySelectorAll('#resultsBody > *').length > count, before);
  assert.equal(Number(simulator.ledger.bets.at(-1)?.state.multiplierTarget), 1_000_000);
  await game.type('#betLimitInput', '2');
  await game.press('Enter');
  await says('Your bet count is used up.');
});

test('a game that the player has already won is not played again, in any window', async () => {
  const { simulator, home } = play;
  announce('Limbo', 'Hit at least 1,000,000x');
  await home.waitFor(() => document.querySelector('.challenge-rules')?.textContent?.includes('1,000,000x'));
  const says = (game: PageHandle, text: string) =>
    game.waitFor(
      (piece) => document.querySelector('#challengeRunNotice')?.textContent?.includes(piece),
      text,
    );
  /** Removes the old text, so that the next one must be the answer to this click. */
  const pressStart = async (game: PageHandle) => {
    await game.run(() => document.querySelector('#challengeRunNotice')!.replaceChildren());
    await game.click('.dice-start-button');
  };
  const won = await openBy('.challenge-prepare');
  await says(won, 'Press Start');
  simulator.fix('limbo', 1_000_000);
  await won.click('.dice-start-button');
  await says(won, 'Bet ID posted');
  await rests(won);
  const number = simulator.casino.chat.at(-1)!.message;
  const count = simulator.ledger.bets.length;
  const finished = `You have finished this game. Bet ${number} was posted to the Challenges chat.`;
  await pressStart(won);
  await says(won, finished);
  await play.tidyUp();

  const again = await openBy('.challenge-prepare');
  await says(again, finished);
  await pressStart(again);
  await says(again, finished);
  await rests(again);
  assert.equal(simulator.ledger.bets.length, count);

  // Another window wins the game during a run, and the chat's answer is lost.
  const key = 'vornChallengePostLedger';
  const write = (text: string) => home.run((name, value) => localStorage.setItem(name, value), key, text);
  const posts = await home.run((name) => localStorage.getItem(name)!, key);
  await write('{"version":1,"entries":[]}');
  await pressStart(again);
  await again.waitFor(() => document.querySelectorAll('#resultsBody > *').length > 1);
  await write(posts.replaceAll(',"isTaken":true', ''));
  await says(again, `Bet ${number} fulfils the rules. The Bet ID delivery could not be confirmed.`);
  await rests(again);
});

test('no bets are placed while the list of posted bets cannot be read', async () => {
  const { simulator, home, shell } = play;
  const write = (ledger: string) => localStorage.setItem('vornChallengePostLedger', ledger);
  await home.run(write, '{"version":2}');
  announce('Dice', 'Win the bet');
  await home.click('.challenges-auto-option input');
  await doing('The list of posted bets cannot be read');
  const before = simulator.ledger.bets.length;
  await pause(300);
  assert.deepEqual([simulator.ledger.bets.length, shell.windows.length], [before, 1]);
  await home.run(write, '{"version":1,"entries":[]}');
});

test('if the casino refuses a step, the player can finish the hand with Start, and no other hand opens', async () => {
  const { simulator } = play;
  simulator.misbehave({ on: '/_api/casino/blackjack/bet', drawn: cards('2S 6H 3S 10H 4C 4S KD KC') });
  simulator.misbehave({ on: '/_api/casino/blackjack/next', answer: 400, times: Infinity });
  const before = simulator.ledger.bets.length;
  announce('Blackjack', 'Win the bet');
  const game = await letPlay();
  await game.waitFor(() => document.querySelector('[data-run="paused"]'));
  simulator.behave();
  await game.click('.dice-start-button');
  await game.waitFor(() => document.querySelector('[data-run="idle"] .originals-results-row'));
  await pause(500);
  assert.equal(simulator.ledger.bets.length, before + 1);
  assert.equal(simulator.account.openBets.length, 0);
});

test('if the casino refuses a step and the player finishes the hand on the site, the run ends', async () => {
  const { simulator } = play;
  simulator.misbehave({ on: '/_api/casino/blackjack/bet', drawn: cards('2S 6H 3S 10H 4C 4S KD KC') });
  simulator.misbehave({ on: '/_api/casino/blackjack/next', answer: 400, times: Infinity });
  announce('Blackjack', 'Win the bet');
  const game = await letPlay();
  await doing('Your last bet is still open. Finish it in its window, or on the casino’s site.');
  const { account } = simulator;
  for (const { entry } of account.openBets) account.keepOpen(entry.id, null);
  await game.click('.dice-start-button');
  await doing(
    'The casino has refused a bet. HTTP error! status: 400. Turn the switch off and on to try again.',
  );
});
