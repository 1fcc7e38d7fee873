import type { GraphqlBody } from '../../common/bridge.ts';
import { type Clock, systemClock } from '../../common/clock.ts';
import { asError } from '../../common/errors.ts';
import type { CurrencyConfig } from '../../common/money/currencies.ts';
import type { Wallet } from '../../common/money/wallet.ts';
import { dataOf } from '../../common/replies.ts';
import { Emitter } from '../../common/signal.ts';
import { readReply } from '../casino/check-page.ts';
import { tellStranger } from '../casino/stranger.ts';
import { applyBalanceUpdate, type BalanceEntry, type BalanceUpdate, getBalanceList } from './balances.ts';
import {
  type BalanceState,
  DEFAULT_BALANCE_STATE,
  isChoice,
  loadBalanceState,
  saveBalanceState,
} from './preferences.ts';
import {
  CURRENCY_CONFIGURATION,
  readCurrencyConfiguration,
  readUserBalances,
  USER_BALANCES,
} from './queries.ts';
import { convertTypedAmount } from './unit.ts';
import type { WalletVoice } from './voice.ts';

export interface WalletOptions {
  /** Sends a query with the account's login. Returns the text of the answer. */
  readonly query: (body: GraphqlBody) => Promise<string>;
  readonly balances: readonly BalanceEntry[];
  readonly currencyConfig: CurrencyConfig | null;
  /** The result of `accountOf`. Each account has its own choices. */
  readonly account?: string;
  /** Used if the player has not selected a currency yet. */
  readonly selectedCurrency?: string | undefined;
  readonly voice: WalletVoice;
  readonly page?: EventTarget;
  readonly storage?: Storage;
  readonly clock?: Clock;
}

/** A copy of the wallet for the console of the page. */
export interface WalletSnapshot extends Wallet {
  readonly balances: readonly Pick<BalanceEntry, 'available'>[];
}

const REFRESH_MS = 60_000;

/**
 * The balances of an account, and the player's choice of how amounts are shown. After `close`, late answers
 * change nothing.
 *
 * A typed amount keeps its value when the player selects another unit. So the owner of such an amount listens
 * to `unitChanged`, and converts the amount with the function that comes with the event. Null: there is no
 * rate for the new unit, and the amount must not be bet.
 */
export class PlayerWallet {
  /** Fires at every change, before the events of the page. */
  readonly changed = new Emitter();
  readonly unitChanged = new Emitter<(typed: number) => number | null>();
  readonly ratesChanged = new Emitter();

  #state: BalanceState;
  #balances: readonly BalanceEntry[];
  #currencyConfig: CurrencyConfig | null;
  /** The number of times that the casino was asked for the balances, and the question of the latest answer. */
  #asked = 0;
  #answered = 0;
  /** The last update of each currency, with `#asked` at that moment. An answer on its way may be older. */
  readonly #news = new Map<string, { readonly update: BalanceUpdate; readonly asked: number }>();
  #trouble: Error | null = null;
  #isClosed = false;
  #cancelRefresh = () => {};

  readonly #query: WalletOptions['query'];
  readonly #account: string;
  readonly #voice: WalletVoice;
  readonly #page: EventTarget;
  readonly #storage: Storage;
  readonly #clock: Clock;

