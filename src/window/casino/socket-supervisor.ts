import { type Clock, every, since, systemClock } from '../../common/clock.ts';
import type { AvailableBalanceUpdate, HouseBetDetail } from './live-feeds.ts';
import { PING_MS, type WebSocketService } from './web-socket-service.ts';

export interface SupervisorOptions {
  readonly createSocket: () => WebSocketService;
  readonly onHouseBet: (bet: HouseBetDetail) => void;
  readonly onBalance: (update: AvailableBalanceUpdate) => void;
  /** Balances may have changed without an event. */
  readonly onGap: () => void;
  readonly clock?: Clock;
}

/** A new connection is not checked before this time. */
const GRACE_MS = 12_000;
const WATCHDOG_MS = 2000;
const RECONNECT_MS = 500;
const RETRY_FAILED_MS = 1000;
const ANSWER_MS = 2000;
const SILENT_MS = 30_000;
/** How often each feed is checked, and after what silence it is subscribed again. */
const FEEDS = {
  houseBet: { everyMs: 5000, quietMs: 20_000, subscribe: 'subscribeToHouseBets' },
  balance: { everyMs: 10_000, quietMs: 20_000, subscribe: 'subscribeToAvailableBalances' },
} as const;

type Feed = keyof typeof FEEDS;

/** The connection also subscribes to a chat, but nobody reads its messages. */
const CHAT = `subscription Chat($chatId: String!) {
  chatMessages(chatId: $chatId) {
    id
    data { __typename }
    user { id name roles { name message } }
  }
}`;

/**
 * Keeps an account's live feeds running, because the casino's socket can go silent without closing. After
 * `stop`, no listener is called.
 */
export class SocketSupervisor {
  readonly #options: SupervisorOptions;
  readonly #clock: Clock;
  readonly #cancels: (() => void)[];
  readonly #heardAt: Record<Feed, number> = { houseBet: 0, balance: 0 };
  #socket: WebSocketService | null = null;
  #connectedAt = 0;
  /** When a connection was last begun or lost. */
  #changedAt = 0;
  #cancelNext: (() => void) | null = null;

  constructor(options: SupervisorOptions) {
    this.#options = options;
    this.#clock = options.clock ?? systemClock;
    this.#cancels = [
      every(WATCHDOG_MS, () => this.#watch(), this.#clock),
      ...(Object.keys(FEEDS) as Feed[]).map((feed) =>
        every(FEEDS[feed].everyMs, () => this.#renew(feed, FEEDS[feed].quietMs), this.#clock),
      ),
    ];
    this.#connect();
  }

  get isConnected(): boolean {
    return this.#socket?.IsConnected === true;
  }

  /** Whether the casino has answered the last ping or sent anything since. */
  get isAlive(): boolean {
    return this.isConnected && since(this.#socket!.heardAt, this.#clock) < PING_MS + ANSWER_MS;
  }

  stop(): void {
    for (const cancel of this.#cancels) cancel();
    this.#cancelNext?.();
    this.#release();
  }

  /** `begunAt`: the connection is not checked in the first seconds after this. */
  #connect(begunAt = this.#clock.now()): void {
    this.#release();
    this.#connectedAt = begunAt;
    this.#changedAt = this.#clock.now();
    this.#heardAt.houseBet = this.#heardAt.balance = this.#clock.now();

    const socket = this.#options.createSocket();
    this.#socket = socket;
    socket.on('houseBet', (bet) => {
      if (this.#hears(socket, 'houseBet')) this.#options.onHouseBet(bet);
    });
    socket.on('availableBalance', (update) => {
      if (update.currency && this.#hears(socket, 'balance')) this.#options.onBalance(update);
    });
    socket.on('balancesFollowed', () => {
      if (socket === this.#socket) this.#options.onGap();
    });
    socket.on('connectionLost', () => {
      if (socket !== this.#socket) return;
      // Bets get no numbers until the feeds are back. But the casino may close each new connection at once.
      const hasStood = since(this.#changedAt, this.#clock) >= GRACE_MS;
      this.#changedAt = this.#clock.now();
      // A new client, because the player may have a new access token. If it fails too, the next check replaces it.
      if (hasStood) this.#connect(this.#connectedAt);
    });
    socket.connectAsync('main', CHAT, true).catch(() => {
      if (socket === this.#socket) this.#after(RETRY_FAILED_MS, () => this.#connect());
    });
    // The feeds begin as soon as the casino has acknowledged the connection. Until then, bets get no numbers.
    socket.subscribeToHouseBets();
    socket.subscribeToAvailableBalances();
  }

  #hears(socket: WebSocketService, feed: Feed): boolean {
    if (socket !== this.#socket) return false;
    this.#heardAt[feed] = this.#clock.now();
    return true;
  }

  #watch(): void {
    if (since(this.#connectedAt, this.#clock) < GRACE_MS) return;
    if (!this.isConnected) return this.#after(RECONNECT_MS, () => this.isConnected || this.#connect());
    this.#renew('balance', SILENT_MS);
    this.#renew('houseBet', SILENT_MS);
  }

  #renew(feed: Feed, quietMs: number): void {
    if (!this.isConnected || since(this.#heardAt[feed], this.#clock) <= quietMs) return;
    this.#socket?.[FEEDS[feed].subscribe]();
  }

  /** Plans the next step of the connection, unless one is planned already. */
  #after(ms: number, step: () => void): void {
    this.#cancelNext ??= this.#clock.after(ms, () => {
      this.#cancelNext = null;
      step();
    });
  }

  #release(): void {
    const socket = this.#socket;
    this.#socket = null;
    if (!socket) return;
    socket.maxReconnectAttempts = 0;
    socket.disconnectAsync().catch(() => {});
  }
}
