import type { Clock } from '../../common/clock.ts';
import type { RecentMap } from '../../common/recent.ts';
import type { SeedLeaseTicket, SeedSnapshot } from '../../common/seeds.ts';
import type { Emitter } from '../../common/signal.ts';
import type { RandomBytes } from './client-seed.ts';
import type { SeedOperation, SeedPair } from './seed-pair.ts';

/** One login at the casino. */
export interface SeedAccountAuth {
  readonly apiUrl: string;
  readonly origin: string;
  readonly accessToken: string;
  readonly bindingId: string | null;
  readonly accountKey: string;
}

export interface SeedAccount {
  readonly key: string;
  /** The login last bound to the account. */
  auth: SeedAccountAuth | null;
  /** The casino's own name of the player; unknown until the first look at his seeds. */
  userId: string | null;
  clientSeed: string | null;
  serverSeedId: string | null;
  error: string | null;
  reset: Reset | null;
  /** A seed that was sent to the casino and never confirmed. */
  rotationAttempt: { readonly seed: string } | null;
  /** The bets that the casino last reported open, each with the name of its game. */
  externalActive: Map<string, string>;
  readonly leases: Map<string, SeedLease>;
  /** A request that asks again gets the lease that it already has. */
  readonly requests: RecentMap<string, SeedLeaseTicket>;
  /** An answer of the casino that still lists one of these bets is older than the bet's end. */
  readonly settled: RecentMap<string, true>;
}

export interface Accounts {
  /** In the order in which they were made. Logins that proved to be one player's name the same account. */
  readonly byKey: Map<string, SeedAccount>;
  /** The login that each window was last bound with. */
  readonly owners: Map<string, SeedAccountAuth>;
}

/** One bet request of one window, from before it leaves until its bet is over. */
export interface SeedLease {
  readonly leaseId: string;
  readonly owner: string;
  readonly requestKey: string;
  readonly game: string;
  /** `uncertain`: nobody can tell whether the bet was placed. */
  phase: 'pending' | 'active' | 'uncertain';
  /** The casino's name of the bet, once a reply has told it. */
  id: string | null;
  /** The request has left, and we learn of its reply whether or not its window is still there. */
  isCarried?: boolean;
  /** The window has gone, and nobody will play on with the bet. */
  detached?: boolean;
  restored?: boolean;
}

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

/** What the steps of a reset share with the coordinator. */
export interface Seeds {
  readonly accounts: Accounts;
  /** The reset that looks at all accounts just now. */
  preparing: Reset | null;
  readonly prepared: Emitter;
  readonly resets: Set<Reset>;
  readonly changes: Emitter;
  readonly drainMs: number;
  readonly randomBytes: RandomBytes;
  readonly clock: Clock;
  readonly onOwnerKeyChanged: (owner: string, accountKey: string) => void;
  assertAlive(): void;
  notifySeedChange(account: SeedAccount): Promise<SeedSnapshot>;
  runSeedOperation(auth: SeedAccountAuth | null, operation: SeedOperation, seed?: string): Promise<SeedPair>;
}
