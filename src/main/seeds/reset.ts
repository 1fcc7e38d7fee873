import { neverLeft } from '../../common/bridge.ts';
import { messageOf } from '../../common/errors.ts';
import type { SeedSnapshot } from '../../common/seeds.ts';
import { next } from '../../common/signal.ts';
import { allAccounts, mergeSeedAccounts, seedAccountOf, snapshotOf } from './accounts.ts';
import { randomSeed } from './client-seed.ts';
import { SeedError } from './error.ts';
import { applySeedPair, blockedBy, hasOpenBets, uncertainLeases } from './leases.ts';
import { LOGIN_REJECTED, REFUSED_BY_CASINO, type SeedPair } from './seed-pair.ts';
import type { Reset, SeedAccount, SeedAccountAuth, Seeds } from './state.ts';

/** Gives the account a new seed. If a reset is running already, returns its result. */
export async function resetSeed(seeds: Seeds, owner: string): Promise<SeedSnapshot> {
  for (;;) {
    const account = seedAccountOf(seeds.accounts, owner);
    if (account.reset) return account.reset.outcome;
    if (!seeds.preparing) return beginReset(seeds, owner, account).outcome;
    await next(seeds.prepared);
  }
}

function beginReset(seeds: Seeds, owner: string, account: SeedAccount): Reset {
  const reset: Reset = {
    account,
    isPrepared: false,
    outcome: Promise.resolve().then(() => carryOut(seeds, owner, reset)),
  };
  // The caller of the reset gets the error. Without this line, it could also count as unhandled.
  reset.outcome.catch(() => {});
  account.reset = reset;
  seeds.preparing = reset;
  seeds.resets.add(reset);
  return reset;
}

async function carryOut(seeds: Seeds, owner: string, reset: Reset): Promise<SeedSnapshot> {
  try {
    await seeds.notifySeedChange(reset.account);
    await prepare(seeds, owner, reset);
    const other = reset.account.reset;
    if (other && other !== reset) {
      await other.outcome;
    } else {
      await drainLeases(seeds, reset);
      await rotate(seeds, reset);
    }
  } catch (error) {
    reset.account.error = messageOf(error);
    throw error;
  } finally {
    openGate(seeds, reset);
    seeds.resets.delete(reset);
    if (reset.account.reset === reset) reset.account.reset = null;
    // The result at the casino is valid even if the new state can't be saved.
    await seeds.notifySeedChange(reset.account).catch(() => {});
  }
  return snapshotOf(reset.account);
}

/** Asks for the seeds of all accounts, to learn which accounts belong to the same player. */
async function prepare(seeds: Seeds, owner: string, reset: Reset): Promise<void> {
  const rejected = await refreshAccounts(seeds, owner, reset.account.auth?.origin);
  const account = seedAccountOf(seeds.accounts, owner);
  if (account !== reset.account) {
    throw new SeedError('The window changed its account during the seed reset.', 'SEED_ACCOUNT_CHANGED');
  }
  account.auth = seeds.accounts.owners.get(owner) ?? account.auth;
  if (account.reset === reset) {
    const strangers = allAccounts(seeds.accounts).filter(
      (one) => one !== account && one.userId === null && !rejected.has(one),
    );
    if (strangers.map(snapshotOf).some(({ pending, active }) => pending + active > 0)) {
      throw new SeedError(
        'Another account has open bets. Finish them before resetting seeds.',
        'SEED_UNKNOWN_PLAYER',
      );
    }
    await seeds.notifySeedChange(account);
  }
  openGate(seeds, reset);
}

function openGate(seeds: Seeds, reset: Reset): void {
  if (seeds.preparing !== reset) return;
  reset.isPrepared = true;
  seeds.preparing = null;
  seeds.prepared.emit();
}

/**
 * Returns the accounts whose login the casino rejects. They can't place bets either. `lastOrigin`: the mirror
 * to ask last, because the reset needs it next.
 */
