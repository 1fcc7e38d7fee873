import type { Clock } from '../../common/clock.ts';
import { asSentence, messageOf } from '../../common/errors.ts';
import type { SocketLike } from '../../common/graphql-ws.ts';
import { isRecord } from '../../common/json.ts';
import type { GameParams } from '../../common/session.ts';
import type { CopyRecord, SportsCopyStore } from '../../common/sports/copies.ts';
import { explain, needsPlayer } from '../casino/answer.ts';
import type { PlayerWallet } from '../wallet/player-wallet.ts';
import type { SportBetRecord } from './bets.ts';
import { CopyBooks, type KeptBooks } from './books.ts';
import { type Ask, SportsCasino } from './casino.ts';
import { Copier, type SportsSettings, type Tone } from './copier.ts';
import { type Connection, LiveBets } from './live-bets.ts';
import { OwnBets, summarize } from './own-bets.ts';
import { DEFAULTS, normalizeConfig, ruleAgainstSeen } from './rules.ts';
import {
  defaultSportsStake,
  isSameUnit,
  lesser,
  readSportsWallet,
  resolveSportsStake,
  type SportsWallet,
} from './stake.ts';
import { createSportsView, type SportsView } from './view.ts';

export interface SportsOptions {
  readonly root: HTMLElement;
  readonly params: Pick<GameParams, 'apiUrl' | 'userId' | 'userName' | 'accessToken'>;
  readonly wallet: PlayerWallet;
  readonly books: KeptBooks;
  readonly ask: Ask;
  readonly openSocket: () => SocketLike;
  readonly clock: Clock;
  readonly announceRunning: (running: boolean, acceptingNewBets: boolean) => void;
}

const NOT_REFRESHED = 'Sports history could not refresh. Existing copies have not been repeated.';
const MOST_SEEN = 50;
/** The screen is drawn at most this often, because the feed can bring fifty bets a second. */
const DRAW_MS = 250;
const POLL_MS = 10_000;
/** After a copy, the next question to the casino waits this long, so that it covers several copies. */
const AFTER_COPY_MS = 2000;

/** Connects the feed, the rules, the records and the screen of the sports window. */
export class SportsController {
  readonly #options: SportsOptions;
  readonly #books: CopyBooks;
  readonly #live: LiveBets;
  readonly #copier: Copier;
  readonly #ownBets: OwnBets;
  readonly #view: SportsView;
  readonly #leaveWallet: () => void;
  #settings: SportsSettings;
  /** The wallet that pays for copies. Stakes leave it at once, and only the casino's reports add money. */
  #purse: SportsWallet;
  /** The balance before the copy that is being placed. */
  #balanceBefore: number | null = null;
  #balances: PlayerWallet['balances'];
  /** The latest first. */
  #seen: readonly SportBetRecord[] = [];
  /** The warning about another player. Every message until the next start ends with it. */
  #warning = '';
  /** Whether the player was told that the live feed has failed. */
  #isLineTroubled = false;
  /** Whether the player was told that the history could not be refreshed. */
  #isHistoryOld = false;
  #isDisposed = false;
  /** Changes with each start and stop. The player may press Stop while a start still waits for the disk. */
  #turn = 0;
  #wasPlacing = false;
  #cancelDraw: (() => void) | null = null;
  #cancelPoll = () => {};
  #pollAt = Number.POSITIVE_INFINITY;

  /** Fails if the records can't be read: without them, nobody knows what was copied before. */
  static async open(options: SportsOptions): Promise<SportsController> {
    const { userName, accessToken } = options.params;
    if (!userName || !accessToken) throw new Error('Sports requires an active account.');
    return new SportsController(options, await options.books.begin());
  }

