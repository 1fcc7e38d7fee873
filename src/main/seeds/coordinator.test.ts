import assert from 'node:assert/strict';
import { randomBytes } from 'node:crypto';
import { test } from 'node:test';
import { REQUEST_NOT_SENT } from '../../common/bridge.ts';
import { ManualClock } from '../../common/clock.ts';
import type { SeedBetInfo } from '../../common/seeds.ts';
import { type SeedCoordinatorOptions, type SeedExecuteRequest, VornSeedCoordinator } from './coordinator.ts';
import { SeedError } from './error.ts';

/** A casino where each login is a different player, unless `players` says otherwise. */
class Casino {
  readonly players: Record<string, string> = {};
  readonly mutations: string[] = [];
  clientSeed = 'first';
  activeBets: string[] = [];
  /** Runs before an operation takes effect. It can delay the operation or make it fail. */
  before: (request: SeedExecuteRequest) => unknown = () => {};
  /** Runs before the answer is sent. */
  after: (request: SeedExecuteRequest) => unknown = () => {};

  readonly execute = async (request: SeedExecuteRequest) => {
    const { auth, operation, variables } = request;
    if (operation === 'RotateSeedPair') this.mutations.push(variables.seed!);
    await this.before(request);
    if (operation === 'RotateSeedPair') this.clientSeed = variables.seed!;
    const user = {
      id: this.players[auth.accountKey] ?? auth.accountKey,
      activeClientSeed: { seed: this.clientSeed },
      activeServerSeed: { id: 'server' },
      activeCasinoBets: this.activeBets.map((id) => ({ id, game: 'slotsSamurai' })),
    };
    await this.after(request);
    return { data: operation === 'RotateSeedPair' ? { rotateSeedPair: { clientSeed: { user } } } : { user } };
  };
}

const login = (accountKey: string, origin = 'https://stake.test') => ({
  accountKey,
  origin,
  apiUrl: `${origin}/_api/graphql`,
  accessToken: accountKey,
  bindingId: null,
});

async function setUp(options: Partial<SeedCoordinatorOptions> = {}) {
  const casino = new Casino();
  const clock = new ManualClock();
  const seeds = VornSeedCoordinator.create({ execute: casino.execute, randomBytes, clock, ...options });
  await seeds.bind('w1', login('ann'));
  const bet = async (owner: string, requestId: string, info?: SeedBetInfo) => {
    const { leaseId } = await seeds.reserve(owner, { requestId, game: 'mines' });
    if (info) await seeds.complete(owner, leaseId, info);
    return leaseId;
  };
  return { casino, clock, seeds, bet };
}

const failOn = (wanted: string) => (request: SeedExecuteRequest) => {
  if (request.operation === wanted) throw new Error('The network is down.');
};

test('a lease lives from the request to the end of its bet', async () => {
  const { seeds, bet } = await setUp();
  let notices = 0;
  seeds.subscribe(() => notices++);
  const leaseId = await bet('w1', 'r1');
  assert.match(leaseId, /^[0-9a-f]{32}$/);
  assert.equal(await bet('w1', 'r1'), leaseId);
  assert.deepEqual([seeds.get('w1').pending, notices], [1, 1]);

  await seeds.bind('w2', login('ann'));
  await assert.rejects(seeds.complete('w2', leaseId, { settled: true }), { code: 'SEED_INVALID_OWNER' });
  await seeds.complete('w1', 'unknown', { settled: true });
  assert.equal(notices, 1);

  const state = () => [seeds.get('w1').pending, seeds.get('w1').active];
  await seeds.complete('w1', leaseId, { id: 'b1', active: true });
  assert.deepEqual(state(), [0, 1]);
  // A step of an open bet has no lease of its own.
  await seeds.complete('w1', null, { id: 'b1', settled: true });
  assert.deepEqual(state(), [0, 0]);

  for (const [fate, pending] of [
    ['not sent', 0],
    ['refused', 0],
    ['uncertain', 1],
  ] as const) {
    await seeds.fail('w1', await bet('w1', fate), fate);
    assert.deepEqual(state(), [pending, 0], fate);
  }
  assert.match(seeds.get('w1').error ?? '', /unknown result/);
});

