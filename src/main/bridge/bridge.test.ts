/*
 * Tests the casino bridge through the whole application, started on a simulated desktop. A test
 * passes a site whose `fetch` plays the casino, sends requests from the home window, and checks
 * both the reply and what reached that `fetch`. The main concern is the difference between a
 * request that surely never left, which fails with a code, and one whose fate is unknown, which
 * fails without one. Tests of time limits replace `setTimeout`, while those that wait for repeated
 * checks run in real time.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import type { BridgeReply } from '../../common/bridge.ts';
import { ShellDouble, type Site, type WindowDouble } from '../../shell/double.ts';
import { startApplication } from '../application.ts';
import { readStart } from '../settings.ts';

const STAKE = 'https://stake.test';
const MIRROR = 'https://mirror.test';

const start = readStart({ VORN_PROFILE: '/nowhere' });
/**
 * Both hosts count as known addresses, so requests to the mirror need no login there first.
 */
const settings = { ...start.settings, casinoUrl: STAKE, mirrors: ['stake.test', 'mirror.test'] };

/** Starts the application on a simulated desktop, with its home window and the hidden casino page. */
function begin(site?: Site) {
  const shell = new ShellDouble(site);
  startApplication(shell, { ...start, settings });
  // Looks the page up at each call, because a page opened later, for another address or after a
  // crash, takes the last place.
  const casino = () => shell.hiddenPages.at(-1)!;
  return { shell, home: shell.windows[0]!, casino };
}

type FetchOptions = RequestInit & { headers: Record<string, string>; signal: AbortSignal };

/**
 * Answers with the request itself as JSON, so a test can read back what was sent. Without a body,
 * `text` stays undefined and JSON leaves the key out.
 */
const echo: Site = () => ({
  fetch: async (url: string, { method, headers, body }: FetchOptions) => {
    const text = body ? await new Response(body).text() : undefined;
    const asked = JSON.stringify({ method, headers, body: text });
    const response = new Response(asked, { headers: { 'X-Reply': 'yes' } });
    // A constructed Response has an empty `url` that cannot be assigned, so the property is
    // defined on the object itself.
    return Object.defineProperty(response, 'url', { value: url });
  },
});

/**
 * Never answers. The request ends only when its signal is aborted, and then fails with the reason
 * given there, so tests can read the bridge's own message.
 */
const silence: Site = () => ({
  fetch: (_url: string, { signal }: FetchOptions) =>
    new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason))),
});

const ask = (window: WindowDouble, apiUrl: string, more = {}) =>
  window.request('stake-request', { apiUrl, ...more }) as Promise<BridgeReply>;
/** Allows the window to bet. */
const bindSeeds = (window: WindowDouble) =>
  window.request('vorn-seed-command', {
    op: 'bind',
    params: { apiUrl: `${STAKE}/_api/graphql`, accessToken: 'token', bindingId: 'one' },
  });
/** Waits until nothing can go on without the casino. */
const settle = async () => {
  // `setImmediate` keeps working while a test has mocked `setTimeout`, so this can be used on both
  // sides of a clock tick.
  for (let turn = 0; turn < 10; turn++) await new Promise(setImmediate);
};

test('each address of the casino has one hidden page, which is loaded once for all requests', async () => {
  const { shell, home } = begin(echo);
  // This request ends before the others start, so the main page is already loaded. Of the next
  // three, two share the first load of the mirror and one reuses the main page.
  await ask(home, `${STAKE}/first`);
  const replies = await Promise.all([
    ask(home, `${MIRROR}/a`, { options: { method: 'POST', headers: { x: '1' }, body: 'b' } }),
    ask(home, `${MIRROR}/b`),
    ask(home, `${STAKE}/c`),
  ]);
  // Four requests, but one navigation for each address.
  assert.deepEqual(
    shell.hiddenPages.map(({ navigations }) => navigations),
    [[`${STAKE}/`], [`${MIRROR}/`]],
  );
  const [{ body, ...first }, second] = replies as [BridgeReply, BridgeReply, BridgeReply];
  assert.deepEqual(first, {
    ok: true,
    status: 200,
    statusText: '',
    url: `${MIRROR}/a`,
    headers: { 'content-type': 'text/plain;charset=UTF-8', 'x-reply': 'yes' },
  });
  assert.deepEqual(JSON.parse(body), { method: 'POST', headers: { x: '1' }, body: 'b' });
  assert.deepEqual(JSON.parse(second.body), { method: 'GET', headers: {} });
});

