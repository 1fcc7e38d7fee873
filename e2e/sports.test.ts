import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { openApplication, paramsFor, startPlaying, takeWheel } from '../practice/application.ts';
import { closeBrowser, openPage } from '../practice/harness.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { holdAnswers, watchEnd } from '../practice/sample.ts';
import { expectedCopies, RULE_SETS, selectionsOf, setRules, startCopying } from '../practice/sports-page.ts';
import { removeFolder, until, untilNoneLeft } from '../practice/until.ts';
import { type Simulator, startSimulator } from '../simulator/simulator.ts';
import type { SportBet } from '../simulator/sports/bets.ts';

declare global {
  var rulesPanel: { read(): { readonly minOutcomes: number; readonly maxOutcomes: number } };
  /** The live feed of a sports window that has no casino. */
  var sportsLine: {
    mend(): Promise<void>;
    cut(passingMs: number): Promise<void>;
    /** Whether the casino doesn't answer requests. */
    isMute: boolean;
  };
}

/** `bench/sports.ts` plays a much longer feed. */
const BETS = 240;
/** Must be lower than `MOST_WAITING`, the number of bets that may wait in a window. */
const AT_ONCE = 20;

/** Creates a folder where a file would be written, so that writing fails. False: the file exists just now. */
function stand(inTheWay: string): boolean {
  try {
    mkdirSync(inTheWay);
    return true;
  } catch {
    return false;
  }
}

const copiesOf = ({ sports }: Simulator, player: string) =>
  sports.placed.filter(({ user }) => user === player).map(selectionsOf);

test('three players copy from one feed exactly what their rules say, and nothing twice', async () => {
  const accounts = RULE_SETS.map(() => ({ balances: { usdt: 10_000 } }));
  const play = await startPlaying({ simulator: { seed: 'feed', accounts } });
  after(() => play.stop());
  const { simulator, shell } = play;
  await play.signIn();
  const pages: PageHandle[] = [];
  for (const [place, account] of simulator.accounts.entries()) {
    const page = await play.openGame('sports', paramsFor(simulator, account, shell.userAgent, 'sports'));
    pages.push(page);
    await setRules(page, RULE_SETS[place]!);
    await startCopying(page);
  }
  const expected = () =>
    simulator.accounts.map(({ name }, place) => expectedCopies(simulator, name, RULE_SETS[place]!));
  const placed = () => simulator.accounts.map(({ name }) => copiesOf(simulator, name));
  const missing = () => expected().flat().length - placed().flat().length;
  const complain = async () => {
    const said = await Promise.all(pages.map((page) => page.text('.sports-status')));
    return `${missing()} copies are not placed. The windows say: ${said.join(' | ')}`;
  };
  for (let bets = 0; bets < BETS; bets += AT_ONCE) {
    simulator.sports.bustle(AT_ONCE);
    await untilNoneLeft(missing, complain);
  }
  await pause(500);
  assert.deepEqual(placed(), expected());
  assert.ok(placed().every((copies) => copies.length > 5));
});

const RULES = { amount: '1', odds: ['1.001', '1000'], live: false } as const;