test('uncertain bets block a reset while the casino lists an open bet, but never another bet', async () => {
  const { casino, seeds, bet } = await setUp();
  for (let i = 0; i < 600; i++) await seeds.fail('w1', await bet('w1', `lost ${i}`), 'uncertain');
  casino.activeBets = ['one of them'];
  await assert.rejects(seeds.reset('w1'), { code: 'SEED_UNCERTAIN' });
  const unanswered = Array.from({ length: 600 }, (_, i) => bet('w1', `open ${i}`));
  const refused = (await Promise.allSettled(unanswered)).filter(({ status }) => status === 'rejected');
  assert.equal(refused.length, 600 - 511);

  const later = await setUp();
  await later.seeds.fail('w1', await later.bet('w1', 'lost'), 'uncertain');
  assert.deepEqual((await later.seeds.reset('w1')).pending, 0);
  assert.equal(later.casino.mutations.length, 1);
});

test('hold refuses a bet while the seed changes, and accepts it after reserve has waited', async () => {
  const { casino, clock, seeds } = await setUp();
  const request = { requestId: 'r1', game: 'dice' };
  let waiting: Promise<unknown> = Promise.resolve();
  casino.before = async ({ operation }) => {
    if (operation !== 'RotateSeedPair') return;
    await assert.rejects(seeds.hold('w1', request), { code: 'SEED_HELD' });
    waiting = seeds.reserve('w1', request);
  };
  await seeds.reset('w1');
  await waiting;
  casino.before = () => {};

  // The new reset waits for this bet, so the bet must not wait for the reset.
  await seeds.bind('w2', login('ann'));
  const reset = seeds.reset('w2');
  await clock.pass(10);
  const { leaseId } = await seeds.hold('w1', request);
  // The answer is read even if the window closes.
  await seeds.detach('w1');
  await clock.pass(10);
  assert.deepEqual([casino.mutations.length, seeds.get('w2').pending], [1, 1]);
  await seeds.complete('w1', leaseId, { id: 'b1', settled: true });
  assert.equal((await reset).pending, 0);
  assert.equal(casino.mutations.length, 2);
});

test('a bet is settled for the login that placed it, even if its window has a new one', async () => {
  const { seeds, bet } = await setUp();
  const leaseId = await bet('w1', 'r1');
  await seeds.bind('w2', login('ann'));
  await seeds.bind('w1', login('bob'));
  await seeds.complete('w1', leaseId, { id: 'b1', settled: true });
  assert.equal(seeds.get('w2').pending, 0);
});

test('two resets at the same time share one new seed and its outcome', async () => {
  const { casino, seeds } = await setUp();
  await seeds.bind('w2', login('ann'));
  const outcomes = await Promise.all([seeds.reset('w1'), seeds.reset('w2')]);
  assert.deepEqual(outcomes[0], outcomes[1]);
  assert.deepEqual([outcomes[0].resetPending, outcomes[0].error], [false, null]);
  assert.deepEqual(casino.mutations, [casino.clientSeed]);

  casino.before = failOn('UserSeedPair');
  const failures = await Promise.allSettled([seeds.reset('w1'), seeds.reset('w2')]);
  assert.deepEqual(
    failures.map((failure) => failure.status === 'rejected' && failure.reason.message),
    ['The network is down.', 'The network is down.'],
  );
  assert.equal(seeds.get('w2').error, 'The network is down.');
});

test('a new seed whose answer was lost is looked up, and never sent a second time', async () => {
  const { casino, seeds } = await setUp();
  casino.after = failOn('RotateSeedPair');
  assert.equal((await seeds.reset('w1')).error, null);
  assert.deepEqual(casino.mutations, [casino.clientSeed]);

  casino.before = failOn('RotateSeedPair');
  await assert.rejects(seeds.reset('w1'), { code: 'SEED_RESET_UNCONFIRMED' });
  casino.clientSeed = casino.mutations[1]!;
  assert.equal((await seeds.reset('w1')).error, null);
  assert.equal(casino.mutations.length, 2);

  await assert.rejects(seeds.reset('w1'), { code: 'SEED_RESET_UNCONFIRMED' });
  await assert.rejects(seeds.reset('w1'), /The previous seed reset is unconfirmed/);
  assert.equal(casino.mutations.length, 3);
  // The player has been told, so the next reset may change the seed.
  casino.before = () => {};
  assert.equal((await seeds.reset('w1')).error, null);
  assert.deepEqual(casino.mutations.slice(3), [casino.clientSeed]);
});

test('a new seed that was not sent does not block the next reset', async () => {
  const { casino, seeds } = await setUp();
  casino.before = ({ operation }) => {
    const message = 'The casino cannot be reached.';
    if (operation === 'RotateSeedPair') throw Object.assign(new Error(message), { code: REQUEST_NOT_SENT });
  };
  await assert.rejects(seeds.reset('w1'), { code: REQUEST_NOT_SENT });
  casino.before = () => {};
  assert.equal((await seeds.reset('w1')).error, null);
});

