import assert from 'node:assert/strict';
import { after, afterEach, before, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { cards, typeAmount } from '../practice/sample.ts';
import { until } from '../practice/until.ts';
import { connectClient } from '../simulator/test-client.ts';
import { next } from '../src/common/signal.ts';

let play: Playing;
let site: ReturnType<typeof connectClient>;
before(async () => {
  play = await startPlaying({ simulator: { seed: 'whose hand' } });
  site = connectClient(play.simulator);
  await play.signIn();
});
afterEach(() => play.simulator.behave());
after(async () => {
  site.close();
  await play.stop();
});

const isInState = (page: PageHandle, state: string) =>
  page.waitFor((wanted) => document.querySelector(`[data-run="${wanted}"]`), state);
const status = (page: PageHandle) => page.text('.originals-status');
const start = (page: PageHandle) => page.click('.dice-start-button');

interface Sample {
  readonly game: string;
  /** The path after `/_api/casino/`. */
  readonly path: string;
  readonly drawn: unknown;
  /** The fields that the casino's own site sends, besides amount and currency. */
  readonly more?: object;
}

const HANDS: readonly Sample[] = [
  { game: 'blackjack', path: 'blackjack', drawn: cards('5S 6H 2D 10H'), more: { identifier: 'b' } },
  {
    game: 'hilo',
    path: 'hilo',
    drawn: cards('9H'),
    more: { identifier: 'h', startCard: { rank: '6', suit: 'S' } },
  },
  { game: 'videopoker', path: 'video-poker', drawn: cards('KS KH KD 2C 7H') },
];

/** These two act for the player on the casino's own site, outside our windows. */
const closeThere = () => {
  const { account } = play.simulator;
  for (const { entry } of account.openBets) account.keepOpen(entry.id, null);
};
const openThere = async ({ path, drawn, more }: Sample) => {
  play.simulator.misbehave({ on: `/_api/casino/${path}/bet`, drawn });
  const { json } = await site.post(`/_api/casino/${path}/bet`, { amount: 100, currency: 'usdt', ...more });
  assert.equal(play.simulator.account.openBets.length, 1, JSON.stringify(json));
};
const steps = ({ path }: Sample) =>
  play.simulator.requests.filter(
    (request) => request.path.startsWith(`/_api/casino/${path}/`) && !request.path.endsWith('/bet'),
  ).length;

for (const sample of HANDS) {
  test(`${sample.game}: Resume does not play another hand that was opened on the casino's site`, async () => {
    const { simulator } = play;
    const page = await play.openGame(sample.game, { betIntervalMs: 0 });
    await typeAmount(page, '1');
    const behave = simulator.misbehave({
      on: `/_api/casino/${sample.path}/next`,
      answer: { errorType: 'trouble', message: 'Not now.' },
      times: Number.POSITIVE_INFINITY,
    });
    simulator.misbehave({ on: `/_api/casino/${sample.path}/bet`, drawn: sample.drawn });
    await start(page);
    await isInState(page, 'paused');
    behave();

    closeThere();
    await openThere(sample);
    const before = steps(sample);
    await start(page);
    await isInState(page, 'locked');
    assert.equal(steps(sample), before);
    assert.match(await status(page), /another/i);

    closeThere();
    await isInState(page, 'idle');
    await page.type('#betLimitInput', '1');
    await start(page);
    await page.waitFor(() => document.querySelector('.originals-results-row'));
    page.window.close();
  });
}

for (const sample of HANDS.slice(1)) {
  test(`${sample.game}: a second window can only play after the first one has stopped`, async () => {
    const { simulator } = play;
    const first = await play.openGame(sample.game, { betIntervalMs: 0 });
    await typeAmount(first, '1');
    // Without this, a full house would end the run.
    await first.run(() => document.querySelector<HTMLElement>('#vpStopTarget')?.click());
    await start(first);
    await first.waitFor(() => document.querySelector('.originals-results-row'));
    // The second window uses another address of the casino, for the same player.
    const second = await play.openGame(sample.game, { apiUrl: 'https://mirror.practice.test/_api/graphql' });
    await typeAmount(second, '1');
    await start(second);
    await second.waitFor(() => document.querySelector('[data-run="idle"] .originals-status.error'));
    assert.match(await status(second), /^Another window plays .+ for this account\./);
    const booked = simulator.ledger.bets.length;
    await until(() => simulator.ledger.bets.length >= booked + 3, 'The first window bets no longer.');

    await start(first);
    await isInState(first, 'idle');
    await start(second);
    await second.waitFor(() => document.querySelector('.originals-results-row'));
    await start(second);
    await isInState(second, 'idle');
    for (const page of [first, second]) page.window.close();
  });
}

test("a hand that the player finishes on the casino's site is counted with its real result", async () => {
  const { simulator } = play;
  const page = await play.openGame('blackjack', { betIntervalMs: 0 });
  const count = async () => {
    const { totals } = await page.run(() =>
      vornMessages.request('vorn-stats-command', { action: 'snapshot' }),
    );
    return [totals.bets, totals.unknown];
  };
  const [bets, unknown] = (await count()) as [number, number];
  await typeAmount(page, '1');
  simulator.misbehave({ on: '/_api/casino/blackjack/bet', drawn: cards('5S 6H 2D 10H') });
  simulator.misbehave({ on: '/_api/casino/blackjack/next', answer: 'cut' });
  await start(page);
  await isInState(page, 'locked');
  assert.deepEqual(await count(), [bets, unknown + 1]);

  await site.post('/_api/casino/blackjack/next', { action: 'stand', identifier: 'site' });
  await isInState(page, 'idle');
  assert.deepEqual(await count(), [bets + 1, unknown]);
  page.window.close();
});

test('a video poker hand of a closed window is finished by another window, which holds the same cards', async () => {
  const { simulator } = play;
  const draws = () =>
    simulator.requests
      .filter(({ path }) => path === '/_api/casino/video-poker/next')
      .map(({ body }) => JSON.parse(body));
  const first = await play.openGame('videopoker', { betIntervalMs: 0 });
  await typeAmount(first, '1');
  simulator.misbehave({ on: '/_api/casino/video-poker/bet', drawn: cards('KS KH KD 2C 7H 3S') });
  const arrived = new Promise<void>((resolve) => {
    const wait = async () => resolve();
    simulator.misbehave({ on: '/_api/casino/video-poker/next', answer: 'nothing', wait });
  });
  await start(first);
  await arrived;
  // The second window is already open when the first one closes.
  const second = await play.openGame('videopoker', { betIntervalMs: 0 });
  await typeAmount(second, '1');

  first.window.close();
  await next(first.window.closed);
  await start(second);
  await isInState(second, 'paused');
  assert.equal(await status(second), 'A hand is still open. Finish it before starting another.');
  await start(second);
  await isInState(second, 'idle');
  const [lost, drawn] = draws().slice(-2);
  assert.deepEqual(drawn, lost);
  assert.deepEqual(drawn.held, cards('KS KH KD 2C'));
  await second.waitFor(() => document.querySelectorAll('.originals-results-row').length === 1);
  second.window.close();
});
