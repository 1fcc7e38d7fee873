import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import type { Playing } from '../practice/application.ts';
import { cards, selectOption } from '../practice/sample.ts';
import { until } from '../practice/until.ts';
import { bestExpectedHold } from '../src/window/games/videopoker/planner.ts';
import { playPlan, playScript, type ScriptedGame, startScripting, writeScript } from './scripted.ts';

let play: Playing;
before(async () => {
  play = await startScripting();
});
after(() => play.stop());

/** After this refusal, a game tries again a few times, and then leaves the hand open. */
const PARALLEL = { errorType: 'parallelCasinoBet', message: 'Another bet is on its way.' };

const HILO: ScriptedGame = {
  plan: (bet) => ({ startCard: { rank: ['2', 'J', 'A', 'K'][bet % 4], suit: 'H' } }),
  body: (plan) => plan,
  // One guess, then a cash-out.
  onRound: `({ state: { rounds, startCard } }) =>
    rounds.length ? HILO_CASHOUT : startCard.rank === 'K' || startCard.rank === 'J' ? HILO_BET_LOW : HILO_BET_HIGH`,
};

test('hilo: each hand is played as the script has planned it', (t) => playPlan(play, 'hilo', HILO, { t }));

test('video poker: a script holds the cards that it has chosen, whatever target the player has set', async (t) => {
  const { simulator } = play;
  const page = await play.openGame('videopoker', { betIntervalMs: 20 });
  await page.waitFor(() => document.querySelector('#vpStrategy'));
  await selectOption(page, '#vpStrategy', 'pattern');
  const source = `gameName = 'videopoker'; amount = 0.01;
    bot.onRound((bet) => videoPokerGetOptimalHold(bet.state.initialHand));
    bot.onBet(() => { if (betNumber === 10) bot.stop(); });`;
  await playScript(play, page, { source, bets: 10, game: 'videopoker', t });
  const hands = simulator.ledger.bets.filter(({ game }) => game === 'videopoker');
  const draws = simulator.requests.filter(({ path }) => path.endsWith('/video-poker/next'));
  assert.equal(draws.length, 10);
  for (const [i, { state }] of hands.entries()) {
    assert.deepEqual(JSON.parse(draws[i]!.body).held, bestExpectedHold(state.initialHand).held);
  }
  page.window.close();
});

test('blackjack: a script plays 200 hands by its own matrix', async (t) => {
  const { simulator } = play;
  const page = await play.openGame('blackjack', { betIntervalMs: 10 });
  // No strategy of ours plays like this: it stands from 14 on, doubles on 9, and never splits.
  const source = `
    gameName = 'blackjack';
    amount = 0.01;
    const row = (code) => Array(10).fill(code);
    const table = (doubled) => Object.fromEntries([...Array(18)].map((_, i) => i + 4)
      .map((total) => [total, row(total === doubled ? 'D' : total < 14 ? 'H' : 'S')]));
    const matrix = { hard: table(9), soft: table(), splits: {} };
    bot.onRound((bet, hand) => blackJackBetMatrixNextAction(bet, hand, matrix));
    bot.onBet(() => { if (betNumber === 200) bot.stop(); });`;
  const books = await playScript(play, page, { source, bets: 200, game: 'blackjack', t });
  assert.equal(books.casino.bets, 200);

  const worthOf = ({ rank }: { rank: string }) => (rank === 'A' ? 1 : Number(rank) || 10);
  const totalOf = (cards: readonly { rank: string }[]) => {
    const low = cards.reduce((sum, card) => sum + worthOf(card), 0);
    return { total: low <= 11 && cards.some(({ rank }) => rank === 'A') ? low + 10 : low, low };
  };
  const rounds = simulator.ledger.bets.filter(({ game }) => game === 'blackjack');
  for (const { state } of rounds) {
    const [hand, ...others] = state.player as { actions: string[]; cards: { rank: string }[] }[];
    assert.equal(others.length, 0);
    const asked = hand!.actions.filter((action) => /^(hit|stand|double|split)$/.test(action));
    for (const [i, action] of asked.entries()) {
      const { total, low } = totalOf(hand!.cards.slice(0, 2 + i));
      const isHardNine = total === 9 && low === 9 && i === 0;
      assert.equal(action, isHardNine ? 'double' : total < 14 ? 'hit' : 'stand');
    }
  }
  page.window.close();
});