test('a new seed that the casino refuses is forgotten', async () => {
  const { casino, seeds } = await setUp();
  const answer = casino.execute;
  const refusing = await setUp({
    execute: async (request) =>
      request.operation === 'RotateSeedPair' && casino.mutations.push('refused') === 1
        ? { errors: [{ errorType: 'activeBets', message: 'Finish your open bets.' }], data: null }
        : answer(request),
  });
  await assert.rejects(refusing.seeds.reset('w1'), { code: 'SEED_REFUSED' });
  assert.equal((await refusing.seeds.reset('w1')).error, null);
  assert.equal((await seeds.reset('w1')).error, null);
});

test('a reset skips other logins that the casino rejects, but fails if its own is rejected', async () => {
  const { casino, seeds, bet } = await setUp();
  await seeds.bind('w2', login('expired'));
  await bet('w2', 'r1');
  casino.before = ({ auth }) => {
    if (auth.accountKey === 'expired') throw new SeedError('Who is this?', 'SEED_LOGIN_REJECTED');
  };
  assert.equal((await seeds.reset('w1')).error, null);
  await assert.rejects(seeds.reset('w2'), { code: 'SEED_LOGIN_REJECTED' });
  casino.before = failOn('UserSeedPair');
  await assert.rejects(seeds.reset('w1'), /The network is down/);
});

test('a reset waits for open bets, but not for one that no window will end', async () => {
  const { casino, clock, seeds, bet } = await setUp();
  casino.activeBets = ['elsewhere'];
  await assert.rejects(seeds.reset('w1'), {
    message: 'Finish the active hand on Stake before trying seed reset again. Open: Samurai.',
  });

  casino.activeBets = ['b1'];
  const leaseId = await bet('w1', 'r1', { id: 'b1', active: true });
  const finished = seeds.reset('w1');
  await clock.pass(119_000);
  assert.equal(seeds.get('w1').resetPending, true);
  casino.activeBets = [];
  await seeds.complete('w1', leaseId, { id: 'b1', settled: true });
  assert.equal((await finished).active, 0);
  assert.equal(casino.mutations.length, 1);

  await bet('w1', 'r2', { id: 'b2', active: true });
  const endless = assert.rejects(seeds.reset('w1'), /Open: Mines\.$/);
  await clock.pass(120_000);
  await endless;

  // The hand of a closed window can only be finished on the casino's site.
  await seeds.bind('w2', login('ann'));
  await seeds.detach('w1');
  casino.activeBets = ['b2'];
  await assert.rejects(seeds.reset('w2'), { code: 'SEED_FOREIGN_HAND' });
  casino.activeBets = [];
  assert.equal((await seeds.reset('w2')).error, null);
  assert.equal(casino.mutations.length, 2);
});

test('a hand that ends while the casino is asked does not stand in the way of the reset', async () => {
  const { casino, seeds, bet } = await setUp();
  casino.activeBets = ['b1'];
  const leaseId = await bet('w1', 'r1', { id: 'b1', active: true });
  casino.after = async () => {
    casino.activeBets = [];
    await seeds.complete('w1', leaseId, { id: 'b1', settled: true });
  };
  await seeds.reset('w1');
  assert.equal(casino.mutations.length, 1);
});

test('a bet that comes during a reset waits for the new seed', async () => {
  const { casino, clock, seeds, bet } = await setUp();
  const seedOf: Record<string, string> = {};
  const reserve = (owner: string) =>
    bet(owner, 'r').then(() => {
      seedOf[owner] = casino.clientSeed;
    });
  await seeds.bind('w2', login('ann'));
  // The coordinator doesn't know yet that this login is Ann's.
  casino.players.other = 'ann';
  let waiting: Promise<unknown> = Promise.resolve();
  casino.before = async ({ operation }) => {
    if (operation !== 'RotateSeedPair') return;
    await seeds.bind('w3', login('other'));
    waiting = Promise.all([reserve('w2'), reserve('w3')]);
    await clock.pass(1000);
  };
  await seeds.reset('w1');
  await waiting;
  assert.deepEqual(seedOf, { w2: casino.mutations[0], w3: casino.mutations[0] });
});

