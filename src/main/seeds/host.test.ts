import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { BridgeGraphqlRequest, BridgeReply } from '../../common/bridge.ts';
import { ManualClock } from '../../common/clock.ts';
import type { SeedBinding, SeedLeaseTicket, SeedStateUpdate } from '../../common/seeds.ts';
import { ShellDouble, type WindowDouble } from '../../shell/double.ts';
import { pageAddress } from '../../shell/shell.ts';
import { Hub } from '../hub.ts';
import { normalizeAuth } from './auth.ts';
import { installSeedStateHost } from './host.ts';

const apiUrl = 'https://stake.test/_api/graphql';
const binding = (bindingId: string, accessToken = 'token'): SeedBinding => ({
  apiUrl,
  accessToken,
  bindingId,
});

function setUp() {
  const shell = new ShellDouble();
  const clock = new ManualClock();
  const requests: BridgeGraphqlRequest[] = [];
  const answer = (changes = {}) => ({
    ok: true,
    status: 200,
    statusText: '',
    url: '',
    headers: {},
    ...changes,
  });
  const host = installSeedStateHost({
    hub: new Hub(shell, () => shell.windows),
    clock,
    execute: async (request) => {
      requests.push(request);
      const user = {
        id: 'ann',
        activeClientSeed: { seed: request.requestBody.variables?.seed ?? 'first' },
        activeServerSeed: { id: 'server' },
        activeCasinoBets: [],
      };
      const data = request.requestBody.variables?.seed
        ? { rotateSeedPair: { clientSeed: { user } } }
        : { user };
      return answer({ body: JSON.stringify({ data }) }) as never;
    },
  });
  const open = () =>
    shell.openWindow({ url: pageAddress('originals-game'), kind: 'app', width: 1, height: 1 });
  const ask = (page: WindowDouble, op: string, fields = {}) =>
    page.request('vorn-seed-command', { op, ...fields });
  return { host, clock, requests, open, ask };
}

const updates = (page: WindowDouble) => page.received.map(({ payload }) => payload as SeedStateUpdate);

test('a login needs a token and the exact https endpoint', () => {
  const auth = normalizeAuth({ apiUrl: 'HTTPS://Stake.test/_api/graphql', accessToken: 'x'.repeat(4096) });
  assert.deepEqual([auth.apiUrl, auth.origin, auth.bindingId], [apiUrl, 'https://stake.test', null]);
  const token = { accessToken: 'token' };
  for (const account of [
    {},
    { apiUrl },
    { apiUrl, accessToken: '' },
    { apiUrl, accessToken: 'x'.repeat(4097) },
    { apiUrl: 'stake.test', ...token },
    { apiUrl: apiUrl.replace('https', 'http'), ...token },
    { apiUrl: `${apiUrl}?a`, ...token },
    { apiUrl: `${apiUrl}#a`, ...token },
    { apiUrl: apiUrl.replace('stake', 'me:secret@stake'), ...token },
    { apiUrl: 'https://stake.test/graphql', ...token },
  ]) {
    assert.throws(() => normalizeAuth(account), /A valid account is required for seed state\./);
  }
});

test('every window of an account hears of a change, each under its own binding', async () => {
  const { clock, open, ask } = setUp();
  const [first, second, stranger] = [open(), open(), open()];
  await ask(first, 'bind', { params: binding('one') });
  await ask(second, 'bind', { params: binding('two') });
  await ask(stranger, 'bind', { params: binding('three', 'another token') });
  const { leaseId } = (await ask(first, 'reserve', {
    request: { requestId: 'r1', game: 'dice' },
  })) as SeedLeaseTicket;
  await ask(first, 'reserve', { request: { requestId: 'r2', game: 'dice' } });
  await clock.pass(1000);
  // Changes in quick succession are reported together.
  for (const [page, bindingId] of [
    [first, 'one'],
    [second, 'two'],
  ] as const) {
    assert.deepEqual(
      updates(page).map((update) => [update.bindingId, update.snapshot.pending]),
      [[bindingId, 2]],
    );
  }
  assert.equal(updates(stranger).length, 0);

  first.end();
  await clock.pass(1000);
  assert.equal(updates(second).length, 2);
  await assert.rejects(ask(second, 'release', { leaseId }), { code: 'SEED_INVALID_OWNER' });
});

