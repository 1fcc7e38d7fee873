import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { selectOption, typeAmount } from '../practice/sample.ts';
import { SAMPLES } from '../practice/samples.ts';
import { until } from '../practice/until.ts';
import { LOSS } from '../simulator/game.ts';
import { GAMES as AT_CASINO } from '../simulator/games.ts';
import { GAMES } from '../src/common/games.ts';

const AT_ONCE = 4;
/** In these games, the player must pick something before the first bet. */
const PICKED = ['keno', 'moles', 'bars', 'roulette', 'baccarat'];
const [BASIC, ADVANCED] = ['.originals-tab:nth-child(1)', '.originals-tab:nth-child(2)'];

let play: Playing;
before(async () => {
  play = await startPlaying({ simulator: { pace: 40 } });
  await play.signIn();
  const { account, rounds } = play.simulator;
  account.setBalance('usdt', 1e9);
  for (const table of [rounds.crash, rounds.slide]) table.decide(...Array<number>(5000).fill(1));
});
after(() => play.stop());

/** Prepares the game for Start. All its bets will lose. */
async function sitDown(page: PageHandle, id: string): Promise<void> {
  const { begin = typeAmount, stopped } = SAMPLES.get(id) ?? {};
  // Slide gets only one bet a round.
  await (id === 'slide' ? typeAmount : begin)(page, '1');
  const game = AT_CASINO.get(id);
  if (!game) return;
  const isHand = 'steps' in game;
  if (isHand) await stopped!.choose(page);
  // Some blackjack strategies raise the stake themselves. This one doesn't.
  if (id === 'blackjack') await selectOption(page, '#blackjackStrategy', 'perfect');
  const on = game.path ? `/_api/casino/${game.path}` : id;
  // A draw also pays less than the stake, but it is no loss.
  const lost = id === 'rockpaperscissors' ? ['paper'] : LOSS;
  play.simulator.misbehave({ on, drawn: isHand ? stopped!.miss : lost, times: Number.POSITIVE_INFINITY });
}

test('in every game, a run needs its picks, ends at its loss limit, and resets a raised stake with the tab', {
  concurrency: AT_ONCE,
}, async (t) => {
  await Promise.all(GAMES.map(({ id, title }) => t.test(title, () => tryRules(id))));
});

async function tryRules(id: string): Promise<void> {
  const stakes = () =>
    play.simulator.ledger.bets.filter(({ game }) => game === id).map(({ amount }) => Number(amount));
  const stakesAre = (count: number) =>
    until(
      () => stakes().length >= count,
      async () => `${id} has only bet ${stakes()}. ${await page.text('.originals-layout')}`,
      120_000,
    );
  const isIdle = (page: PageHandle) => page.waitFor(() => document.querySelector('[data-run="idle"]'));
  const page = await play.openGame(id);
  const press = () => page.click('.dice-start-button');
  if (PICKED.includes(id)) {
    await page.waitFor(() => {
      document.querySelector<HTMLElement>('.dice-start-button')?.click();
      return /^(?:Pick|Place) /.test(document.querySelector('.originals-status')?.textContent ?? '');
    });
    await isIdle(page);
  }
  await sitDown(page, id);
  await page.click(ADVANCED);
  await page.type('#stopOnLoss', '0.01');
  await page.click(BASIC);
  await press();
  await stakesAre(1);
  await isIdle(page);
  assert.equal(await page.text('.originals-status'), 'Stop on Loss reached.');
  assert.deepEqual(stakes(), [1]);

  await page.type('#stopOnLoss', '0');
  await page.click(ADVANCED);
  // Some games call it a win if a bet pays back a part of its stake. So both sides need the raise.
  for (const side of ['win', 'loss']) {
    await selectOption(page, `#${side}Action`, 'increase');
    await page.type(`#${side}Increase`, '100');
  }
  await press();
  await stakesAre(4);
  // In blackjack, the tabs are locked until the run has ended.
  const isHeld = await page.run((tab) => document.querySelector(tab)!.matches(':disabled'), BASIC);
  if (isHeld) await press();
  await page.click(BASIC);
  if (isHeld) await press();
  await stakesAre(stakes().length + 3);
  await press();
  await isIdle(page);
  const raised = stakes().filter((stake) => stake !== 1);
  assert.deepEqual(
    [raised, stakes().at(-1)],
    [raised.map((_, i) => 2 ** (i + 1)), 1],
    `Each raise is bet once: ${stakes()}`,
  );
  page.window.close();
}