test('a request without a token gets the token of the login at its address', async () => {
  const { home } = begin(echo);
  const login = (origin: string, accessToken: string) =>
    home.request('set-casino-auth-context', { apiUrl: `${origin}/_api/graphql`, accessToken });
  await login(STAKE, 'first');
  await login(MIRROR, 'second');
  const tokenOf = async (url: string, headers = {}) =>
    JSON.parse((await ask(home, url, { options: { headers } })).body).headers['x-access-token'];
  assert.equal(await tokenOf(`${STAKE}/x`), 'first');
  // An empty token header counts as missing and is filled from the login at the mirror, not from
  // the one at the main address.
  assert.equal(await tokenOf(`${MIRROR}/x`, { 'x-access-token': '' }), 'second');
  // A token of the request's own wins over the login, even if its header is written in other
  // capitals and an empty one stands beside it.
  assert.equal(await tokenOf(`${MIRROR}/x`, { 'x-access-token': '', 'X-Access-Token': 'own' }), 'own');
});

test('a bet is sent as a stream until the casino answers 411, and a query never is', async () => {
  const bodies: string[] = [];
  const { home } = begin(() => ({
    fetch: async (_url: string, { body }: FetchOptions) => {
      // A streamed body is not a string, so the prefix records which way it was sent.
      bodies.push(typeof body === 'string' ? body : `stream of ${await new Response(body).text()}`);
      // The body is counted before the status is chosen: the query is the first, the streamed bet
      // the second and gets 411, and its repetition as plain text is the third and gets 200.
      return new Response('', { status: bodies.length === 2 ? 411 : 200 });
    },
  }));
  const bet = () => ask(home, `${STAKE}/bet`, { options: { method: 'POST', body: '{}' } });
  const query = 'query Balances { user }';
  await home.request('stake-graphql-request', { apiUrl: `${STAKE}/g`, requestBody: { query } });
  // The second bet starts after the first has ended. It goes out as plain text at once, which
  // shows that the refusal of streams is remembered.
  assert.deepEqual([(await bet()).status, (await bet()).status], [200, 200]);
  assert.deepEqual(bodies, [JSON.stringify({ query }), 'stream of {}', '{}', '{}']);
});

test('a GraphQL request always has a token header, even if it is empty', async () => {
  const { home } = begin(echo);
  const requestBody = { operationName: 'UserBalances', query: '{ user }' };
  const reply = (await home.request('stake-graphql-request', {
    apiUrl: `${STAKE}/_api/graphql`,
    requestBody,
  })) as BridgeReply;
  assert.deepEqual(JSON.parse(reply.body), {
    method: 'POST',
    headers: { accept: 'application/json', 'content-type': 'application/json', 'x-access-token': '' },
    body: JSON.stringify(requestBody),
  });
});

test('a request that cannot leave fails with the reason and says that it was not sent', async () => {
  const { shell, home } = begin(echo);
  // Lets the main page finish loading in the usual way before `onNavigate` is replaced.
  await settle();
  // The first three cases must fail before a page is navigated, so their `onNavigate` does
  // nothing. The mirror can be used twice because a failed load is forgotten, and the next request
  // navigates again.
  const cases: [url: string, onNavigate: ShellDouble['onNavigate'], message: RegExp][] = [
    ['https://stake.evil.test/x', () => {}, /not one of the casino’s known addresses/],
    ['http://mirror.test/x', () => {}, /not one of the casino’s known addresses/],
    ['', () => {}, /address of the casino request is missing/],
    [
      `${MIRROR}/x`,
      (page) =>
        page.failed.emit({ url: `${MIRROR}/`, code: -105, description: 'net::ERR_NAME_NOT_RESOLVED' }),
      /^Failed to load https:\/\/mirror.test\/: -105 net::ERR_NAME_NOT_RESOLVED$/,
    ],
    [
      `${MIRROR}/x`,
      (page) => page.arrive('https://elsewhere.test/'),
      /^mirror.test now leads to elsewhere.test. Your login was not sent there.$/,
    ],
  ];
  for (const [url, onNavigate, message] of cases) {
    shell.onNavigate = onNavigate;
    await assert.rejects(ask(home, url), { message, code: 'REQUEST_NOT_SENT' });
  }
});

test('a page that never finishes loading is given up after 30 s', async (t) => {
  const { shell, home } = begin(echo);
  await settle();
  // The clock is mocked after the main page has loaded but before the request, so that the load's
  // timer belongs to the mock.
  t.mock.timers.enable({ apis: ['setTimeout'] });
  shell.onNavigate = () => {};
  const reply = ask(home, `${MIRROR}/x`);
  // The load must have set its timer before the clock moves, or the tick would pass without
  // effect.
  await settle();
  t.mock.timers.tick(30_000);
  await assert.rejects(reply, { message: `Timed out loading ${MIRROR}` });
});

