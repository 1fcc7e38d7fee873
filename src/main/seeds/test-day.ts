import { SEED_HELD, type SeedLeaseTicket, type SeedReservation } from '../../common/seeds.ts';
import { type SeedCoordinator, type SeedExecuteRequest, VornSeedCoordinator } from './coordinator.ts';
import type { SeedError } from './error.ts';
import type { SeedAccountAuth } from './state.ts';

const STEPS = 40;

/** The true state of a bet, which the coordinator may not know. */
interface Bet {
  readonly id: string;
  readonly user: string;
  /** True as soon as the bet may be sent. */
  isOpen: boolean;
  readonly owner: string;
  readonly leaseId: string;
  isAtCasino: boolean;
  /** The window has read the answer and shows the open hand. */
  isSeen: boolean;
  isTold: boolean;
  window: Window | null;
}

interface Window {
  readonly owner: string;
  user: string;
}

/** A random day of a casino and its players. The number of the run decides the order of events. */
export class Day {
  rotations = 0;
  readonly #run: number;
  readonly #random: () => number;
  readonly #seeds: SeedCoordinator;
  readonly #rotating = new Set<string>();
  readonly #clientSeeds = new Map<string, string>();
  readonly #bets: Bet[] = [];
  #windows: Window[] = [];
  /** Requests, answers and timers that are under way. Any of them may happen next. */
  #events: (() => void)[] = [];
  #unanswered = 0;
  #count = 0;
  #fault: Error | undefined;

  constructor(run: number) {
    this.#run = run;
    this.#random = seededRandom(run);
    this.#seeds = VornSeedCoordinator.create({
      execute: (request) => this.#answer(request),
      randomBytes: (count) => Uint8Array.from({ length: count }, () => this.#random() * 256),
      clock: { now: () => 0, after: (_ms, task) => this.#later(task) },
    });
  }

