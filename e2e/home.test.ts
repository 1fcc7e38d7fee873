import assert from 'node:assert/strict';
import { after, before, beforeEach, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import { holdAnswers } from '../practice/sample.ts';
import { until } from '../practice/until.ts';
import { HOST } from '../simulator/trust.ts';
import { HOME_CARDS } from '../src/common/games.ts';
import { next } from '../src/common/signal.ts';

let play: Playing;

before(async () => {
  const accounts = [
    { name: 'ada', balances: { usdt: 700 } },
    { name: 'bob', balances: { usdt: 31 } },
  ];
  play = await startPlaying({ simulator: { accounts }, settings: { mirrors: [HOST, 'nobody.invalid'] } });
});
after(() => play.stop());
beforeEach(() => play.simulator.behave());

async function showForm(): Promise<void> {
  const { home } = play;
  await home.run(() => {
    if (document.querySelector('.originals-home')) globalThis.__VORN_SWITCH_ACCOUNT__?.();
    document.querySelector<HTMLElement>('#profilePicker:not([hidden]) .add')?.click();
  });
}

async function signIn(place: number): Promise<void> {
  const { home, simulator } = play;
  await showForm();
  // Players often paste the key with spaces around it.
  await home.type('#apiKey', ` ${simulator.accounts[place]!.token} `);
  await home.click('#loginButton');
  await home.waitFor(() => document.querySelector('.originals-home'));
}

const balance = () => play.home.text('.balance-amount');

/** Waits until the home window hears of each change of the account's balances. */
async function followBalances(place: number): Promise<void> {
  const { home, simulator } = play;
  await home.waitFor(() => document.querySelector('.link-state.live'));
  const account = simulator.accounts[place];
  await until(() => simulator.listeners('availableBalances', account), 'Nobody listens to the balances.');
}

/** Places a bet as a game window of the account would. Returns the account's balance after it. */
async function bet(place: number): Promise<string> {
  const { simulator, home } = play;
  const { token } = simulator.accounts[place]!;
  const before = simulator.ledger.bets.length;
  const status = await home.run(
    async (url, accessToken) => {
      const body = {
        target: 50,
        condition: 'above',
        amount: 1,
        currency: 'usdt',
        identifier: crypto.randomUUID(),
      };
      const init = {
        method: 'POST',
        headers: { 'x-access-token': accessToken, 'content-type': 'application/json' },
        body: JSON.stringify(body),
      };
      const response = await globalThis.stakeFetch(`${url}/_api/casino/dice/roll`, init);
      return `${response.status} ${await response.text()}`;
    },
    simulator.url,
    token,
  );
  assert.equal(simulator.ledger.bets.length, before + 1, status);
  return simulator.accounts[place]!.balanceText('usdt');
}

test('a login leads to the games, and stores no token or cookie in plain text', async () => {
  const { home, simulator, shell } = play;
  await home.run(() => localStorage.setItem('vornOriginalsAccessToken', 'left by an older version'));
  // The page may be gone before it can answer.
  await Promise.all([next(home.window.loaded), home.run(() => location.reload()).catch(() => {})]);
  await home.waitFor(() => document.querySelector('#loginForm:not([hidden])'));
  await signIn(0);

  assert.equal(await home.run(() => document.querySelectorAll('.game-card').length), HOME_CARDS.length);
  const soon = await home.run(() =>
    [...document.querySelectorAll<HTMLButtonElement>('.game-card')].map(({ disabled }) => disabled),
  );
  assert.deepEqual(soon, soon.toSorted(), 'games that are still to come stand last');
  assert.equal(await balance(), '700.00000000 USDT');
  // Challenges are off by default.
  assert.ok(await home.run(() => document.querySelector('[aria-controls="challengesSection"]:disabled')));
  const stored = await home.run(() => JSON.stringify(Object.entries(localStorage)));
  assert.match(stored, /"SelectedServer","stake\.practice\.test"/);
  for (const secret of [simulator.account.token, simulator.account.session, 'left by an older']) {
    assert.ok(!stored.includes(secret), stored);
  }

  await home.run(() =>
    document.querySelector<HTMLElement>('[aria-label="Main navigation"] button:nth-child(3)')?.click(),
  );
  await home.type('#settingsBetInterval', '250');
  await home.click('#settingsSave');
  await home.click('[data-game="keno"]');
  await home.run(() =>
    document.querySelector('[data-game="keno"]')?.dispatchEvent(new MouseEvent('click', { detail: 2 })),
  );
  await until(() => shell.windows.some(({ url }) => url.includes('gameId=keno')), 'No game opens.');
  const game = shell.windows.at(-1)!;
  assert.match(game.url, /betIntervalMs=250&selectedCurrency=usdt/);
  assert.ok(!game.url.includes(simulator.account.token));
  assert.equal(shell.windows.length, 2, 'a double click opens one window');
  game.close();
  await next(game.closed);
  assert.deepEqual(home.problems, []);
});

test('after two quick logins, the home window follows only the second account', async () => {
  const { home, simulator } = play;
  await signIn(0);
  await signIn(1);
  await home.waitFor(() => document.querySelector('.balance-amount')?.textContent === '31.00000000 USDT');
  await followBalances(1);

  await bet(0);
  const left = Number(await bet(1)).toFixed(8);
  await home.waitFor(
    (text) => document.querySelector('.balance-amount')?.textContent === `${text} USDT`,
    left,
  );
  assert.equal(simulator.liveConnections, 1);
});

test('an open game keeps the balance and currency of its player when another player signs in', async () => {
  const { home } = play;
  await signIn(0);
  const game = await play.openGame('dice');
  const shown = await game.waitFor(() => {
    const text = document.querySelector('.balance-amount')?.textContent;
    return text?.endsWith(' USDT') && !text.startsWith('0.0') ? text : null;
  });
  await signIn(1);
  await followBalances(1);
  const left = Number(await bet(1)).toFixed(8);
  await home.waitFor(
    (text) => document.querySelector('.balance-amount')?.textContent === `${text} USDT`,
    left,
  );
  await home.click('.balance-button');
  await home.click('[data-currency="btc"]');
  await home.waitFor(() => document.querySelector('.balance-amount')?.textContent?.endsWith(' BTC'));
  await new Promise((resolve) => setTimeout(resolve, 500));
  assert.equal(await game.text('.balance-amount'), shown);
  game.window.close();
});

test('a saved profile signs in with one click', async () => {
  const { home } = play;
  await signIn(0);
  await home.run(() => globalThis.__VORN_SWITCH_ACCOUNT__?.());
  await home.click('.profile-bubble');
  await home.waitFor(() => document.querySelector('.originals-home'));
  assert.match(await home.text('.username-label'), /ada$/);

  // Removes the saved key. On a system without protected storage, it is also gone after a restart.
  await home.run(() => {
    globalThis.__VORN_SWITCH_ACCOUNT__?.();
    const [{ id }] = JSON.parse(localStorage.getItem('VornProfiles')!);
    return vornMessages.request('login-secret:write', { name: `VornProfiles:${id}`, secret: null });
  });
  await home.click('.profile-bubble');
  await home.waitFor(() => document.querySelector('#loginForm:not([hidden])'));
  assert.match(
    await home.text('#loginAlert p'),
    /^Please enter a valid API key\. The API key of ada is not saved/,
  );
});

test('no other profile can be chosen while a login runs', async () => {
  const { home, simulator } = play;
  await signIn(1);
  await showForm();
  const canChoose = () =>
    home.run(() => {
      document.querySelector<HTMLElement>('#profilesButton')?.click();
      return document.querySelector('#profilePicker:not([hidden])') !== null;
    });
  await home.type('#apiKey', simulator.accounts[0]!.token);
  simulator.misbehave({ on: 'UserDetails', answer: 500 });
  const answers = holdAnswers(simulator, 'UserDetails');
  await home.click('#loginButton');
  await answers.gather();
  assert.equal(await canChoose(), false);
  answers.release();
  await home.waitFor(() => document.querySelector('#loginButton:not(:disabled)'));
  assert.equal(await canChoose(), true);
});

test('removing a profile also removes its API key from the form and from storage', async () => {
  const { home } = play;
  await signIn(0);
  await home.run(() => globalThis.__VORN_SWITCH_ACCOUNT__?.());
  while (
    await home.run(() => document.querySelector('#profilePicker:not([hidden]) .profile-remove') !== null)
  ) {
    const count = await home.run(() => document.querySelectorAll('.profile').length);
    await home.click('.profile-remove');
    await home.waitFor((before) => document.querySelectorAll('.profile').length < before, count);
    assert.ok(await home.run(() => document.activeElement !== document.body), 'The focus is lost.');
  }
  await home.waitFor(() => document.querySelector('#loginForm:not([hidden])'));
  const left = () =>
    home.run(async () => [
      document.querySelector<HTMLInputElement>('#apiKey')?.value,
      await vornMessages.request('login-secret:read', 'ApiKey'),
    ]);
  assert.deepEqual(await left(), ['', null]);
});

test('when the API key has expired, the home window says so and asks for another one', async () => {
  const { home, simulator } = play;
  const answer = { errorType: 'notAuthenticated', message: 'Who are you?' };
  // The login also asks for the balances, but works without them.
  simulator.misbehave({ on: 'UserBalances', answer, times: Infinity });
  await signIn(0);
  await home.waitFor(() => document.querySelector('.notice:not([hidden])')?.textContent?.includes('API key'));
  await home.click('.originals-home-content .notice .button');
  await home.waitFor(() => document.querySelector('#loginForm:not([hidden]) #apiKey:focus'));
  assert.equal(await home.run(() => document.querySelector<HTMLInputElement>('#apiKey')?.value), '');
});

test('the home window says why it cannot reach the casino', async () => {
  const { home, simulator, casinoPages } = play;
  const says = (text: string) =>
    home.waitFor(
      (wanted) => document.querySelector('#mainPage .notice:not([hidden]) p')?.textContent?.endsWith(wanted),
      text,
    );
  simulator.misbehave({ on: 'UserBalances', answer: 502, times: Infinity });
  await signIn(0);
  await says(': HTTP error! status: 502');
  simulator.misbehave({ on: '/', answer: 'cut', times: Infinity });
  casinoPages.at(-1)!.close();
  await home.click('#mainPage .notice .button');
  await says(': The casino cannot be reached.');
});

test("a refused login says why, offers to open the casino's site, and can be repeated", async () => {
  const { home, simulator } = play;
  await showForm();
  await home.type('#apiKey', simulator.account.token);
  simulator.misbehave({ on: 'UserDetails', answer: 403 });
  await home.click('#loginButton');
  await home.waitFor(() => document.querySelector('#loginAlert:not([hidden])'));
  assert.match(await home.text('#loginAlert p'), /HTTP error! status: 403$/);
  assert.equal(
    await home.run(() => document.querySelector<HTMLElement>('#loginAlert button')?.hidden),
    false,
  );

  await home.click('#loginButton');
  await home.waitFor(() => document.querySelector('.originals-home'));
});

test('a login that cannot reach the casino says why, and does not move the form', async () => {
  const { home } = play;
  await showForm();
  const choose = (server: string) =>
    home.run((host) => {
      document.querySelector<HTMLSelectElement>('#server')!.value = host;
    }, server);
  const place = () => home.run(() => document.querySelector('#loginButton')!.getBoundingClientRect().top);
  await home.type('#apiKey', 'key');
  await choose('nobody.invalid');
  const before = await place();
  await home.click('#loginButton');
  await home.waitFor(() => document.querySelector('#loginAlert:not([hidden])'));
  assert.equal(
    await home.text('#loginAlert p'),
    'The login failed: Failed to load https://nobody.invalid/: -105 net::ERR_NAME_NOT_RESOLVED. The casino cannot be reached.',
  );
  assert.equal(await place(), before);
  await choose(HOST);
});

test("the casino's site opens in its own window, and only at one of the player's mirrors", async () => {
  const { home, simulator, shell } = play;
  await showForm();
  await home.click('#browserButton');
  await home.waitFor(() => document.querySelector('#webViewState')?.textContent?.includes('Sign in there'));
  const site = shell.windows.at(-1)!;
  assert.equal(new URL(site.url).host, simulator.host);
  const closed = next(site.closed);
  await home.press('Escape');
  await closed;
  await home.waitFor(() => !document.querySelector('#webViewOverlay.visible'));

  await signIn(0);
  await home.run((host) => vornMessages.request('casino-view:open', host), simulator.host);
  await home.click('.game-search');
  await home.press('Escape');
  await home.run(() => vornMessages.request('get-app-version'));
  assert.equal(shell.windows.at(-1)?.options.kind, 'site', 'Escape in a search leaves the site open');
  await home.run(() => vornMessages.notify('casino-view:close'));

  const refusal = await home.run(() =>
    vornMessages.request('casino-view:open', 'stake.elsewhere.test').catch((error: Error) => error.message),
  );
  assert.match(String(refusal), /not among your mirrors/);
});