  constructor(options: WalletOptions) {
    const { page = window, storage = localStorage, clock = systemClock } = options;
    this.#query = options.query;
    this.#account = options.account ?? '';
    this.#voice = options.voice;
    this.#balances = options.balances;
    this.#currencyConfig = options.currencyConfig;
    this.#page = page;
    this.#storage = storage;
    this.#clock = clock;
    const selectedCurrency = options.selectedCurrency || DEFAULT_BALANCE_STATE.selectedCurrency;
    this.#state = loadBalanceState(storage, { ...DEFAULT_BALANCE_STATE, selectedCurrency }, this.#account);
    page.addEventListener('storage', this.#followOtherWindows);
  }

  close(): void {
    this.#isClosed = true;
    this.#cancelRefresh();
    this.#page.removeEventListener('storage', this.#followOtherWindows);
  }

  get state(): BalanceState {
    return this.#state;
  }

  /** The wallet as the functions in `common/money` need it. */
  get view(): Wallet {
    const { selectedCurrency, displayFiat, fiatCurrency } = this.#state;
    return { selectedCurrency, displayFiat, fiatCurrency, currencyConfig: this.#currencyConfig };
  }

  get balances(): readonly BalanceEntry[] {
    return this.#balances;
  }

  /** False until the casino has sent the balances. */
  get isKnown(): boolean {
    return this.#answered > 0 || this.#balances.length > 0;
  }

  /** Why the last request for the balances failed. Null: it didn't fail. */
  get trouble(): Error | null {
    return this.#trouble;
  }

  /** The balances that the player wants to see, in the casino's order. */
  get rows() {
    return getBalanceList(this.#balances, this.view, this.#state.hideLowBalances);
  }

  snapshot(): WalletSnapshot {
    const balances = this.#balances.map(({ available }) => ({ available }));
    return structuredClone({ ...this.view, balances });
  }

  /** Saves the player's choice. It applies in all windows of the account. */
  choose(choice: Partial<BalanceState>): void {
    const next = { ...this.#state, ...choice };
    saveBalanceState(this.#storage, next, this.#account);
    this.#adopt(next, this.#voice.repeatsCurrency && choice.selectedCurrency !== undefined);
  }

  readonly #followOtherWindows = (event: Event) => {
    const { key } = event as StorageEvent;
    if (key !== null && !isChoice(key, this.#account)) return;
    this.#adopt(loadBalanceState(this.#storage, this.#state, this.#account));
  };

  #adopt(next: BalanceState, mustTellCurrency = false): void {
    const before = this.view;
    this.#state = next;
    const after = this.view;
    const isOtherCurrency = before.selectedCurrency !== after.selectedCurrency;
    const isOtherFiat =
      before.displayFiat !== after.displayFiat || before.fiatCurrency !== after.fiatCurrency;

    this.changed.emit();
    if (isOtherCurrency || isOtherFiat) {
      this.unitChanged.emit((typed) => convertTypedAmount(typed, before, after));
    }
    if (isOtherCurrency || mustTellCurrency) {
      this.#tell('vorn-currency-change', this.#voice.currencyDetail(after.selectedCurrency));
    }
    if (isOtherFiat) {
      const { displayFiat, fiatCurrency } = after;
      this.#tell('vorn-fiat-change', { displayFiat, fiatCurrency });
    }
  }

  applyBalanceUpdate(update: BalanceUpdate): void {
    if (this.#isClosed || !update.currency) return;
    const currency = update.currency.toLowerCase();
    this.#news.set(currency, { update, asked: this.#asked });
    this.#setBalances(applyBalanceUpdate(this.#balances, update), currency);
  }

  /** Asks the casino for balances and rates every minute, until the wallet is closed. */
  keepFresh(first: 'now' | 'later'): void {
    const refresh = () => {
      this.#cancelRefresh = this.#clock.after(REFRESH_MS, refresh);
      this.refresh();
    };
    this.#cancelRefresh();
    this.#cancelRefresh = this.#clock.after(first === 'now' ? 0 : REFRESH_MS, refresh);
  }

  /** Never fails. Without an answer, the old values stay, and `trouble` tells why the balances are old. */
  async refresh(): Promise<void> {
    this.#asked += 1;
    const question = this.#asked;
    const balances = await this.#ask(USER_BALANCES, (reply) => {
      const stranger = tellStranger(dataOf(reply).user, { userId: this.#account });
      if (stranger) throw new Error(stranger);
      return readUserBalances(reply);
    });
    if (this.#isClosed || question < this.#answered) return;
    this.#trouble = balances instanceof Error ? balances : null;
    if (balances instanceof Error) this.changed.emit();
    else {
      this.#answered = question;
      const news = [...this.#news.values()].filter(({ asked }) => asked >= question);
      const latest = news.reduce((list, { update }) => applyBalanceUpdate(list, update), balances);
      this.#setBalances(latest, this.#state.selectedCurrency);
    }

    const config = await this.#ask(CURRENCY_CONFIGURATION, readCurrencyConfiguration);
    if (this.#isClosed) return;
    const isAnswered = !(config instanceof Error);
    if (isAnswered) {
      this.#currencyConfig = config ?? this.#currencyConfig;
      this.changed.emit();
      this.ratesChanged.emit();
    }
    if (isAnswered || this.#voice.tellsEveryRefresh) this.#tell(this.#voice.ratesEvent);
  }

  async #ask<T>(query: GraphqlBody, read: (reply: unknown) => T): Promise<T | Error> {
    try {
      return read(readReply(await this.#query(query)));
    } catch (error) {
      return asError(error);
    }
  }

  #setBalances(balances: readonly BalanceEntry[], currency: string): void {
    this.#balances = balances;
    this.changed.emit();
    if (this.#voice.tellsBalances) this.#tell('vorn-balance-change', { currency });
  }

  #tell(name: string, detail?: unknown): void {
    this.#page.dispatchEvent(new CustomEvent(name, { detail }));
  }
}