test('a Crash or Slide bet that was not sent gets a reply that says so, and any other request fails', async () => {
  const { shell, home } = begin(echo);
  await settle();
  // The failure has no address of its own, so the message falls back to the origin. That is why
  // the expected text has no slash after the host.
  shell.onNavigate = ({ failed }) =>
    failed.emit({ url: '', code: -106, description: 'net::ERR_INTERNET_DISCONNECTED' });
  const bet = (operationName: string, path = '/_api/graphql') =>
    home.request('stake-graphql-request', {
      apiUrl: MIRROR + path,
      requestBody: { operationName, query: '' },
    });
  // This is a resolved reply with status 0, not a rejection. Its body holds the error as JSON, as
  // an answer of the casino would.
  assert.deepEqual(await bet('MultiplayerCrashBet', '/_api/v1/graphql'), {
    ok: false,
    status: 0,
    statusText: 'Request not sent',
    url: `${MIRROR}/_api/v1/graphql`,
    headers: {},
    requestNotSent: true,
    requestGame: 'Crash',
    body: JSON.stringify({
      error: `Crash: Failed to load ${MIRROR}: -106 net::ERR_INTERNET_DISCONNECTED. No bet was sent.`,
    }),
  });
  assert.equal(((await bet('SlideBets')) as BridgeReply).requestGame, 'Slide');
  await assert.rejects(bet('PlinkoBet'), { code: 'REQUEST_NOT_SENT' });
});

test('a request can set a time limit of up to 30 seconds, and otherwise has one minute', async (t) => {
  const { home } = begin(silence);
  await settle();
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const outcomes = new Map<number, string>();
  // Only 1 and 30,000 lie within the permitted range. The other four values fall back to 60 s
  // instead of being cut to the nearest limit.
  for (const timeoutMs of [-1, 0, 1, 30_000, 30_001, Number.NaN]) {
    // Not awaited, because nothing settles until the clock is moved. The message shows which limit
    // was applied, for example 0.001 s for 1 ms.
    ask(home, `${STAKE}/x`, { timeoutMs }).catch((error: Error) => outcomes.set(timeoutMs, error.message));
  }
  await settle();
  t.mock.timers.tick(60_000);
  await settle();
  const late = (seconds: number) => `The casino has not answered within ${seconds} s.`;
  assert.deepEqual(
    outcomes,
    new Map([
      [1, late(0.001)],
      [30_000, late(30)],
      ...[-1, 0, 30_001, Number.NaN].map((timeoutMs) => [timeoutMs, late(60)] as const),
    ]),
  );
});

test('a bet that is delayed by more than a second is not sent, and a step of an open hand has more time', async () => {
  const { home } = begin(echo);
  await bindSeeds(home);
  // If the clock was set back, the bet seems to come from the future.
  for (const age of [1500, -1500]) {
    // An age of 1500 gives a bet let go 1.5 s ago, and -1500 one that lies 1.5 s in the future.
    // Both must be treated alike.
    const letGoAt = Date.now() - age;
    const bet = (more = {}) =>
      ask(home, `${STAKE}/x`, { letGoAt, seed: { requestId: 'r1', game: 'hilo', ...more } });
    await assert.rejects(bet(), { code: 'COMPUTER_BUSY' });
    assert.equal((await bet({ goesOn: true })).status, 200);

    // The operation name decides: Crash and Slide bets get a reply that says they were not sent,
    // the sports bet is rejected, and a chat message is no bet, so its age doesn't matter.
    const mutate = (operationName: string) =>
      home.request('stake-graphql-request', {
        apiUrl: `${STAKE}/_api/v1/graphql`,
        requestBody: { operationName, query: 'mutation' },
        letGoAt,
      }) as Promise<BridgeReply>;
    assert.equal((await mutate('MultiplayerCrashBet')).requestNotSent, true);
    assert.equal((await mutate('SlideBets')).requestNotSent, true);
    await assert.rejects(mutate('VornSportsBet'), { code: 'COMPUTER_BUSY' });
    assert.equal((await mutate('SendMessage')).status, 200);
    // Moves the time by another five ages, to 9 s away from now in either direction. That is too
    // much even for a step of an open hand.
    const late = { letGoAt: letGoAt - 5 * age, seed: { requestId: 'r1', game: 'hilo', goesOn: true } };
    await assert.rejects(ask(home, `${STAKE}/x`, late), { code: 'COMPUTER_BUSY' });
  }
});