  async live(): Promise<void> {
    for (let step = 0; step < STEPS; step++) {
      if (this.#events.length > 0 && this.#chance(0.6)) this.#happen();
      else this.#act();
      for (let tick = this.#pick([0, 1, 2, 5, 20])!; tick > 0; tick--) await null;
    }
    do {
      for (let tick = 0; tick < 50; tick++) await null;
    } while (this.#happen());
    this.#check(this.#unanswered === 0, 'a request is never answered');
    this.#compareLeases();
    if (this.#fault) throw this.#fault;
  }

  #act(): void {
    const window = this.#pick(this.#windows);
    const action = this.#random();
    if (!window || action < 0.1) this.#open();
    else if (action < 0.6) this.#track(this.#bet(window));
    else if (action < 0.75) this.#finishHand(window);
    else if (action < 0.8) this.#close(window);
    else if (action < 0.83) this.#bind(window);
    else this.#track(this.#seeds.reset(window.owner));
  }

  #open(): void {
    const window = { owner: `window:${++this.#count}`, user: '' };
    this.#windows.push(window);
    this.#bind(window);
  }

  /** There are two players with two logins each. Each player uses a different mirror. */
  #bind(window: Window): void {
    window.user = this.#pick(['ann', 'bob'])!;
    const accountKey = `${window.user}:${this.#pick([1, 2])}`;
    const origin = `https://${window.user}.test`;
    const auth = { accountKey, origin, apiUrl: origin, accessToken: accountKey, bindingId: null };
    this.#track(this.#seeds.bind(window.owner, auth));
  }

  #close(window: Window): void {
    this.#windows = this.#windows.filter((other) => other !== window);
    for (const bet of this.#bets) if (bet.window === window) bet.window = null;
    this.#track(this.#seeds.detach(window.owner));
  }

  async #bet(window: Window): Promise<void> {
    const id = `bet:${++this.#count}`;
    const { owner } = window;
    const { leaseId } = await this.#takeLease(owner, { requestId: id, game: 'mines' });
    // From here on, the main process sends the request, even if the window closes.
    const isShown = this.#windows.includes(window);
    const bet: Bet = {
      id,
      user: this.#userOf(leaseId),
      isOpen: true,
      owner,
      leaseId,
      isAtCasino: false,
      isSeen: false,
      isTold: false,
      window: isShown ? window : null,
    };
    this.#bets.push(bet);
    const outcome = this.#pick(['not sent', 'refused', 'settled', 'settled', 'hand', 'lost', 'lost hand'])!;
    if (outcome === 'not sent') return this.#tell(bet, outcome);
    this.#later(() => {
      bet.isAtCasino = bet.isOpen = outcome.endsWith('hand');
      this.#later(() => {
        if (outcome === 'refused') this.#tell(bet, outcome);
        else if (outcome.startsWith('lost')) this.#tell(bet, 'uncertain');
        else this.#complete(bet, outcome === 'settled');
      });
    });
  }

  /** If the seed is changing, the window waits and sends the same request again. */
  async #takeLease(owner: string, request: SeedReservation): Promise<SeedLeaseTicket> {
    try {
      return await this.#seeds.hold(owner, request);
    } catch (error) {
      if ((error as SeedError).code !== SEED_HELD) throw error;
      await this.#seeds.reserve(owner, request);
      return this.#seeds.hold(owner, request);
    }
  }

  /** The player finishes the hand in its window or, if the window doesn't show it, on the casino's site. */
  #finishHand(window: Window): void {
    const hand = this.#bets.find(
      (bet) => bet.isAtCasino && (bet.window === null || bet.window === window || !bet.isSeen),
    );
    if (!hand) return;
    hand.isAtCasino = hand.isOpen = false;
    if (hand.window && hand.isSeen) this.#later(() => hand.window && this.#complete(hand, true, null));
  }

  #complete(bet: Bet, settled: boolean, leaseId: string | null = bet.leaseId): void {
    bet.isSeen = bet.window !== null;
    bet.isTold ||= settled;
    this.#track(this.#seeds.complete(bet.owner, leaseId, { id: bet.id, active: !settled, settled }));
  }

  #tell(bet: Bet, fate: 'not sent' | 'refused' | 'uncertain'): void {
    bet.isTold = fate !== 'uncertain';
    if (bet.isTold) bet.isOpen = false;
    this.#track(this.#seeds.fail(bet.owner, bet.leaseId, fate));
  }

  /** Plays the casino. A request may arrive late, and its answer may come later or never. */
  async #answer({ auth, operation, variables }: SeedExecuteRequest): Promise<unknown> {
    if (operation === 'UserSeedPair') return this.#exchange(() => ({ user: this.#userData(auth) }));
    const user = userOf(auth.accountKey);
    this.#check(!this.#rotating.has(user), `two seed changes for ${user} at once`);
    this.#rotating.add(user);
    return this.#exchange(() => this.#rotate(auth, variables.seed!)).finally(() =>
      this.#rotating.delete(user),
    );
  }

  #exchange(answer: () => unknown): Promise<unknown> {
    return new Promise((resolve, reject) => {
      this.#later(() => {
        const fault = this.#random();
        if (fault < 0.02) return reject(new Error('never arrived'));
        const data = answer();
        this.#later(() => (fault < 0.05 ? reject(new Error('lost')) : resolve({ data })));
      });
    });
  }

  #rotate(auth: SeedAccountAuth, seed: string): unknown {
    const user = userOf(auth.accountKey);
    const open = this.#bets.find((bet) => bet.user === user && bet.isOpen);
    this.#check(!open, `the seed of ${user} changed while ${open?.id} was open`);
    this.rotations += 1;
    this.#clientSeeds.set(user, seed);
    return { rotateSeedPair: { clientSeed: { user: this.#userData(auth) } } };
  }

  #userData({ accountKey }: SeedAccountAuth): unknown {
    const id = userOf(accountKey);
    return {
      id,
      activeClientSeed: { seed: this.#clientSeeds.get(id) ?? '' },
      activeServerSeed: { id: 'server' },
      activeCasinoBets: this.#bets
        .filter((bet) => bet.user === id && bet.isAtCasino)
        .map((bet) => ({ id: bet.id })),
    };
  }

  #compareLeases(): void {
    const held = new Set(
      this.#seeds.exportState().accounts.flatMap(({ leases }) => leases.map(({ leaseId }) => leaseId)),
    );
    for (const bet of this.#bets) {
      if (bet.isTold) this.#check(!held.has(bet.leaseId), `${bet.id} is settled but still has a lease`);
      // Without a window, an open hand needs no lease: the casino lists it.
      const needsLease = bet.isOpen && (bet.window !== null || !bet.isAtCasino);
      if (needsLease) this.#check(held.has(bet.leaseId), `${bet.id} may be open but has no lease`);
    }
  }

  #userOf(leaseId: string): string {
    const accounts = this.#seeds.exportState().accounts;
    const account = accounts.find(({ leases }) => leases.some((lease) => lease.leaseId === leaseId));
    return userOf(account?.key ?? '');
  }

  /** A refusal is a valid result. Only a missing answer is a fault. */
  #track(work: Promise<unknown>): void {
    this.#unanswered += 1;
    const end = () => {
      this.#unanswered -= 1;
    };
    work.then(end, end);
  }

  #later(event: () => void): () => void {
    this.#events.push(event);
    return () => {
      this.#events = this.#events.filter((other) => other !== event);
    };
  }

  #happen(): boolean {
    const event = this.#pick(this.#events);
    if (!event) return false;
    this.#events = this.#events.filter((other) => other !== event);
    event();
    return true;
  }

  #chance(share: number): boolean {
    return this.#random() < share;
  }

  #pick<T>(list: readonly T[]): T | undefined {
    return list[Math.floor(this.#random() * list.length)];
  }

  #check(holds: boolean, fault: string): void {
    if (!holds) this.#fault ??= new Error(`Run ${this.#run}: ${fault}`);
  }
}

function userOf(accountKey: string): string {
  return accountKey.split(':')[0]!;
}

/** The same number always gives the same run, so that a failed one can be repeated. */
function seededRandom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
}