test('if a script ends during a hand, the hand is finished without raising its stake', async (t) => {
  const { simulator } = play;
  const page = await play.openGame('blackjack', { betIntervalMs: 10 });
  const isIdle = () =>
    page.waitFor(() => document.querySelector('.vorn-code-primary')?.textContent === 'Start');
  // Basic strategy would split the eights and double the eleven, and so raise the stake.
  const dealt = ['8S 6H 8D 10H 3C 10C 9D KS 10D', '5S 6H 6D 10H 3C 10C 9D KS 10D'].map(cards);
  const ends: Readonly<Record<string, string>> = {
    'a typing mistake': 'BLACKJACK_STAN',
    'an endless loop': '{ for (;;); }',
    'no such action': "'surrender'",
    Escape: 'BLACKJACK_HIT',
  };
  for (const [end, answer] of Object.entries(ends)) {
    await t.test(end, async () => {
      await writeScript(
        page,
        `gameName = 'blackjack'; amount = 100; bot.onRound(() => ${answer}); bot.onBet(() => {});`,
      );
      for (const drawn of dealt) {
        const before = simulator.ledger.bets.length;
        const wait = async () => {
          if (end === 'Escape') await page.press('Escape');
        };
        simulator.misbehave({ on: '/_api/casino/blackjack/bet', drawn, wait });
        await page.click('.vorn-code-primary');
        await until(() => simulator.ledger.bets.length > before, 'The hand is not settled.');
        await isIdle();
        const booked = simulator.ledger.bets.slice(before).map(({ amount }) => Number(amount));
        assert.deepEqual(booked, [100]);
      }
    });
  }
  page.window.close();
});

test('video poker: if a script fails during a hand, a win that was already dealt is kept', async () => {
  const { simulator } = play;
  const page = await play.openGame('videopoker', { betIntervalMs: 20 });
  await writeScript(
    page,
    "gameName = 'videopoker'; amount = 1; bot.onRound(() => hold); bot.onBet(() => {});",
  );
  // The first five cards are a flush. A strategy that wants a full house would give it up.
  simulator.misbehave({ on: 'videopoker', drawn: cards('KS QS 9S 5S 2S 3H 4D 5C 6H 7D') });
  await page.click('.vorn-code-primary');
  await page.waitFor(() => document.querySelector('.originals-results-row'));
  assert.equal(Number(simulator.ledger.bets.at(-1)!.payout), 6);
  page.window.close();
});

test('if the casino refuses a step, the script ends, its hand is finished, and no other hand opens', async () => {
  const { simulator } = play;
  const page = await play.openGame('blackjack', { betIntervalMs: 10 });
  await writeScript(
    page,
    `gameName = 'blackjack'; amount = 0.01; bot.onRound(() => BLACKJACK_STAND); bot.onBet(() => {});`,
  );
  const drawn = cards('2S 6H 3S 10H KD');
  for (const refusals of [1, 12]) {
    simulator.misbehave({ on: '/_api/casino/blackjack/bet', drawn });
    simulator.misbehave({ on: '/_api/casino/blackjack/next', answer: PARALLEL, times: refusals });
    const before = simulator.ledger.bets.length;
    await page.click('.vorn-code-primary');
    if (refusals > 1) {
      await page.waitFor(() => document.querySelector('[data-run="paused"]'));
      simulator.behave();
      await page.click('.vorn-code-primary');
    }
    await until(() => simulator.ledger.bets.length > before, 'The hand is not settled.');
    await page.waitFor(() => document.querySelector('.vorn-code-primary')?.textContent === 'Start');
    assert.equal(simulator.ledger.bets.length, before + 1);
    assert.equal(simulator.account.openBets.length, 0);
  }
  page.window.close();
});

test('if the casino asks to slow down, the same action of the script is sent again', async () => {
  const { simulator } = play;
  const page = await play.openGame('blackjack', { betIntervalMs: 10 });
  await writeScript(
    page,
    `gameName = 'blackjack'; amount = 0.01; let asked = 0;
    bot.onRound(() => (asked++ ? BLACKJACK_STAND : BLACKJACK_HIT)); bot.onBet(() => bot.stop());`,
  );
  simulator.misbehave({ on: 'blackjack', drawn: cards('2S 6H 3S 10H 4C 4S KD KC') });
  simulator.misbehave({ on: '/_api/casino/blackjack/next', answer: 429, times: 2 });
  await page.click('.vorn-code-primary');
  await page.waitFor(() => document.querySelector('.vorn-code-status')?.textContent === 'Stopped.');
  const steps = simulator.requests.filter(({ path }) => path.endsWith('/blackjack/next')).slice(-4);
  assert.deepEqual(
    steps.map(({ body }) => JSON.parse(body).action),
    ['hit', 'hit', 'hit', 'stand'],
  );
  page.window.close();
});

