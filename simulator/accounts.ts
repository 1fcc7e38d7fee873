import { randomUUID } from 'node:crypto';
import { toText, toUnits, type Units } from './amount.ts';
import { CURRENCIES } from './currencies.ts';
import type { SeedPair } from './fair.ts';
import type { LedgerBet, OpenBet } from './ledger.ts';
import { Refusal } from './refusal.ts';

export interface AccountOptions {
  readonly name?: string;
  readonly token?: string;
  /** By currency code; what is not named begins at 0. */
  readonly balances?: Readonly<Record<string, number | string>>;
}

const START_BALANCES = { btc: 1, eth: 20, ltc: 100, usdt: 10_000, usdc: 10_000, doge: 50_000, eur: 5_000 };

/** How many identifiers of past bets the casino remembers to refuse a bet that comes twice. */
const REMEMBERED_IDENTIFIERS = 10_000;

export class Account {
  readonly id = randomUUID();
  readonly name: string;
  /** What the site's cookie holds after signing in. */
  readonly session: string;
  readonly #balances = new Map<string, Units>();
  readonly #identifiers = new Set<string>();
  readonly #albums = new Map<string, Set<number>>();
  /** The bets that wait for the end of a round of crash or slide. */
  readonly liveBets = new Map<string, LedgerBet>();
  readonly #openBets = new Map<string, OpenBet>();
  readonly #secret: () => string;
  #token: string;
  #seeds: SeedPair;
  #nonce = 0;

  constructor(options: AccountOptions, place: number, secret: () => string) {
    this.name = options.name ?? (place === 0 ? 'player' : `player${place + 1}`);
    this.#token = options.token ?? secret() + secret().slice(0, 32);
    this.session = secret();
    this.#secret = secret;
    this.#seeds = this.#pair(secret().slice(0, 10));
    for (const currency of CURRENCIES) this.setBalance(currency, 0);
    for (const [currency, amount] of Object.entries(options.balances ?? START_BALANCES)) {
      this.setBalance(currency, amount);
    }
  }

  /** What the player's client shows with each request. */
  get token(): string {
    return this.#token;
  }

  /** The player has asked for another one, and the one before is worth nothing. */
  renewToken(): void {
    this.#token = this.#secret() + this.#secret().slice(0, 32);
  }

  get seeds(): SeedPair {
    return this.#seeds;
  }

  /** How many bets have been placed with these seeds. */
  get nonce(): number {
    return this.#nonce;
  }

  get openBets(): readonly OpenBet[] {
    return [...this.#openBets.values()];
  }

  /** What the player has gathered in a game. */
  album(game: string): Set<number> {
    const album = this.#albums.get(game) ?? new Set();
    this.#albums.set(game, album);
    return album;
  }

  /** Null: the bet has ended. */
  keepOpen(id: string, bet: OpenBet | null): void {
    if (bet) this.#openBets.set(id, bet);
    else this.#openBets.delete(id);
  }

  balance(currency: string): Units {
    return this.#balances.get(currency) ?? 0n;
  }

  /** The balance as an exact decimal text. */
  balanceText(currency: string): string {
    return toText(this.balance(currency));
  }

  setBalance(currency: string, amount: number | string): void {
    const units = toUnits(amount);
    if (units === null || units < 0n || !CURRENCIES.includes(currency)) {
      throw new Error(`No balance: ${amount} ${currency}`);
    }
    this.#balances.set(currency, units);
  }

  /** Whether the account has so much. */
  check(currency: string, stake: Units): void {
    if (stake > this.balance(currency)) {
      throw new Refusal('insufficientBalance', 'You do not have enough balance to do that.');
    }
  }

  move(currency: string, change: Units): void {
    this.#balances.set(currency, this.balance(currency) + change);
  }

  rotateSeeds(clientSeed: string): void {
    if (this.#openBets.size > 0) {
      throw new Refusal('activeBets', 'Finish your open bets before you change the seed.');
    }
    this.#seeds = this.#pair(clientSeed);
    this.#nonce = 0;
  }

  nextNonce(): number {
    return ++this.#nonce;
  }

  /** False: a bet with this identifier has been here already. */
  remember(identifier: string): boolean {
    if (this.#identifiers.has(identifier)) return false;
    this.#identifiers.add(identifier);
    if (this.#identifiers.size > REMEMBERED_IDENTIFIERS) {
      for (const oldest of this.#identifiers) {
        this.#identifiers.delete(oldest);
        break;
      }
    }
    return true;
  }

  #pair(clientSeed: string): SeedPair {
    return { serverSeedId: randomUUID(), serverSeed: this.#secret(), clientSeed };
  }
}