test('a bet is not sent if the browser would let it wait behind other requests', async () => {
  for (const [nextHopProtocol, most] of [
    ['http/1.1', 6],
    ['h2', 100],
  ] as const) {
    const answers: ((answer: Response) => void)[] = [];
    // The page's own navigation entry tells the bridge which protocol the casino speaks, and with
    // it how many requests may run at once.
    const { home, casino } = begin((url) => ({
      performance: { now: () => 0, getEntriesByType: () => [{ name: url, nextHopProtocol }] },
      // Questions stay open until the test answers them, so they occupy their places, while a bet
      // is answered immediately.
      fetch: (_url: string, { method }: FetchOptions) =>
        method === 'POST' ? new Response('') : new Promise((answer) => answers.push(answer)),
    }));
    await bindSeeds(home);
    const questions = Array.from({ length: most }, () => ask(home, `${STAKE}/question`));
    await settle();
    const bet = () =>
      ask(home, `${STAKE}/bet`, { options: { method: 'POST' }, seed: { requestId: 'a', game: 'keno' } });
    await assert.rejects(bet(), { code: 'COMPUTER_BUSY' });
    // One free place is enough. Waiting for the question's reply makes sure that the bridge has
    // noticed it before the next bet.
    answers[0]!(new Response(''));
    await questions[0];
    assert.equal((await bet()).status, 200);
    assert.equal(casino().hasFreshLines, nextHopProtocol === 'http/1.1');
    // Releases the remaining questions. Answering the first one again has no effect, because its
    // promise is already resolved.
    for (const answer of answers) answer(new Response(''));
  }
});

test('after a lost answer, no bet is sent until the casino answers one harmless request', async () => {
  const heard: string[] = [];
  let isDead = true;
  const { home } = begin(() => ({
    fetch: async (url: string, { method }: FetchOptions) => {
      // The base address lets the double accept a relative URL as well as a complete one.
      heard.push(`${method} ${new URL(url, STAKE).pathname}`);
      if (isDead) throw new Error('Failed to fetch');
      return new Response('');
    },
  }));
  await bindSeeds(home);
  // The seed marks a request as a bet. Without one, the key is left out altogether.
  const send = (path: string, seed?: object) =>
    ask(home, STAKE + path, { options: { method: 'POST', body: '{}' }, ...(seed && { seed }) });
  const bet = (requestId: string) => send('/bet', { requestId, game: 'hilo' });

  // No code means that the casino may have received the bet, so nobody may claim that it was not
  // sent.
  const isUncertain = ({ code }: { code?: string }) => code === undefined;
  await assert.rejects(bet('lost'), isUncertain);
  // A step of an open hand must not be sent now either.
  const step = () => send('/step', { requestId: 'c', game: 'hilo', goesOn: true });
  // The three requests with a seed fail as CASINO_AWAY. The copy has none, so it is held back too,
  // but only reported as not sent.
  const held = await Promise.allSettled([bet('a'), bet('b'), step(), send('/copy')]);
  assert.deepEqual(
    held.map((one) => one.status === 'rejected' && one.reason.code),
    ['CASINO_AWAY', 'CASINO_AWAY', 'CASINO_AWAY', 'REQUEST_NOT_SENT'],
  );
  // Compared as a set, because the number of checks depends on timing.
  assert.deepEqual([...new Set(heard)], ['POST /bet', 'HEAD /']);
  assert.equal(heard.filter((one) => one === 'POST /bet').length, 1);

  // Bets that were held back are not sent later.
  isDead = false;
  // Empties the list in place, so that it holds only what arrives after the recovery.
  heard.length = 0;
  while (heard.length === 0) await pause(50);
  // Gives bets that were wrongly kept a moment to show up after the successful check.
  await pause(50);
  assert.deepEqual(heard, ['HEAD /']);
  assert.equal((await step()).status, 200);
  assert.equal((await bet('d')).status, 200);
});