test('whatever fails while a bet is copied, the copy is not placed twice', async (t) => {
  const simulator = await startSimulator({ seed: 'doom' });
  const { port, publicKeyHash, url, host, account } = simulator;
  const profileFolder = mkdtempSync(join(tmpdir(), 'vorn-doom-'));
  const { token, session, name } = account;
  const lastBet = () => simulator.sports.placed.at(-1)!;
  /** Adds bets of other players to the feed until `seen` changes. */
  const bustle = async (seen: () => number) => {
    const before = seen();
    while (seen() === before) {
      simulator.sports.bustle();
      await pause(50);
    }
  };
  const requests = () => simulator.requests.filter(({ body }) => body.includes('VornSportsBet')).length;

  await t.test('the application is killed before the answer', async () => {
    const job = {
      casino: { port, publicKeyHash, url, host },
      account: { token, session, name },
      profileFolder,
    };
    const script = fileURLToPath(new URL('doomed.ts', import.meta.url));
    const doomed = spawn(
      process.execPath,
      ['--import', 'tsx', script, JSON.stringify({ ...job, rules: RULES })],
      // The process gets its own group, like each command in a terminal.
      { detached: true, stdio: ['ignore', 'pipe', 'inherit'] },
    );
    const ended = once(doomed, 'exit');
    await once(doomed.stdout, 'data');
    // The application must go on when its terminal closes. Windows has no such groups, and would end it.
    if (process.platform !== 'win32') process.kill(-doomed.pid!, 'SIGHUP');
    await Promise.race([once(doomed.stdout, 'data'), ended]);
    assert.equal(doomed.signalCode ?? doomed.exitCode, null);
    simulator.misbehave({ on: 'VornSportsBet', answer: 'nothing', booked: true });
    await bustle(() => simulator.sports.placed.length);
    doomed.kill('SIGKILL');
    await ended;
  });

  const { application, shell, home } = await openApplication(simulator, profileFolder);
  t.after(async () => {
    await application.quit();
    await simulator.stop();
    await removeFolder(profileFolder);
  });
  const open = () =>
    takeWheel(shell, application.openGame(paramsFor(simulator, account, shell.userAgent, 'sports')));
  let page: PageHandle;
  const status = (words: string) =>
    page.waitFor((text) => document.querySelector('.sports-status')?.textContent?.includes(text), words);

  await t.test(
    'after the restart, this copy is uncertain and not repeated, and other bets are copied',
    async () => {
      page = await open();
      await status('Nobody knows whether one copy was placed.');
      assert.match(await page.text('.sports-uncertain'), /^1 not confirmed$/);
      const highestOdds = await page.run(
        () => document.querySelectorAll<HTMLInputElement>('.sports-rules [type="number"]')[2]?.value,
      );
      assert.equal(highestOdds, RULES.odds[1]);
      const [lost] = simulator.sports.placed;
      await setRules(page, RULES);
      await startCopying(page);
      simulator.sports.repeat({ ...lost!, amount: 5 });
      await bustle(() => simulator.sports.placed.length);
      await bustle(() => simulator.sports.placed.length);
      const copies = copiesOf(simulator, name);
      assert.equal(copies.filter((copy) => copy === selectionsOf(lost!)).length, 1);
      assert.equal(new Set(copies).size, copies.length);
    },
  );

  const timesPlaced = (bet: SportBet) =>
    copiesOf(simulator, name).filter((copy) => copy === selectionsOf(bet)).length;

  /** Waits until the list says that this selection was copied before. */
  const leftOut = (id: string) =>
    page.waitFor(
      (bet) => document.querySelector(`[data-bet="${bet}"] .sports-state`)?.textContent === 'Copied before',
      id,
    );

  await t.test('a selection that was already copied is not copied from another player', async () => {
    const copied = lastBet();
    const seconds = [1, 2, 3].map(() => simulator.sports.repeat(copied).id);
    for (const id of seconds) await leftOut(id);
    assert.equal(timesPlaced(copied), 1);
  });

  await t.test('no bet is sent if its copy cannot be saved', async () => {
    const file = readdirSync(join(profileFolder, 'sports')).find((name) => name.endsWith('.json'))!;
    const books = join(profileFolder, 'sports', file);
    const obstacle = `${books}.new`;
    const isQuiet = () => !readFileSync(books, 'utf8').includes('"submitting"');
    await until(() => isQuiet() && stand(obstacle), 'A copy is always on its way.');
    const before = requests();
    simulator.sports.bustle(40);
    await status('cannot be saved');
    await page.waitFor(() => document.querySelector('[data-run="idle"]'));
    assert.equal(requests(), before);
    rmSync(obstacle, { recursive: true });
  });

  await t.test('without enough balance, copying stops with a reason, and the copy is removed', async () => {
    await startCopying(page);
    await pause(300);
    simulator.misbehave({
      on: 'VornSportsBet',
      answer: { errorType: 'insufficientBalance', message: 'Insufficient balance for this bet.' },
    });
    const before = simulator.sports.placed.length;
    await bustle(requests);
    await status('Insufficient balance for this bet.');
    await page.waitFor(() => document.querySelector('[data-run="idle"]'));
    assert.equal(simulator.sports.placed.length, before);
    assert.match(await page.text('.sports-uncertain'), /^1 /);
  });

  await t.test('a click right after the end of the last copy does not start copying again', async () => {
    await startCopying(page);
    const answers = holdAnswers(simulator, 'VornSportsBet');
    await bustle(requests);
    await page.click('.sports-start');
    await page.waitFor(() =>
      document.querySelector('[data-run="finishing"] .sports-start:not([aria-disabled])'),
    );
    const restsAtEnd = await watchEnd(page);
    answers.release();
    assert.ok(await restsAtEnd());
  });

  await t.test('the result of the last copy does not hide why copying has stopped', async () => {
    const delay = '.sports-rules input[max="3600"]';
    await startCopying(page);
    const answers = holdAnswers(simulator, 'VornSportsBet');
    await bustle(requests);
    await page.type(delay, '');
    await page.press('Enter');
    await page.waitFor(() => document.querySelector('[data-run="finishing"]'));
    answers.release();
    await page.waitFor(() => document.querySelector('[data-run="idle"]'));
    assert.equal(await page.text('.sports-status'), 'The delay must be 0 to 3600. Copying has stopped.');
    await page.type(delay, '0');
    await page.press('Enter');
  });

  await t.test('Escape cancels a start that still waits for the disk', async () => {
    await page.run(() => {
      document.querySelector<HTMLElement>('.sports-start')!.click();
      document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
    });
    await pause(500);
    assert.equal(await page.text('.sports-start'), 'Start copying');
    await status('Copying has stopped.');
  });

  await t.test('a change of currency stops copying, and sets the amount to one dollar', async () => {
    const amount = () =>
      page.run(() => Number(document.querySelector<HTMLInputElement>('.sports-rules input')?.value));
    const choose = (currency: string) =>
      home.run((code) => localStorage.setItem('vornBalanceCurrency', code), currency);
    await startCopying(page);
    // The player has typed half of an amount in the old currency.
    await page.type('.sports-rules input', '25');
    await choose('btc');
    await status('Wallet changed. Review the Bet Amount, then press Start.');
    await page.press('Enter');
    await page.waitFor(() => document.querySelector('[data-run="idle"]'));
    assert.equal(await amount(), 0.00001563);
    await page.type('.sports-rules input', '');
    await page.press('Enter');
    assert.equal(await page.text('.sports-rules .field-refusal'), 'Enter a number.');
    await choose('usdt');
    await page.waitFor(() => document.querySelector<HTMLInputElement>('.sports-rules input')?.value === '1');
    assert.equal(await page.run(() => document.querySelector('.sports-rules .field-refusal')), null);

    // The result of the last copy comes after the change, and must not hide what the player has to do.
    await startCopying(page);
    const answers = holdAnswers(simulator, 'VornSportsBet');
    await bustle(requests);
    await choose('btc');
    await page.waitFor(() => document.querySelector('[data-run="finishing"]'));
    answers.release();
    await page.waitFor(() => document.querySelector('[data-run="idle"]'));
    assert.equal(
      await page.text('.sports-status'),
      'Wallet changed. Review the Bet Amount, then press Start.',
    );
    await choose('usdt');
    await page.waitFor(() => document.querySelector<HTMLInputElement>('.sports-rules input')?.value === '1');
  });

  await t.test('a lost answer stops copying, and a new start does not repeat the copy', async () => {
    await startCopying(page);
    simulator.misbehave({ on: 'VornSportsBet', answer: 'cut', booked: true });
    await bustle(() => simulator.sports.placed.length);
    await status('is never copied again');
    await page.waitFor(() => document.querySelector('[data-run="idle"]'));
    const lost = lastBet();

    const closed = new Promise((resolve) => page.window.closed.listen(() => resolve(null)));
    page.window.close();
    await closed;
    page = await open();
    await status('Nobody knows whether 2 copies were placed.');
    await setRules(page, RULES);
    await startCopying(page);
    await leftOut(simulator.sports.repeat(lost).id);
    assert.equal(timesPlaced(lost), 1);
  });
});