const settled = { id: 'b1', active: false, amount: 1, payout: 0, payoutMultiplier: 0, currency: 'btc' };
const spins = { id: 'b1', active: false, state: { nextSpinType: 'Bonus' } };

const REPLIES: [
  what: string,
  left: [pending: number, active: number],
  body: unknown,
  status?: number,
  game?: string,
][] = [
  ['settled', [0, 0], { diceRoll: settled }],
  ['open', [0, 1], { diceRoll: { id: 'b1', active: true } }],
  ['free spins are left', [0, 1], { slotsSamuraiBet: spins }, 200, 'samurai'],
  ['too many requests', [0, 0], '', 429],
  ['refused', [0, 0], { errors: [{ errorType: 'insufficientBalance' }] }, 400],
  ['refused with a good status', [0, 0], { errors: [{ errorType: 'insufficientBalance' }] }],
  ['an unknown error', [1, 0], { errors: [{ message: 'oops' }] }],
  ['a server error', [1, 0], { errors: [{ message: 'oops' }] }, 500],
  ['no status', [1, 0], '', 0],
  ['an empty answer', [1, 0], {}],
  ['a web page', [1, 0], '<html>'],
  ['a list', [1, 0], []],
  ['a bet beside an error', [1, 0], { data: { diceRoll: settled }, errors: [{ message: 'late' }] }],
];

test('the reply to a bet decides whether its lease ends', async () => {
  for (const [what, left, body, status = 200, game = 'dice'] of REPLIES) {
    const { host, open } = setUp();
    const page = open();
    await host.bindAuth(page, binding('one'));
    const state = () => {
      const { pending, active } = host.service.get(`window:${page.id}`);
      return [pending, active];
    };
    const text = typeof body === 'string' ? body : JSON.stringify(body);
    const reply = { ok: status === 200, status, statusText: '', url: '', headers: {}, body: text };
    const answer = await host.hold(page, { requestId: 'r1', game }, async () => {
      assert.deepEqual(state(), [1, 0]);
      return reply;
    });
    assert.equal(answer, reply);
    assert.deepEqual(state(), left, what);

    // The hand is played to its end. It keeps its lease.
    if (left[1] === 0) continue;
    const end = { ...reply, body: JSON.stringify({ diceRoll: settled }) };
    await host.hold(page, { requestId: 'r2', game: 'dice', goesOn: true }, async () => end);
    assert.deepEqual(state(), [0, 0], what);
  }
});

test('a reset does not wait for a hand that no window can finish', async () => {
  const isOver: [string, (page: WindowDouble, step: () => Promise<unknown>) => unknown][] = [
    ['its window has crashed', (page) => page.crashed.emit()],
    ['the answer to its last step was lost', (_, step) => assert.rejects(step)],
  ];
  for (const [why, lose] of isOver) {
    const { host, open } = setUp();
    const page = open();
    const beside = open();
    for (const window of [page, beside]) await host.bindAuth(window, binding('one'));
    const hand = JSON.stringify({ blackjackBet: { id: 'b1', active: true } });
    const reply = { ok: true, status: 200, statusText: '', url: '', headers: {}, body: hand };
    await host.hold(page, { requestId: 'r1', game: 'blackjack' }, async () => reply);
    const state = () => host.service.get(`window:${page.id}`);
    assert.deepEqual([state().pending, state().active], [0, 1]);
    const step = { requestId: 'r2', game: 'blackjack', goesOn: true };
    await lose(page, () => host.hold(page, step, () => Promise.reject(new Error('Lost.'))));
    const { active, pending } = await host.service.reset(`window:${beside.id}`);
    assert.deepEqual([active, pending], [0, 0], why);
  }
});

