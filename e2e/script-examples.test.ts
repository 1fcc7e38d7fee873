import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import type { Playing } from '../practice/application.ts';
import { GAMES } from '../src/common/games.ts';
import type { Json } from '../src/common/json.ts';
import { startScripting } from './scripted.ts';

const AT_ONCE = 4;
/** A window shows at most this many rows. */
const SHOWN_ROWS = 50;

declare global {
  var requestPairs: Json[][];
}

let play: Playing;
before(async () => {
  play = await startScripting();
  // The rounds must be long enough for a busy machine to place each bet.
  play.simulator.rounds.crash.pace = play.simulator.rounds.slide.pace = 8;
});
after(() => play.stop());

test('the example script of every game plays, and the controls show what it bets', {
  concurrency: AT_ONCE,
}, async (t) => {
  const cards = await play.home.run(() =>
    [...document.querySelectorAll<HTMLElement>('.game-card:enabled')].map((card) => card.dataset.game ?? ''),
  );
  await Promise.all(
    GAMES.filter(({ cardId }) => cards.includes(cardId)).map(({ id, title }) =>
      t.test(title, () => tryExample(id)),
    ),
  );
});

async function tryExample(id: string): Promise<void> {
  const page = await play.openGame(id, { betIntervalMs: 100 });
  await page.click('.originals-tab:nth-child(3)');
  // Records each request twice: as the game's controls would send it, and as the script sends it.
  await page.run(() => {
    globalThis.requestPairs = [];
    const code = VornGameCode!;
    const { beforeRequest } = code;
    code.beforeRequest = async (url, init) => {
      const ticket = await beforeRequest(url, init);
      if (ticket.token)
        requestPairs.push([init.body, ticket.options.body].map((body) => JSON.parse(body ?? '')));
      return ticket;
    };
  });
  await page.click('.vorn-code-primary');
  await page.waitFor(() => document.querySelector('.originals-results-row'));
  // Stops the script, unless it has just ended. Then a click would start it again.
  await page.run(() => {
    const button = document.querySelector<HTMLElement>('.vorn-code-primary')!;
    if (button.textContent === 'Stop') button.click();
  });
  const said = await page.waitFor(() => {
    const text = document.querySelector('.vorn-code-status')?.textContent ?? '';
    return /^(Running|Finishing)/.test(text) ? '' : text;
  });
  assert.equal(said, 'Stopped.');
  for (const [shown, sent] of await page.run(() => requestPairs)) assert.deepEqual(sent, shown);
  const booked = play.simulator.ledger.bets.filter(({ game }) => game === id).length;
  const rows = Math.min(booked, SHOWN_ROWS);
  await page.waitFor((count) => document.querySelectorAll('.originals-results-row').length === count, rows);
  assert.deepEqual(page.problems, []);
  page.window.close();
}