test('a step of a hand that the casino has just listed as open is sent without another check', async () => {
  const heard: string[] = [];
  let isOver = false;
  const { home } = begin(() => ({
    fetch: async (url: string) => {
      heard.push(url);
      if (isOver) return new Response('');
      throw new Error('Failed to fetch');
    },
  }));
  await bindSeeds(home);
  const step = (isConfirmed = false) =>
    ask(home, `${STAKE}/step`, {
      options: { method: 'POST' },
      seed: { requestId: 'a', game: 'hilo', goesOn: true, isConfirmed },
    });
  // This first failure leaves the casino's state in doubt, which the following steps depend on.
  await assert.rejects(step());
  await assert.rejects(step(), { code: 'CASINO_AWAY' });
  assert.notEqual(heard.at(-1), `${STAKE}/step`);
  // The confirmed step really goes out, so it fails with the error of `fetch` and not with a code.
  await assert.rejects(step(true), { message: 'Failed to fetch' });
  // Counts the first step and the confirmed one. The step in between never arrived.
  assert.equal(heard.filter((url) => url === `${STAKE}/step`).length, 2);
  // Lets the site answer, so that a check still repeating in the background can succeed.
  isOver = true;
});

test('a casino that is down gets no further bet, and only a few while its pages still answer', async () => {
  // If the checks fail with 502 as well, one bet is the limit. If they get 200 while bets still
  // fail, each success may let another bet through, up to five in 1.5 s.
  for (const [pages, most] of [
    [502, 1],
    [200, 5],
  ] as const) {
    let status = 502;
    let bets = 0;
    const { home } = begin(() => ({
      fetch: async (_url: string, { method }: FetchOptions) => {
        if (method === 'HEAD') return new Response('', { status: status === 502 ? pages : 200 });
        bets += 1;
        return new Response('<html>', { status });
      },
    }));
    await bindSeeds(home);
    // Turns a refusal into its code, so the loops below can go on without catching errors.
    const bet = () =>
      ask(home, `${STAKE}/bet`, { options: { method: 'POST' }, seed: { requestId: 'a', game: 'dice' } }).then(
        (reply) => reply.status,
        ({ code }) => code,
      );
    for (const end = Date.now() + 1500; Date.now() < end; ) await bet();
    assert.ok(bets <= most, `${bets} bets`);
    status = 200;
    // Bets may still be refused until a check has noticed the recovery, so this repeats until one
    // gets through.
    while ((await bet()) !== 200);
    assert.equal(await bet(), 200);
  }
});

test('a slow bet holds back the next one only if the casino answers nothing else', async () => {
  for (const [others, fate] of [
    ['silent', 'CASINO_AWAY'],
    ['answered', 200],
  ] as const) {
    const heard: string[] = [];
    const answers: ((answer: Response) => void)[] = [];
    const { home } = begin(() => ({
      fetch(url: string, { method }: FetchOptions) {
        heard.push(method ?? '');
        // In the second case, this answer shows that the casino is alive although the slow bet is
        // still open.
        if (others === 'answered' && url.endsWith('/other')) return new Response('');
        return new Promise((answer) => answers.push(answer));
      },
    }));
    await bindSeeds(home);
    const bet = (path: string) =>
      ask(home, STAKE + path, { options: { method: 'POST' }, seed: { requestId: path, game: 'dice' } });
    void bet('/slow');
    await pause(600);
    void bet('/other');
    await pause(600);
    const next = await bet('/other').then(
      ({ status }) => status,
      ({ code }) => code,
    );
    assert.equal(next, fate);
    // A check is sent only during complete silence. An answer to another request makes it
    // unnecessary.
    assert.equal(heard.includes('HEAD'), others === 'silent');
    for (const answer of answers) answer(new Response(''));
  }
});

test('open requests fail when the casino page crashes or reloads, and the next request works', async () => {
  // The site reads this variable whenever it is called, so a later assignment changes what a newly
  // loaded document does.
  let fetch = silence('').fetch;
  const { shell, home, casino } = begin(() => ({ fetch }));
  await settle();
  const running = Array.from({ length: 10 }, () => ask(home, `${STAKE}/x`));
  await settle();
  casino().crash();
  for (const { status, reason } of (await Promise.allSettled(running)) as PromiseRejectedResult[]) {
    assert.equal(status, 'rejected');
    // The casino may have received these requests.
    assert.equal(reason.code, undefined);
  }
  // The crashed page was forgotten, so this request opens a second hidden page.
  const late = ask(home, `${STAKE}/x`);
  await settle();
  fetch = echo('').fetch;
  // Arriving at the same address again is a reload: the old document is gone, and its open request
  // with it.
  casino().arrive(`${STAKE}/`);
  await assert.rejects(late);
  assert.equal((await ask(home, `${STAKE}/x`)).status, 200);
  // The crash cost one page, but the reload kept its page, which makes two in total.
  assert.equal(shell.hiddenPages.length, 2);
});
