import type { Clock } from '../../common/clock.ts';
import type { RecentMap } from '../../common/recent.ts';
import type { SeedLeaseTicket, SeedSnapshot } from '../../common/seeds.ts';
import type { Emitter } from '../../common/signal.ts';
import type { RandomBytes } from './client-seed.ts';
import type { SeedOperation, SeedPair } from './seed-pair.ts';

export interface SeedAccountAuth {
  readonly apiUrl: string;
  readonly origin: string;
  readonly accessToken: string;
  readonly bindingId: string | null;
  readonly accountKey: string;
}

export interface SeedAccount {
  readonly key: string;
  /** The latest login of the account. */
  auth: SeedAccountAuth | null;
  /** The casino's id of the player. Null until the first request for the seeds. */
  userId: string | null;
  clientSeed: string | null;
  serverSeedId: string | null;
  error: string | null;
  reset: Reset | null;
  /** A seed that was sent to the casino but never confirmed. */
  rotationAttempt: { readonly seed: string } | null;
  /** The open bets in the casino's last answer, with the names of their games. */
  externalActive: Map<string, string>;
  readonly leases: Map<string, SeedLease>;
  /** A repeated request gets the same lease. */
  readonly requests: RecentMap<string, SeedLeaseTicket>;
  /** If the casino still lists one of these bets as open, its answer is out of date. */
  readonly settled: RecentMap<string, true>;
}

export interface Accounts {
  /** In the order of their creation. Several logins of one player have the same account. */
  readonly byKey: Map<string, SeedAccount>;
  /** The latest login of each window. */
  readonly owners: Map<string, SeedAccountAuth>;
}

/** A lease keeps the seed unchanged for one bet, from before its request until its end. */
export interface SeedLease {
  readonly leaseId: string;
  readonly owner: string;
  readonly requestKey: string;
  readonly game: string;
  /** `pending`: no answer yet. `active`: the bet is open. `uncertain`: nobody knows whether it was placed. */
  phase: 'pending' | 'active' | 'uncertain';
  /** The casino's id of the bet. Null until an answer has named it. */
  id: string | null;
  /** The main process has sent the request and gets the answer, even if the window closes. */
  isCarried?: boolean;
  /** The window has closed, so nobody plays on with the bet. */
  detached?: boolean;
  restored?: boolean;
}

/** A change of the seed. At first no window gets a lease, and later only windows of other accounts. */
export interface Reset {
  /** Changes when the account is combined with another one. */
  account: SeedAccount;
  isPrepared: boolean;
  readonly outcome: Promise<SeedSnapshot>;
}

/** What the coordinator and the steps of a reset share. */
export interface Seeds {
  readonly accounts: Accounts;
  /** The reset that is asking for the seeds of all accounts. */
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