test('a refused number of selections is dropped when its field is hidden', async (t) => {
  t.after(closeBrowser);
  const page = await openPage({
    script: `
      import { createRulesPanel } from './src/window/sports/rules-panel.ts';
      import { DEFAULTS } from './src/window/sports/rules.ts';
      globalThis.rulesPanel = createRulesPanel({ ...DEFAULTS, amount: 1, multiOutcome: true }, () => {});
      document.body.append(rulesPanel.element);
    `,
  });
  const read = () =>
    page.run(() => {
      const { minOutcomes, maxOutcomes } = rulesPanel.read();
      return [minOutcomes, maxOutcomes];
    });
  await page.type('.sports-pair input[min="2"]', '6');
  await page.press('Enter');
  assert.deepEqual(await read(), [6, 5]);
  const refusals = () =>
    page.run(() => [...document.querySelectorAll('.field-refusal')].map(({ textContent }) => textContent));
  assert.deepEqual(await refusals(), ['This is below the minimum.']);
  await page.click('.sports-switch:nth-of-type(2) input');
  assert.deepEqual(await read(), [2, 5]);
  assert.deepEqual(await refusals(), []);
});

test('the sports window says when the feed or the history fails and recovers, and can reconnect', async (t) => {
  t.after(closeBrowser);
  const page = await openPage({
    script: `
      import { ManualClock } from './src/common/clock.ts';
      import { Emitter } from './src/common/signal.ts';
      import { SportsController } from './src/window/sports/controller.ts';
      const clock = new ManualClock();
      const socket = { readyState: 1, send() {}, close() {} };
      let isLineUp = false;
      globalThis.sportsLine = { isMute: false };
      const currencyConfig = { currencies: [{ name: 'usdt', rates: [{ currency: 'usd', rate: 1 }] }] };
      const view = { selectedCurrency: 'usdt', displayFiat: false, fiatCurrency: 'USD', currencyConfig };
      const money = { amount: 100, currency: 'usdt' };
      const sports = await SportsController.open({
        root: document.body,
        params: { apiUrl: 'https://casino.test/_api/graphql', userName: 'player', accessToken: 'token' },
        wallet: { view, balances: [{ available: money, vault: money }], changed: new Emitter() },
        books: { begin: async () => ({ saved: null, records: [], reservations: [] }), saveSettings: async () => {} },
        async ask() {
          if (sportsLine.isMute) throw new Error('No answer.');
          return '{"data":{"user":{"activeSportBets":[],"sportBetList":[]}}}';
        },
        openSocket() {
          if (!isLineUp) throw new Error('No line.');
          return socket;
        },
        clock,
        announceRunning() {},
      });
      Object.assign(sportsLine, {
        async mend() {
          isLineUp = true;
          await clock.pass(1000);
          socket.onopen();
          socket.onmessage({ data: '{"type":"connection_ack"}' });
        },
        async cut(ms) {
          isLineUp = false;
          socket.onclose?.({ reason: '' });
          await clock.pass(ms);
        },
      });
    `,
  });
  const says = (text: string) =>
    page.waitFor((wanted) => document.querySelector('.sports-status')?.textContent === wanted, text);
  await says('Sports live connection timed out.');
  await page.run(() => sportsLine.mend());
  await says('Live activity is back.');
  for (const [isMute, text] of [
    [true, 'Sports history could not refresh. Existing copies have not been repeated. No answer.'],
    [false, 'Sports history is up to date again.'],
  ] as const) {
    await page.run((mute) => {
      sportsLine.isMute = mute;
    }, isMute);
    await page.click('.sports-refresh');
    await says(text);
  }
  const start = async () => {
    await page.click('.sports-start');
    await page.waitFor(() => document.querySelector('[data-run="running"]'));
  };
  await start();
  // An empty delay must not become none, as the next copies would leave at once.
  const delay = '.sports-rules input[max="3600"]';
  await page.type(delay, '');
  await page.press('Enter');
  const stopped = 'The delay must be 0 to 3600. Copying has stopped.';
  await says(stopped);
  // News of his bets must not hide from the player why nothing is copied any more.
  for (const isMute of [true, false]) {
    await page.run((mute) => {
      sportsLine.isMute = mute;
    }, isMute);
    await page.click('.sports-refresh');
    await page.run(() => new Promise((resolve) => setTimeout(resolve)));
    assert.equal(await page.text('.sports-status'), stopped);
  }
  await page.type(delay, '5');
  await page.press('Enter');
  await start();
  await page.run(() => sportsLine.cut(0));
  await says('Live activity is reconnecting. New copies wait for the connection.');
  await page.run(() => sportsLine.cut(40_000));
  await says('Sports live connection stopped after repeated connection failures.');
  await page.click('.sports-live > header > .button');
  assert.equal(await page.text('.sports-connection'), 'Reconnecting');
});
