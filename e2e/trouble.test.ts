import assert from 'node:assert/strict';
import { after, afterEach, before, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { type Playing, startPlaying } from '../practice/application.ts';
import { drive, type PageHandle } from '../practice/page-handle.ts';
import { killNetworkProcess } from '../practice/processes.ts';
import { says, sumsUp, typeAmount } from '../practice/sample.ts';
import { SAMPLES } from '../practice/samples.ts';
import { until } from '../practice/until.ts';

let play: Playing;
before(async () => {
  play = await startPlaying({ simulator: { accounts: [{}, { name: 'other', balances: { usdt: 100 } }] } });
  await play.signIn();
});
afterEach(() => {
  play.simulator.behave();
  play.application.windows.closeAllGameWindows();
});
after(() => play.stop());

async function run(page: PageHandle, game: string, bets: number): Promise<void> {
  await (SAMPLES.get(game)?.begin ?? typeAmount)(page, '1');
  await page.type('#betLimitInput', String(bets));
  await page.press('Enter');
  await page.click('.dice-start-button');
}

test('a balance that changed while the live connection was broken is updated in every window at once', async () => {
  const { simulator, home } = play;
  const page = await play.openGame('dice');
  await until(() => simulator.listeners('availableBalances'), 'Nobody listens to the balances.');
  simulator.dropSockets();
  simulator.account.setBalance('usdt', 5000);
  for (const window of [home, page]) {
    await window.waitFor(() => document.querySelector('.balance-amount')?.textContent?.startsWith('5000.'));
  }
});

test('a bet whose connection breaks is placed only once, and the player is warned', async () => {
  const { simulator } = play;
  const page = await play.openGame('keno');
  await run(page, 'keno', 1);
  await page.waitFor(() => document.querySelector('[data-run="idle"] .originals-results-row'));
  const before = simulator.ledger.bets.length;
  simulator.misbehave({ on: 'keno', answer: 'disconnected', booked: true });
  await page.click('.dice-start-button');
  await says(page, 'Nobody knows whether a bet was placed: The connection to the casino broke');
  await page.waitFor(() => document.querySelector('[data-run="idle"]'));
  assert.equal(simulator.ledger.bets.length, before + 1);
});

test('bets with lost answers use up the bet count, and the next run has the full count again', async () => {
  const { simulator } = play;
  const page = await play.openGame('dice');
  const before = simulator.ledger.bets.length;
  simulator.misbehave({ on: 'dice', answer: 'cut', booked: true, times: 5 });
  await run(page, 'dice', 20);
  await page.waitFor(
    () => document.querySelectorAll('[data-run="idle"] .originals-results-row').length === 15,
  );
  assert.equal(simulator.ledger.bets.length, before + 20);
  assert.equal(await page.run(() => document.querySelector<HTMLInputElement>('#betLimitInput')!.value), '20');
});

test('bets that are booked but answered with an error use up the bet count', async () => {
  const { simulator } = play;
  for (const game of ['pump', 'plinko']) {
    const page = await play.openGame(game);
    const end = simulator.misbehave({
      on: game,
      answer: 'failure',
      booked: true,
      times: Number.POSITIVE_INFINITY,
    });
    await run(page, game, 3);
    await says(page, 'Nobody knows whether a bet was placed');
    await page.waitFor(() => document.querySelector('[data-run="idle"]'));
    end();
    assert.equal(simulator.ledger.bets.filter((bet) => bet.game === game).length, 3);
    await sumsUp(page, '3 bets (3 unknown)');
  }
});

test('bets are read and counted even if the casino gives the game another name', async () => {
  const { simulator } = play;
  const page = await play.openGame('dice');
  const countBets = () =>
    page.run(async () => {
      const { totals } = await vornMessages.request('vorn-stats-command', { action: 'snapshot' });
      return [totals.bets, totals.unknown] as const;
    });
  const [counted, unknown] = await countBets();
  simulator.misbehave({ on: 'dice', label: 'novelty', times: 3 });
  await run(page, 'dice', 3);
  await page.waitFor(
    () => document.querySelectorAll('[data-run="idle"] .originals-results-row').length === 3,
  );
  assert.deepEqual(await countBets(), [counted + 3, unknown]);
});

test('no bet is sent while the casino cannot be reached, and later bets use the current amount', async () => {
  const { simulator } = play;
  const breakLine = () => {
    for (const on of ['dice', '/'])
      simulator.misbehave({ on, answer: 'cut', times: Number.POSITIVE_INFINITY });
  };
  const booked = () => simulator.ledger.bets.length;
  const page = await play.openGame('dice');
  const betOn = () => {
    const before = booked();
    return until(() => booked() >= before + 3, 'Nothing is bet.');
  };
  await typeAmount(page, '1');
  // In turbo mode, all bets in flight would be lost.
  await page.click('.game-turbo');
  await page.click('.dice-start-button');
  await betOn();

  breakLine();
  await says(page, 'No bet is sent until it answers.');
  assert.match(await page.run(() => document.title), /\(1 unknown\)/);
  const before = booked();
  await typeAmount(page, '2');
  await page.press('Enter');
  simulator.behave();
  await betOn();
  const later = simulator.ledger.bets.slice(before);
  assert.deepEqual([...new Set(later.map(({ amount }) => Number(amount)))], [2]);

  breakLine();
  await says(page, 'No bet is sent until it answers.');
  await page.press('Escape');
  await page.waitFor(() => document.querySelector('[data-run="idle"]'));
  const last = booked();
  simulator.behave();
  await pause(1500);
  assert.equal(booked(), last, 'A bet was sent after Stop.');
  await page.click('.game-turbo');
});

test('no bet is sent after Stop, even if the application was frozen when the player pressed it', async () => {
  const { simulator } = play;
  const page = await play.openGame('dice');
  await typeAmount(page, '1');
  const before = simulator.ledger.bets.length;
  simulator.misbehave({ on: 'UserBalances', standstillMs: 5000 });
  // While the application stands still, the test can't control the page. So the page does all this itself.
  await page.run(
    async (url, token) => {
      const query = 'query UserBalances { user { id } }';
      void stakeGraphqlRequest(url, token, { operationName: 'UserBalances', query });
      const isAwake = () =>
        Promise.race([
          vornMessages.request('get-app-version'),
          new Promise((resolve) => setTimeout(resolve, 2000)),
        ]);
      while (await isAwake());
      const button = document.querySelector<HTMLElement>('.dice-start-button')!;
      button.click();
      await new Promise((resolve) => setTimeout(resolve, 500));
      button.click();
    },
    `${simulator.url}/_api/graphql`,
    simulator.account.token,
  );
  await page.waitFor(() => document.querySelector('[data-run="idle"]'));
  // This request takes the same way as the bets. After its answer, no earlier bet can arrive.
  await page.run(async (url) => void (await stakeFetch(url)), simulator.url);
  assert.equal(simulator.ledger.bets.length, before);
});

test("if the casino asks for a check, the run stops and the player can open the casino's site", async () => {
  const { simulator, shell } = play;
  const page = await play.openGame('dice');
  simulator.misbehave({ on: 'dice', answer: 403 });
  await run(page, 'dice', 3);
  await says(page, 'pass the check');
  const windows = shell.windows.length;
  await page.click('.originals-results-title .button');
  await page.waitFor(
    () => !document.querySelector<HTMLButtonElement>('.originals-results-title .button')!.disabled,
  );
  assert.equal(shell.windows.length, windows + 1);
});

test('the reason why no bet is placed stays visible in a small window, even after scrolling', async () => {
  const page = await play.openGame('snake');
  await page.resize({ width: 650, height: 450 });
  await page.type('.dice-basic-controls input.number', '');
  await page.click('.dice-start-button');
  await says(page, 'Check amount, target, difficulty and rolls.');
  const seen = await page.run(() => {
    const column = document.querySelector('.game-shell-content')!;
    const status = document.querySelector('.originals-status')!;
    return [0, 9999].map((down) => {
      column.scrollTop = down;
      const { left, top } = status.getBoundingClientRect();
      const isInSight = document.elementFromPoint(left + 20, top + 12) === status;
      return { isScrolled: column.scrollTop > 100, isInSight };
    });
  });
  assert.deepEqual(seen, [
    { isScrolled: false, isInSight: true },
    { isScrolled: true, isInSight: true },
  ]);
});

test('two accounts can play at two casino addresses, each with only its own login', async () => {
  const { simulator } = play;
  const [first, second] = simulator.accounts as [
    Playing['simulator']['account'],
    Playing['simulator']['account'],
  ];
  const mirror = 'mirror.practice.test';
  const pages = [
    await play.openGame('dice'),
    await play.openGame('wheel', {
      apiUrl: `https://${mirror}/_api/graphql`,
      accessToken: second.token,
      cookieHeader: `session=${second.session}`,
      userName: second.name,
    }),
  ];
  const before = simulator.requests.length;
  await Promise.all([run(pages[0]!, 'dice', 20), run(pages[1]!, 'wheel', 20)]);
  for (const page of pages) {
    await page.waitFor(
      () => document.querySelectorAll('[data-run="idle"] .originals-results-row').length === 20,
    );
  }
  const bets = simulator.requests.slice(before).filter(({ path }) => path.startsWith('/_api/casino/'));
  assert.equal(bets.length, 40);
  for (const { host, headers } of bets) {
    const own = host.startsWith(mirror) ? second : first;
    assert.equal(headers['x-access-token'], own.token);
    assert.equal(headers.cookie, `session=${own.session}`);
    assert.equal(new URL(String(headers.origin)).hostname, host.split(':')[0]);
  }
});

const skip = process.platform !== 'linux' && 'The network process can only be found on Linux.';

/** The live connections break with the network process. The next test needs them. */
const followsFeedAgain = () =>
  until(() => play.simulator.listeners('houseBets'), 'Nobody listens to the house bets any more.');

test("the login survives a crash of the browser's network process", { skip }, async () => {
  const { simulator, shell } = play;
  const page = await play.openGame('dice');
  const before = simulator.requests.length;
  // The window must have loaded before the process ends. This waits for its amount field.
  await typeAmount(page, '1');
  killNetworkProcess();
  await run(page, 'dice', 3);
  await page.waitFor(
    () => document.querySelectorAll('[data-run="idle"] .originals-results-row').length === 3,
  );
  const bets = simulator.requests.slice(before).filter(({ path }) => path.endsWith('/dice/roll'));
  assert.deepEqual(
    bets.map(({ headers }) => headers.cookie),
    Array(3).fill(`session=${simulator.account.session}`),
  );
  assert.equal((await shell.cookies.read(simulator.url)).length, 1);
  await followsFeedAgain();
});

test('a game opens even if the network process dies while its scripts are loading', { skip }, async () => {
  for (const script of ['/originals-game.js', '/games/dice.js']) {
    play.application.openGame(play.params('dice'));
    const window = play.shell.windows.at(-1)!;
    const { session } = await window.page.attached;
    let isLost = false;
    session.on('Fetch.requestPaused', ({ request }) => {
      if (!isLost && request.url.endsWith(script)) killNetworkProcess();
      isLost ||= request.url.endsWith(script);
    });
    await drive(window).waitFor(() => document.querySelector('.dice-start-button'));
    assert.ok(isLost);
  }
  await followsFeedAgain();
});

test('the window names the hit, and says whether its bet ID was posted', async () => {
  const { simulator } = play;
  const page = await play.openGame('limbo');
  await typeAmount(page, '1');
  // In turbo mode, the next bet could be answered first and be the hit.
  await page.click('.game-turbo');
  await page.click('.rh-switch');
  await page.click('#rhChatCheck');
  const hit = async () => {
    const before = simulator.ledger.bets.length;
    // The public number comes after the end of the run.
    simulator.misbehave({ on: 'limbo', drawn: 1000, houseBet: 1000 });
    await page.click('.dice-start-button');
    await page.waitFor(() => document.querySelector('[data-run="idle"] .stop-hit'));
    const { iid } = simulator.ledger.bets.slice(before).find(({ payoutMultiplier }) => payoutMultiplier > 0)!;
    return iid.replace('house:', 'casino:');
  };
  simulator.misbehave({ on: 'SendMessage', answer: { errorType: 'chatMuted', message: 'You are muted' } });
  await says(page, `Stopped on a hit. ${await hit()} was not posted to the Challenges chat. You are muted.`);
  await says(page, `Stopped on a hit. ${await hit()} was posted to the Challenges chat.`);
  await page.click('#rhChatCheck');
  await says(page, `Stopped on a hit. Bet ${await hit()} was the hit.`);
});
