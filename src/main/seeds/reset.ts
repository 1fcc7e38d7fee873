import type { SeedSnapshot } from '../../common/seeds.ts';
import { next } from '../../common/signal.ts';
import { accountOf, allAccounts, mergeSeedAccounts, type SeedAccount, snapshotOf } from './accounts.ts';
import { randomSeed } from './client-seed.ts';
import type { Seeds } from './coordinator.ts';
import { SeedError } from './error.ts';
import { applySeedPair, hasOpenBets } from './leases.ts';
import type { SeedPair } from './seed-pair.ts';

/**
 * The way of an account to a new seed. While it is prepared, no window gets a lease; after that, only the
 * windows of its own account wait for it.
 */
export interface Reset {
  /** Follows the account when it joins another one. */
  account: SeedAccount;
  isPrepared: boolean;
  readonly outcome: Promise<SeedSnapshot>;
}

/** Gives the account a new seed, or the outcome of the reset that is already doing so. */
export async function resetSeed(seeds: Seeds, owner: string): Promise<SeedSnapshot> {
  for (;;) {
    const account = accountOf(seeds.accounts, owner);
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
  // Whoever asked for the reset hears of its failure; a bet that waits for it may not be there.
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
    reset.account.error = error instanceof Error ? error.message : String(error);
    throw error;
  } finally {
    openGate(seeds, reset);
    seeds.resets.delete(reset);
    if (reset.account.reset === reset) reset.account.reset = null;
    // What has happened at the casino stands, whether or not it could be saved.
    await seeds.notifySeedChange(reset.account).catch(() => {});
  }
  return snapshotOf(reset.account);
}

/** Looks at the seeds of every account, to learn which of them are the same player's. */
async function prepare(seeds: Seeds, owner: string, reset: Reset): Promise<void> {
  await refreshAccounts(seeds, reset.account.auth?.origin);
  const account = accountOf(seeds.accounts, owner);
  if (account !== reset.account) {
    throw new SeedError('The window changed its account during the seed reset.', 'SEED_ACCOUNT_CHANGED');
  }
  account.auth = seeds.accounts.owners.get(owner) ?? account.auth;
  if (account.reset === reset) {
    const strangers = allAccounts(seeds.accounts).filter((one) => one !== account && one.userId === null);
    if (strangers.map(snapshotOf).some(({ pending, active }) => pending + active > 0)) {
      throw new SeedError('Another account, whose player is unknown, has open bets.', 'SEED_UNKNOWN_PLAYER');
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

/** `lastOrigin`: the mirror where the reset goes on. */
async function refreshAccounts(seeds: Seeds, lastOrigin = ''): Promise<void> {
  const logins = new Map([...seeds.accounts.owners.values()].map((auth) => [auth.accountKey, auth]));
  const origins = new Set([...logins.values()].map((auth) => auth.origin));
  if (origins.delete(lastOrigin)) origins.add(lastOrigin);
  const pairs: (readonly [string, SeedPair])[] = [];
  // The casino page shows one mirror at a time: a question to the next one would tear it from this one.
  for (const origin of origins) {
    const answers = [...logins.values()]
      .filter((auth) => auth.origin === origin)
      .map(async (auth) => [auth.accountKey, await seeds.runSeedOperation(auth, 'UserSeedPair')] as const);
    await Promise.allSettled(answers);
    pairs.push(...(await Promise.all(answers)));
  }
  for (const [key, pair] of pairs) {
    const account = seeds.accounts.byKey.get(key);
    if (account) applySeedPair(account, pair);
  }
  for (const owner of mergeSeedAccounts(seeds.accounts)) {
    seeds.onOwnerKeyChanged(owner, accountOf(seeds.accounts, owner).key);
  }
}

/** Waits until no bet of the account is open. */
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
    const stopTimer = seeds.clock.after(seeds.drainMs, () =>
      end(() =>
        reject(new SeedError('A bet is still open. Try the seed reset again.', 'SEED_DRAIN_TIMEOUT')),
      ),
    );
    check();
  });
}

async function rotate(seeds: Seeds, reset: Reset): Promise<void> {
  const pair = await seeds.runSeedOperation(reset.account.auth, 'UserSeedPair');
  applySeedPair(reset.account, pair);
  if (pair.activeIds.length > 0 || reset.account.leases.size > 0) {
    throw new SeedError('Finish every active hand before resetting seeds.', 'SEED_ACTIVE_HAND');
  }
  const earlier = reset.account.rotationAttempt;
  if (earlier) {
    if (pair.clientSeed !== earlier.seed) {
      throw new SeedError(
        'The previous seed reset is unconfirmed. Check seed state on Stake before another reset.',
        'SEED_EARLIER_RESET_UNCONFIRMED',
      );
    }
  } else {
    const seed = randomSeed(seeds.randomBytes);
    reset.account.rotationAttempt = { seed };
    await seeds.notifySeedChange(reset.account);
    applySeedPair(reset.account, await sendRotation(seeds, reset, seed));
  }
  reset.account.rotationAttempt = null;
  reset.account.error = null;
  await seeds.notifySeedChange(reset.account);
}

/** Sends the new seed once. When the answer is lost, the casino's present seed tells whether it arrived. */
async function sendRotation(seeds: Seeds, reset: Reset, seed: string): Promise<SeedPair> {
  const { auth } = reset.account;
  const unconfirmed = () =>
    new SeedError('Seed reset could not be confirmed. No mutation was retried.', 'SEED_RESET_UNCONFIRMED');
  const pair = await seeds
    .runSeedOperation(auth, 'RotateSeedPair', seed)
    .catch(() => seeds.runSeedOperation(auth, 'UserSeedPair'))
    .catch(() => {
      throw unconfirmed();
    });
  if (pair.clientSeed !== seed) throw unconfirmed();
  return pair;
}
