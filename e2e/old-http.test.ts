import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { type Playing, type PlayOptions, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { typeAmount } from '../practice/sample.ts';
import { SAMPLES } from '../practice/samples.ts';
import { until } from '../practice/until.ts';
import { GAMES } from '../src/common/games.ts';

async function play(t: TestContext, options?: PlayOptions): Promise<Playing> {
  const playing = await startPlaying(options);
  t.after(() => playing.stop());
  await playing.signIn();
  return playing;
}

const BROKEN = 'The connection to the casino broke.';
const AWAY = 'The casino cannot be reached.';

/** Tries until a bet is sent. After a broken connection, the application first sends a harmless question. */
const bet = (page: PageHandle, simulator: Playing['simulator']) =>
  until(async () => {
    const told = await tryBet(page, simulator);
    return told !== AWAY && told;
  }, 'No bet is sent.');

/** The bet has no identifier, so the casino would book it each time that it arrives. */
const tryBet = (page: PageHandle, { url, account }: Playing['simulator']) =>
  page.run(
    (address, token) =>
      stakeFetch(address, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', 'x-access-token': token },
        body: JSON.stringify({ amount: 0.01, currency: 'usdt', numbers: [1, 2, 3], risk: 'low' }),
      }).then(
        ({ status }) => String(status),
        ({ message }: Error) => message,
      ),
    `${url}/_api/casino/keno/bet`,
    account.token,
  );

/**
 * Waits until another request is answered. After several broken bets in a row, the next ones would otherwise
 * wait for up to a minute.
 */
const getThrough = (page: PageHandle, { url }: Playing['simulator']) => {
  const isAnswered = () =>
    page.run(
      (address) =>
        stakeFetch(address, { method: 'POST' }).then(
          () => true,
          () => false,
        ),
      `${url}/_api/nothing`,
    );
  return until(isAnswered, 'Nothing gets through to the casino.');
};

test('a bet is booked only once, even if the casino changes to HTTP/1.1 after the first connection', async (t) => {
  const { simulator, openGame } = await play(t);
  const page = await openGame('keno');
  await page.waitFor(() => VornSeedState?.get().ready);
  simulator.speakOldHttp();
  simulator.misbehave({ on: 'keno', answer: 'disconnected' });
  assert.equal(await bet(page, simulator), BROKEN);
  // This request leaves an open connection that the bet might use.
  await page.run(async (url) => void (await stakeFetch(url)), simulator.url);
  assert.equal(simulator.requests.at(-1)?.headers.connection, 'keep-alive');
  simulator.misbehave({ on: 'keno', answer: 'disconnected', booked: true });
  assert.equal(await bet(page, simulator), BROKEN);
  assert.equal(simulator.ledger.bets.length, 1);
});

test('over HTTP/1.1, a bet with a broken connection is booked only once and counted in every game', async (t) => {
  const { simulator, openGame, home } = await play(t, {
    flags: ['--disable-http2'],
    simulator: { pace: 40 },
  });
  const games = GAMES.map(({ id }) => id);
  const playInTurn = async () => {
    for (let id = games.shift(); id; id = games.shift()) {
      const page = await openGame(id);
      await (SAMPLES.get(id)?.begin ?? typeAmount)(page, '1');
      await page.type('#betLimitInput', '3');
      await getThrough(page, simulator);
      simulator.misbehave({ on: id, answer: 'disconnected', booked: true });
      await page.click('.dice-start-button');
      // The game is also idle before its first bet, but then its sums are empty.
      await page.waitFor(
        (_game) =>
          document.querySelector('[data-run="idle"], [data-run="locked"]') &&
          document.querySelector('.originals-run-sums')!.textContent !== '',
        id,
      );
      // If nobody knows the state of a hand, it stays open.
      const open = simulator.account.openBets.map(({ entry }) => entry);
      const placed = [...simulator.ledger.bets, ...open].filter(({ game }) => game === id);
      // A bet with a broken connection may not have been placed.
      await page.waitFor(
        (count, _game) => {
          const sums = document.querySelector('.originals-run-sums')!.textContent!;
          const [, told, unknown = 0] = /^(\d+) bets?(?: \((\d+))?/.exec(sums) ?? [];
          return count <= Number(told) && count >= Number(told) - Number(unknown);
        },
        placed.length,
        id,
      );
      page.window.close();
    }
  };
  await Promise.all(Array.from({ length: 4 }, playInTurn));
  const { ledger, account } = simulator;
  await home.waitFor(async (placed) => {
    const { totals } = await vornMessages.request('vorn-stats-command', { action: 'snapshot' });
    return totals.bets <= placed && totals.bets + totals.unknown >= placed;
  }, ledger.bets.length + account.openBets.length);
});