  private constructor(options: SportsOptions, store: SportsCopyStore) {
    const { root, params, wallet, books, ask, openSocket, clock } = options;
    this.#options = options;
    this.#books = new CopyBooks(books, store);
    this.#purse = readSportsWallet(wallet);
    this.#balances = wallet.balances;
    this.#settings = this.#readSaved();

    const casino = new SportsCasino(ask, params);
    casino.strangers.listen((why) => {
      this.#warning = why;
      if (this.#copier.isRunning) void this.stop();
    });
    this.#ownBets = new OwnBets(casino, this.#books);
    this.#live = new LiveBets({
      openSocket,
      get accessToken() {
        return params.accessToken;
      },
      clock,
      onBet: (bet) => this.#see(bet),
      onConnection: (connection) => this.#showConnection(connection),
      onTrouble: (message) => {
        this.#isLineTroubled = true;
        this.#murmur(message);
      },
    });
    this.#copier = new Copier({
      casino,
      books: this.#books,
      clock,
      player: params.userName,
      isConnected: () => this.#live.connection === 'connected',
      stakeOf: (typed) => {
        this.#balanceBefore = this.#purse.amount;
        return resolveSportsStake(typed, this.#purse);
      },
      onChange: () => this.#showRun(),
      onPlaced: (copy) => this.#count(copy),
      // If an error has stopped the copying, the result of the last copy must not hide it. A warning about
      // another player ends every message, so nothing hides it.
      say: (text, tone, needsPlayer) =>
        tone === 'error' || this.#warning
          ? this.#say(text, tone, needsPlayer)
          : this.#murmur(text, tone, needsPlayer),
    });
    this.#view = createSportsView({
      root,
      apiUrl: params.apiUrl,
      settings: this.#settings,
      onStart: (settings) => this.start(settings),
      onStop: () => this.stop(),
      onSettings: (settings) => this.changeSettings(settings),
      onRefresh: () => this.refresh(),
      onConnect: () => this.#live.connect(),
    });
    this.#leaveWallet = wallet.changed.listen(() => this.#followWallet());

    const unconfirmed = this.#books.records.filter(({ state }) => state === 'uncertain').length;
    if (unconfirmed > 0) {
      const copies = unconfirmed === 1 ? 'one copy was' : `${unconfirmed} copies were`;
      this.#say(
        `Nobody knows whether ${copies} placed. Check your bets on the casino’s site. No bet is copied twice.`,
        'warning',
      );
    }
    this.#live.connect();
    this.#showConnection(this.#live.connection);
    this.#draw();
    void this.#poll();
  }

  async start(typed: unknown): Promise<void> {
    if (this.#isDisposed) throw new Error('Sports is closed.');
    this.#copier.assertReady();
    if (this.#copier.isRunning) return;
    const settings = readSettings(typed);
    resolveSportsStake(settings.amount, this.#purse);
    const unit = this.#purse;
    const turn = ++this.#turn;
    // If the records can't be written, copying must fail now and not at the first bet.
    await this.#save(settings);
    if (this.#isDisposed || turn !== this.#turn || !isSameUnit(unit, this.#purse)) return;
    this.#warning = '';
    this.#say('Copying has started. Bets that match your rules are copied as they come.', 'info');
    this.#live.connect();
    this.#copier.run(settings);
  }

  async stop(): Promise<void> {
    this.#turn += 1;
    const ended = this.#copier.stop();
    this.#say(
      this.#copier.isPlacing
        ? 'Finishing the submitted bet request before stopping.'
        : 'Copying has stopped.',
      'info',
    );
    await ended;
  }

  /** Invalid rules stop the copying, because nobody knows what the player meant. */
  async changeSettings(typed: unknown): Promise<void> {
    if (this.#isDisposed) return;
    const { isRunning } = this.#copier;
    try {
      const settings = readSettings(typed);
      if (JSON.stringify(settings) === JSON.stringify(this.#settings)) return;
      if (isRunning) this.#copier.run(settings);
      await this.#save(settings);
    } catch (error) {
      void this.#copier.stop();
      throw isRunning ? new Error(`${asSentence(messageOf(error))} Copying has stopped.`) : error;
    } finally {
      this.#drawSoon();
    }
  }

  /** Asks the casino for the state of the player's own bets. */
  async refresh(): Promise<void> {
    try {
      const why = await this.#ownBets.refresh();
      if (why) this.#murmur(`${NOT_REFRESHED} ${explain(why)}`, 'warning', needsPlayer(why));
      else if (this.#isHistoryOld) this.#murmur('Sports history is up to date again.', 'info');
      this.#isHistoryOld = why !== null;
    } catch (error) {
      void this.#copier.stop();
      this.#say(messageOf(error), 'error');
    }
    this.#drawSoon();
  }

  dispose(): void {
    if (this.#isDisposed) return;
    this.#isDisposed = true;
    void this.#copier.stop();
    this.#leaveWallet();
    this.#cancelDraw?.();
    this.#cancelPoll();
    this.#live.close();
    this.#view.dispose();
  }

  #readSaved(): SportsSettings {
    const { saved } = this.#books;
    const given = isRecord(saved?.settings) ? saved.settings : {};
    const isSame =
      saved !== null &&
      isSameUnit({ ...this.#purse, ...saved, selectedCurrency: saved.currency }, this.#purse);
    const amount = isSame && Number(given.amount) > 0 ? Number(given.amount) : this.#usualAmount().amount;
    try {
      return { ...normalizeConfig(given), amount };
    } catch {
      return { ...DEFAULTS, amount };
    }
  }

  /** Without an exchange rate, the amount is 0, so that the player can't start. `why` tells him. */
  #usualAmount(): { readonly amount: number; readonly why: string } {
    try {
      return { amount: defaultSportsStake(this.#purse), why: '' };
    } catch (error) {
      return { amount: 0, why: messageOf(error) };
    }
  }

  async #save(settings: SportsSettings): Promise<void> {
    this.#settings = settings;
    const { selectedCurrency, displayFiat, fiatCurrency } = this.#purse;
    await this.#books.saveSettings({
      settings: { ...settings },
      currency: selectedCurrency,
      displayFiat,
      fiatCurrency,
    });
  }

  #see(bet: SportBetRecord): void {
    this.#seen = [bet, ...this.#seen.slice(0, MOST_SEEN - 1)];
    this.#copier.consider(bet);
    this.#drawSoon();
  }

  #count({ amount, currency }: CopyRecord): void {
    if (currency !== this.#purse.selectedCurrency || this.#balanceBefore === null) return;
    // The casino may have reported the new balance already. The stake must not be subtracted twice.
    const left = Math.max(0, this.#balanceBefore - amount);
    this.#purse = { ...this.#purse, amount: lesser(this.#purse.amount, left) };
  }

  #followWallet(): void {
    const before = this.#purse;
    const now = readSportsWallet(this.#options.wallet);
    const isTold = this.#balances !== this.#options.wallet.balances;
    this.#balances = this.#options.wallet.balances;
    const isSame = isSameUnit(now, before);
    this.#purse = isTold || !isSame ? now : { ...now, amount: lesser(now.amount, before.amount) };
    this.#drawSoon();
    if (isSame && this.#settings.amount > 0) return;
    const { amount, why } = this.#usualAmount();
    // In another unit, the typed amount would be another stake.
    if (!isSame) {
      this.#view.setWallet(now);
      const ended = this.#copier.stop();
      const reason = why && ` ${why}`;
      const news = `Wallet changed.${reason} Review the Bet Amount, then press Start.`;
      this.#say(news, 'warning');
      // The result of the last copy would hide it.
      void ended.then(() => this.#murmur(news));
    }
    if (amount !== this.#settings.amount) this.#offerAmount(amount);
  }

  #offerAmount(amount: number): void {
    this.#view.setAmount(amount);
    this.#save({ ...this.#settings, amount }).catch((error) => this.#say(messageOf(error), 'error'));
  }

  async #poll(): Promise<void> {
    await this.refresh();
    this.#pollIn(POLL_MS);
  }

  /** Plans the next poll, unless an earlier one is planned. */
  #pollIn(ms: number): void {
    const { clock } = this.#options;
    const at = clock.now() + ms;
    if (this.#isDisposed || at >= this.#pollAt) return;
    this.#pollAt = at;
    this.#cancelPoll();
    this.#cancelPoll = clock.after(ms, () => {
      this.#pollAt = Number.POSITIVE_INFINITY;
      void this.#poll();
    });
  }

  #showRun(): void {
    const { isRunning, isPlacing } = this.#copier;
    this.#view.setRunning(isRunning, { finishing: isPlacing && !isRunning });
    this.#options.announceRunning(isRunning || isPlacing, isRunning);
    if (this.#wasPlacing && !isPlacing) this.#pollIn(AFTER_COPY_MS);
    this.#wasPlacing = isPlacing;
    this.#drawSoon();
  }

  #showConnection(connection: Connection): void {
    this.#view.setConnection(connection);
    const { isRunning } = this.#copier;
    if (connection === 'connected') {
      if (isRunning) this.#murmur('Live activity is back. Copying goes on.', 'info');
      else if (this.#isLineTroubled) this.#murmur('Live activity is back.', 'info');
      this.#isLineTroubled = false;
    } else if (isRunning && connection !== 'offline') {
      this.#murmur('Live activity is reconnecting. New copies wait for the connection.');
    }
  }

  #say(text: string, tone: Tone, needsPlayer = false): void {
    if (this.#warning) this.#view.setStatus(`${asSentence(text)} ${this.#warning}`, 'error', true);
    else this.#view.setStatus(text, tone, needsPlayer);
  }

  /** Shows a message from the background. It never replaces an error, which may be about money. */
  #murmur(text: string, tone: Tone = 'warning', needsPlayer = false): void {
    if (this.#view.tone !== 'error') this.#say(text, tone, needsPlayer);
  }

  #drawSoon(): void {
    if (this.#isDisposed) return;
    this.#cancelDraw ??= this.#options.clock.after(DRAW_MS, () => this.#draw());
  }

  #draw(): void {
    this.#cancelDraw = null;
    const { records } = this.#books;
    this.#view.setWallet(this.#purse);
    this.#view.setSummary(summarize(records, this.#copier.sessionId, this.#purse.selectedCurrency));
    const feed = this.#seen.map((bet) => {
      const standing = this.#copier.standingOf(bet) ?? ruleAgainstSeen(bet, this.#settings);
      return { ...bet, standing: standing ?? ('eligible' as const) };
    });
    this.#view.setBets(feed, this.#ownBets.lists);
  }
}

/** Reads the player's settings. Fails with a text for the player. */
function readSettings(typed: unknown): SportsSettings {
  const amount = isRecord(typed) ? Number(typed.amount) : Number.NaN;
  if (!(amount > 0 && Number.isFinite(amount))) throw new Error('Enter a positive Bet Amount.');
  return { ...normalizeConfig(typed), amount };
}