test('Stop ends a script even while its new seed waits for a hand in another window', async () => {
  const { simulator } = play;
  const [hand, dice] = [await play.openGame('blackjack'), await play.openGame('dice', { betIntervalMs: 20 })];
  simulator.misbehave({ on: '/_api/casino/blackjack/bet', drawn: cards('2S 6H 3S 10H KD') });
  simulator.misbehave({ on: '/_api/casino/blackjack/next', answer: PARALLEL, times: 12 });
  await hand.click('.dice-start-button');
  await hand.waitFor(() => document.querySelector('[data-run="paused"]'));
  await writeScript(dice, "gameName = 'dice'; amount = 0.01; bot.onBet(() => resetSeed());");
  await dice.click('.vorn-code-primary');
  await dice.waitFor(() =>
    document.querySelector('.vorn-code-status')?.textContent?.includes('no hand is open'),
  );
  await dice.click('.vorn-code-primary');
  await dice.waitFor(() => document.querySelector('.vorn-code-primary')?.textContent === 'Start');
  assert.equal(await dice.text('.vorn-code-status'), 'Stopped.');
  simulator.behave();
  await hand.click('.dice-start-button');
  await hand.click('.dice-start-button');
  await hand.waitFor(() => document.querySelector('[data-run="idle"]'));
  for (const page of [hand, dice]) page.window.close();
});

test('if an open hand prevents a script from starting, the window says how to finish the hand', async () => {
  const { simulator } = play;
  const page = await play.openGame('videopoker', { betIntervalMs: 20 });
  const startScript = '.vorn-code-primary';
  const says = (words: string) =>
    page.waitFor((text) => document.querySelector('.vorn-code-status')?.textContent?.includes(text), words);
  const button = async (caption: string) => {
    await page.waitFor(
      (text) => document.querySelector('.dice-start-button:enabled')?.textContent === text,
      caption,
    );
    return '.dice-start-button';
  };
  simulator.misbehave({ on: '/_api/casino/video-poker/next', answer: PARALLEL, times: 12 });
  await page.click(await button('Start'));
  await button('Finish current hand');
  simulator.behave();
  await writeScript(
    page,
    "gameName = 'videopoker'; amount = 0.01; bot.onRound(() => []); bot.onBet(() => {});",
  );
  await page.click(startScript);
  await says('finish it first');
  await page.click('.originals-tab');
  await page.click(await button('Finish current hand'));
  await button('Start');

  simulator.misbehave({ on: 'videopoker', answer: 500, booked: true });
  await page.click('.originals-tab:nth-child(3)');
  await page.click(startScript);
  await says('Press Stop to end the run without waiting.');
  await page.click(startScript);
  await page.waitFor(() => document.querySelector('.vorn-code-primary')?.textContent === 'Start');
  await page.click(startScript);
  await says('Check it on the casino’s site.');
  await page.click('.originals-tab');
  const topOfStart = () =>
    page.run(() => document.querySelector('.dice-start-button')!.getBoundingClientRect().top);
  const top = await topOfStart();
  await page.run(() => {
    const buttons = [...document.querySelectorAll<HTMLElement>('.dice-basic-controls button')];
    buttons.find((one) => one.textContent === 'Hand finished on Stake' && one.checkVisibility())!.click();
  });
  await button('Start');
  assert.equal(await topOfStart(), top, 'Start has moved to the place where the player has just clicked.');
  page.window.close();
});

test('a stopped script ends even if the casino refuses the free spins of its last bet', async () => {
  const { simulator } = play;
  const page = await play.openGame('samurai', { betIntervalMs: 20 });
  const [button, path] = ['.vorn-code-primary', '/_api/casino/slots-samurai/'];
  const spin = { regular: 0, free: 0.5, opens: { type: 'special', spins: 1 } };
  let isStopped = false;
  const wait = async () => void (await until(() => isStopped, 'Nobody has pressed Stop.'));
  simulator.misbehave({ on: `${path}bet`, drawn: [spin, spin], wait });
  simulator.misbehave({ on: `${path}next`, answer: 400, times: 5 });
  await writeScript(page, "gameName = 'samurai'; amount = 0.01; bot.onBet(() => {});");
  await page.click(button);
  await until(() => simulator.requests.some((request) => request.path === `${path}bet`), 'No bet.');
  await page.click(button);
  isStopped = true;
  await page.waitFor(() => document.querySelector('[data-run="idle"]'));
  await page.click(button);
  await page.waitFor((one) => document.querySelector(one)?.textContent === 'Start', button);
  page.window.close();
});