test('logins of one player become one account at the first reset', async () => {
  const moved: string[] = [];
  const { casino, clock, seeds, bet } = await setUp({
    onOwnerKeyChanged: (owner, key) => moved.push(`${owner} ${key}`),
  });
  casino.players.other = 'ann';
  casino.activeBets = ['b1'];
  await seeds.bind('w2', login('other'));
  const leaseId = await bet('w2', 'r1', { id: 'b1', active: true });
  const reset = seeds.reset('w1');
  await clock.pass(1000);
  assert.deepEqual([moved, casino.mutations], [['w1 ann', 'w2 ann'], []]);

  casino.activeBets = [];
  await seeds.complete('w2', leaseId, { id: 'b1', settled: true });
  await reset;
  assert.equal(casino.mutations.length, 1);
  await seeds.bind('w3', login('other'));
  assert.equal(moved.at(-1), 'w3 ann');
});

test('unused accounts are forgotten, and more than sixteen in use are refused', async () => {
  const { seeds, bet } = await setUp();
  for (let token = 0; token < 40; token++) await seeds.bind('w1', login(`token ${token}`));
  for (let window = 2; window <= 16; window++) await seeds.bind(`w${window}`, login(`account ${window}`));
  await assert.rejects(seeds.bind('w17', login('one more')), /Too many seed accounts are open\./);
  await seeds.bind('w17', login('account 2'));

  // The open bet still needs the old account.
  const leaseId = await bet('w3', 'r1');
  await assert.rejects(seeds.bind('w3', login('one more')), /Too many seed accounts are open\./);
  await seeds.complete('w3', leaseId, { settled: true });
  assert.equal((await seeds.bind('w3', login('one more'))).ready, true);
});

test('the casino page is never asked to show two mirrors at once', async () => {
  const { casino, clock, seeds } = await setUp();
  const mirrors = ['https://stake.test', 'https://stake.mirror'];
  for (let at = 2; at < 6; at++) await seeds.bind(`w${at}`, login(`login ${at}`, mirrors[at % 2]));
  const asked: string[] = [];
  const busy: string[] = [];
  casino.before = async ({ auth }) => {
    busy.push(auth.origin);
    assert.equal(new Set(busy).size, 1);
    asked.push(auth.origin);
    await new Promise<void>((resolve) => clock.after(10, resolve));
    busy.pop();
  };
  const reset = seeds.reset('w1');
  await clock.pass(1000);
  await reset;
  // The mirror that changes the seed is asked last.
  assert.deepEqual(asked, [mirrors[1], mirrors[1], ...Array(5).fill(mirrors[0])]);
});

test('uncertain bets and an unconfirmed seed are remembered after a restart', async () => {
  const saved: unknown[] = [];
  const { casino, seeds, bet } = await setUp({ save: (state) => saved.push(structuredClone(state)) });
  casino.before = failOn('RotateSeedPair');
  await assert.rejects(seeds.reset('w1'), { code: 'SEED_RESET_UNCONFIRMED' });
  await bet('w1', 'r1');

  const revived = await setUp({ restore: saved.at(-1) });
  revived.casino.activeBets = ['of the last time'];
  await assert.rejects(revived.seeds.reset('w1'), { code: 'SEED_UNCERTAIN' });
  const [account] = revived.seeds.exportState().accounts;
  assert.deepEqual(account?.rotationAttempt, { seed: casino.mutations[0] });
  assert.deepEqual(
    account?.leases.map(({ phase, restored }) => [phase, restored]),
    [['uncertain', true]],
  );
  assert.deepEqual(
    VornSeedCoordinator.create({ ...casino, randomBytes, restore: { version: 1 } }).exportState(),
    {
      version: 2,
      accounts: [],
    },
  );
});

test('a bet fails if its lease cannot be saved', async () => {
  const { seeds, bet } = await setUp({
    save: () => {
      throw new Error('The disk is full.');
    },
  });
  await assert.rejects(bet('w1', 'r1'), /The disk is full/);
  assert.equal(seeds.get('w1').pending, 0);
});

test('dispose ends all waiting resets and bets', async () => {
  const { clock, seeds, bet } = await setUp();
  await bet('w1', 'r1');
  const reset = assert.rejects(seeds.reset('w1'), { code: 'SEED_DISPOSED' });
  await clock.pass(0);
  const waiting = assert.rejects(bet('w1', 'r2'), { code: 'SEED_DISPOSED' });
  seeds.dispose();
  await Promise.all([reset, waiting]);
  assert.equal(seeds.get('w1').ready, false);
});