test('a failed bet keeps its lease only if it may have been placed', async () => {
  for (const [code, pending] of [
    ['REQUEST_NOT_SENT', 0],
    ['SEED_HELD', 0],
    ['', 1],
  ] as const) {
    const { host, clock, open } = setUp();
    const page = open();
    const failure = Object.assign(new Error('No way.'), { code });
    const bet = () => host.hold(page, { requestId: 'r1', game: 'dice' }, () => Promise.reject(failure));
    const tooEarly = assert.rejects(bet, { code: 'SEED_HELD' }, 'nobody has said whose bet it is');
    await clock.pass(250);
    await tooEarly;
    await host.bindAuth(page, binding('one'));
    await assert.rejects(bet, failure);
    assert.equal(host.service.get(`window:${page.id}`).pending, pending);
    const nameless = host.hold(page, { requestId: '', game: 'dice' }, () => assert.fail('It was sent.'));
    await assert.rejects(nameless, { code: 'REQUEST_NOT_SENT' });
  }
});

test('beside 512 unanswered bets, no other bet is sent until one of them is answered', async () => {
  const { host, clock, open } = setUp();
  const page = open();
  await host.bindAuth(page, binding('one'));
  const answers: ((reply: BridgeReply) => void)[] = [];
  const bet = (number: number) =>
    host.hold(
      page,
      { requestId: `r${number}`, game: 'dice' },
      () => new Promise((resolve) => answers.push(resolve)),
    );
  const bets = Array.from({ length: 512 }, (_, i) => bet(i));
  await clock.pass(0);
  const more = assert.rejects(bet(512), { code: 'COMPUTER_BUSY' });
  await clock.pass(250);
  await more;
  const body = JSON.stringify({ diceRoll: { id: 'b1', active: false } });
  answers[0]!({ ok: true, status: 200, statusText: '', url: '', headers: {}, body });
  await bets[0];
  await clock.pass(0);
  void bet(512);
  await clock.pass(0);
  assert.equal(answers.length, 513);
});

test('a window whose login was merged into another account still hears of it after a new bind', async () => {
  const { clock, open, ask } = setUp();
  const [first, second] = [open(), open()];
  await ask(first, 'bind', { params: binding('one') });
  await ask(second, 'bind', { params: binding('two', 'another token') });
  await ask(first, 'reset');
  await ask(second, 'bind', { params: binding('three', 'another token') });
  await clock.pass(1000);
  second.received.length = 0;
  await ask(first, 'reserve', { request: { requestId: 'r1', game: 'dice' } });
  await clock.pass(1000);
  assert.deepEqual(
    updates(second).map(({ bindingId }) => bindingId),
    ['three'],
  );
});

test('a reset goes through the casino page with the login of its window', async () => {
  const { host, requests, open, ask } = setUp();
  const page = open();
  await host.bindAuth(page, { apiUrl, accessToken: 'token' });
  await ask(page, 'reset');
  assert.deepEqual(
    requests.map(({ accessToken, timeoutMs, requestBody }) => [
      accessToken,
      requestBody.operationName,
      timeoutMs,
    ]),
    [
      ['token', 'UserSeedPair', 10_000],
      ['token', 'UserSeedPair', 10_000],
      ['token', 'RotateSeedPair', 30_000],
    ],
  );
});

test('an invalid seed request is refused', async () => {
  const { host, open, ask } = setUp();
  const page = open();
  await assert.rejects(ask(page, 'get'), /Bind an account before using seed state\./);
  await ask(page, 'bind', { params: binding('one') });
  const fits = { op: 'get', filler: '' };
  fits.filler = 'ñ'.repeat((12_288 - JSON.stringify(fits).length) / 2);
  assert.equal(Buffer.byteLength(JSON.stringify(fits)), 12_288);
  assert.equal(((await host.handle(page, fits)) as { ready: boolean }).ready, true);
  await assert.rejects(host.handle(page, { ...fits, filler: `${fits.filler}x` }), /Invalid seed request\./);
  await assert.rejects(host.handle(page, []), /Invalid seed request\./);
  await assert.rejects(ask(page, 'constructor'), /Unknown/);

  assert.equal(await ask(page, 'dispose'), null);
  await assert.rejects(ask(page, 'get'), /Bind an account/);
  page.end();
  await assert.rejects(host.bindAuth(page, { apiUrl, accessToken: 'token' }), /closed/);
});
