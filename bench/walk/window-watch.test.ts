import assert from 'node:assert/strict';
import { test } from 'node:test';
import { JSDOM } from 'jsdom';
import type { LedgerBet } from '../../simulator/ledger.ts';
import type { Page } from './page.ts';
import { Player } from './player.ts';
import { Watch } from './watch.ts';
import { WindowWatch } from './window-watch.ts';

const HTML = `
  <p id="gameUserLabel">User: ada</p>
  <div class="originals-layout" data-run="idle">
    <label class="next-bet"><input value="1"></label>
    <span class="originals-run-sums"></span>
  </div>`;

/** Opens a window that shows what the test says, and the books of a casino. */
function openVideoPoker() {
  const { window } = new JSDOM(HTML);
  const { document } = window;
  Object.assign(window, {
    getAmountDisplayState: () => ({ displayFiat: false, selectedCurrency: 'usdt', fiatCurrency: 'USD' }),
  });
  const page = { window, document, watch: () => undefined } as unknown as Page;
  const player = new Player(page, { at: null }, Math.random);
  player.wantsBets = true;
  const books = new Watch();
  const watch = new WindowWatch(books, 'videopoker', page, player, []);
  const ask = (operation: 'Bet' | 'Next', id: string) => {
    const apiUrl = `/_api/casino/video-poker/${operation.toLowerCase()}`;
    const requestBody = operation === 'Bet' ? { amount: 1, currency: 'usdt' } : { held: [] };
    const hear = page.watch('stake-request', { apiUrl, options: { method: 'POST' }, requestBody });
    hear?.({ value: { body: JSON.stringify({ [`videoPoker${operation}`]: { id } }) } });
  };
  return {
    faults: books.faults,
    watch,
    deal: (id: string) => ask('Bet', id),
    draw(id: string) {
      const money = { currency: 'usdt', amount: '1', payout: '0' };
      books.book({ id, iid: `house:${id}`, game: 'videopoker', user: 'ada', ...money } as LedgerBet);
      ask('Next', id);
    },
    async show(state: string, sums = '', rows: readonly string[] = []) {
      const layout = document.querySelector<HTMLElement>('.originals-layout')!;
      layout.dataset.run = state;
      document.querySelector('.originals-run-sums')!.textContent = sums;
      for (const id of rows) {
        const row = `<p class="originals-results-row"><b data-cell="betid">house:${id}</b></p>`;
        layout.insertAdjacentHTML('beforeend', row);
      }
      await new Promise(setImmediate);
    },
  };
}

test('a hand that another window has left open needs one row, in the run that finishes it', async (t) => {
  t.mock.timers.enable({ apis: ['Date'] });
  const cases = [
    { rows: ['2'], faults: [] },
    { rows: [], faults: [/1 bet, after 0 rows/, /no row for 2/] },
    { rows: ['2', '2'], faults: [/1 bet, after 2 rows/, /2 rows for 2/] },
  ];
  for (const { rows, faults: expected } of cases) {
    const { faults, watch, deal, draw, show } = openVideoPoker();
    await show('running');
    deal('1');
    draw('1');
    await show('idle', '1 bet', ['1']);
    // Before this run can bet, it finds the hand of the other window.
    await show('running');
    await show('paused');
    draw('2');
    await show('idle', '1 bet', rows);
    t.mock.timers.tick(2000);
    watch.checkPace();
    watch.close();
    assert.equal(faults.length, expected.length, faults.join('\n'));
    for (const [place, fault] of expected.entries()) assert.match(faults[place]!, fault);
  }
});
