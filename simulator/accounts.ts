import { randomUUID } from 'node:crypto';
import { toText, toUnits, type Units } from './amount.ts';
import { CURRENCIES } from './currencies.ts';
import type { SeedPair } from './fair.ts';
import type { LedgerBet, OpenBet } from './ledger.ts';
import { Refusal } from './refusal.ts';

export interface AccountOptions {
  readonly name?: string;
  readonly token?: string;
  /** By currency code. Currencies without an entry begin at 0. */
  readonly balances?: Readonly<Record<string, number | string>>;
}

const START_BALANCES = { btc: 1, eth: 20, ltc: 100, usdt: 10_000, usdc: 10_000, doge: 50_000, eur: 5_000 };

/** The casino remembers this many identifiers of past bets, to refuse a bet that comes twice. */
const REMEMBERED_IDENTIFIERS = 10_000;

export class Account {
  readonly id = randomUUID();
  readonly name: string;
  /** The value of the site's cookie after signing in. */
  readonly session: string;
  readonly #balances = new Map<string, Units>();
  readonly #identifiers = new Set<string>();
  readonly #albums = new Map<string, Set<number>>();
  /** The open bets of crash and slide, by id. */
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

  /** The access token that the player's client sends with each request. */
  get token(): string {
    return this.#token;
  }

  /** Replaces the access token. The old one stops working. */
  renewToken(): void {
    this.#token = this.#secret() + this.#secret().slice(0, 32);
  }

  get seeds(): SeedPair {
    return this.#seeds;
  }

  /** The number of bets placed with these seeds. */
  get nonce(): number {
    return this.#nonce;
  }

  get openBets(): readonly OpenBet[] {
    return [...this.#openBets.values()];
  }

  /** Returns the ids of the cards that the player has collected in a game. The game may add to them. */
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

  /** Throws a refusal if the stake is above the balance. */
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

  /** Returns false if the account has already sent a bet with this identifier. */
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