async function refreshAccounts(
  seeds: Seeds,
  owner: string,
  lastOrigin = '',
): Promise<ReadonlySet<SeedAccount | undefined>> {
  const logins = new Map([...seeds.accounts.owners.values()].map((auth) => [auth.accountKey, auth]));
  const origins = new Set([...logins.values()].map((auth) => auth.origin));
  if (origins.delete(lastOrigin)) origins.add(lastOrigin);
  const own = seeds.accounts.owners.get(owner)?.accountKey;
  const rejected = new Set<string>();
  const ask = async (auth: SeedAccountAuth): Promise<[string, SeedPair][]> => {
    try {
      return [[auth.accountKey, await seeds.runSeedOperation(auth, 'UserSeedPair')]];
    } catch (error) {
      const isRejected = error instanceof SeedError && error.code === LOGIN_REJECTED;
      if (!isRejected || auth.accountKey === own) throw error;
      rejected.add(auth.accountKey);
      return [];
    }
  };
  const pairs: [string, SeedPair][] = [];
  for (const origin of origins) {
    const answers = [...logins.values()].filter((auth) => auth.origin === origin).map(ask);
    await Promise.allSettled(answers);
    pairs.push(...(await Promise.all(answers)).flat());
  }
  for (const [key, pair] of pairs) {
    const account = seeds.accounts.byKey.get(key);
    if (account) applySeedPair(account, pair);
  }
  for (const moved of mergeSeedAccounts(seeds.accounts)) {
    seeds.onOwnerKeyChanged(moved, seedAccountOf(seeds.accounts, moved).key);
  }
  return new Set([...rejected].map((key) => seeds.accounts.byKey.get(key)));
}

function drainLeases(seeds: Seeds, reset: Reset): Promise<void> {
  return new Promise((resolve, reject) => {
    const end = (settle: () => void) => {
      stopListening();
      stopTimer();
      settle();
    };
    const check = () => {
      try {
        seeds.assertAlive();
        if (!hasOpenBets(reset.account)) end(resolve);
      } catch (error) {
        end(() => reject(error));
      }
    };
    const stopListening = seeds.changes.listen(check);
    const stopTimer = seeds.clock.after(seeds.drainMs, () => {
      const games = [...reset.account.leases.values()].map(({ game }) => game);
      const text = 'A bet is still open. Try the seed reset again.';
      end(() => reject(blockedBy(games, text, 'SEED_DRAIN_TIMEOUT')));
    });
    check();
  });
}

async function rotate(seeds: Seeds, reset: Reset): Promise<void> {
  const { account } = reset;
  const doubtful = uncertainLeases(account);
  const pair = await seeds.runSeedOperation(account.auth, 'UserSeedPair');
  applySeedPair(account, pair);
  // The casino lists no open bet, so the uncertain bets are over.
  if (pair.activeBets.size === 0) for (const { leaseId } of doubtful) account.leases.delete(leaseId);
  if (pair.activeBets.size > 0 || account.leases.size > 0) {
    const text = 'Finish every active hand before resetting seeds.';
    throw blockedBy(account.externalActive.values(), text, 'SEED_ACTIVE_HAND');
  }
  const earlier = account.rotationAttempt;
  if (earlier && pair.clientSeed !== earlier.seed) {
    // The player is told only once. The old request can no longer arrive, so the next reset may go on.
    account.rotationAttempt = null;
    throw new SeedError(
      'The previous seed reset is unconfirmed. Check seed state on Stake before another reset.',
      'SEED_EARLIER_RESET_UNCONFIRMED',
    );
  }
  if (!earlier) {
    const seed = randomSeed(seeds.randomBytes);
    account.rotationAttempt = { seed };
    await seeds.notifySeedChange(account);
    applySeedPair(account, await sendRotation(seeds, account, seed));
  }
  account.rotationAttempt = null;
  account.error = null;
  await seeds.notifySeedChange(account);
}

/** Sends the new seed once. If the answer is lost, asks the casino for its current seed. */
async function sendRotation(seeds: Seeds, account: SeedAccount, seed: string): Promise<SeedPair> {
  const { auth } = account;
  /** After this error, the old seed is certainly still there. */
  let refusal: unknown = null;
  const pair = await seeds
    .runSeedOperation(auth, 'RotateSeedPair', seed)
    .catch((error: unknown) => {
      const isRefused =
        error instanceof SeedError && [REFUSED_BY_CASINO, LOGIN_REJECTED].includes(error.code);
      if (isRefused || neverLeft(error)) refusal = error;
      return seeds.runSeedOperation(auth, 'UserSeedPair');
    })
    .catch(() => null);
  if (pair?.clientSeed === seed) return pair;
  if (refusal) {
    account.rotationAttempt = null;
    throw refusal;
  }
  throw new SeedError(
    'Seed reset could not be confirmed. No mutation was retried.',
    'SEED_RESET_UNCONFIRMED',
  );
}
