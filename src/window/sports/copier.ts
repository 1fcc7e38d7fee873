import { type Clock, since } from '../../common/clock.ts';
import { asSentence } from '../../common/errors.ts';
import type { MoneyQuote } from '../../common/money/stake.ts';
import { RecentMap } from '../../common/recent.ts';
import type { CopyRecord } from '../../common/sports/copies.ts';
import { explain, needsPlayer } from '../casino/answer.ts';
import { reservationKeys, type SportBetRecord } from './bets.ts';
import type { CopyBooks } from './books.ts';
import type { SportsCasino } from './casino.ts';
import { SportsFailure } from './failure.ts';
import { BooksBehind, type CopyEnd, placeCopy } from './place-copy.ts';
import { type Reason, ruleAgainst, type SportsCopySettings } from './rules.ts';

export interface SportsSettings extends SportsCopySettings {
  /** The stake of each copy, in the player's display unit. */
  readonly amount: number;
}

export type Tone = 'info' | 'success' | 'warning' | 'error';

/** Shows a message. `needsPlayer`: he must do something on the casino's site, so the button to it appears. */
export type Say = (text: string, tone: Tone, needsPlayer?: boolean) => void;

export interface CopierOptions {
  readonly casino: Pick<SportsCasino, 'lookup' | 'place'>;
  readonly books: CopyBooks;
  readonly clock: Clock;
  readonly player: string;
  /** Whether the live feed is connected. Otherwise nobody knows what has changed, and no copy is placed. */
  readonly isConnected: () => boolean;
  /** Converts the typed amount to a stake that the balance covers. Fails with a text for the player. */
  readonly stakeOf: (typed: number) => MoneyQuote;
  /** Called when the casino has accepted a copy. */
  readonly onPlaced: (copy: CopyRecord) => void;
  /** Called when copying starts, stops or finishes, and after each copy. */
  readonly onChange: () => void;
  readonly say: Say;
}

/** What the player has told the copier to do. A new order replaces the last one and drops its waiting bets. */
interface Order {
  readonly settings: SportsSettings;
  readonly ended: AbortController;
}

/** A bet from the feed that may be copied. */
interface Candidate {
  readonly bet: SportBetRecord;
  readonly order: Order;
  /** The keys that this candidate blocks for all others. */
  readonly keys: Set<string>;
}

/** What has become of a bet from the feed. Null: nothing yet. */
export type CopyStanding = 'own' | 'next' | 'copied' | 'uncertain' | 'reserved' | Reason | null;

const MOST_WAITING = 32;
const STOPPED = 'Copying has stopped.';
const REMEMBERED_REFUSALS = 100;
/** After a refusal, the next bet waits this long. The casino may refuse all bets, or ask us to slow down. */
const REST_MS = 1000;

/** Copies bets of other players, one at a time and none of them twice. */
export class Copier {
  /** Different each time the window is opened. */
  readonly sessionId = `${Date.now()}-${crypto.randomUUID().slice(0, 8)}`;
  readonly #options: CopierOptions;
  #order: Order | null = null;
  readonly #queue: Candidate[] = [];
  readonly #claimed = new Set<string>();
  #isWorking = false;
  #placing: Promise<boolean> | null = null;
  #copies = 0;
  /** Why bets were not copied after their look-up, although they matched the rules in the feed. */
  readonly #refused = new RecentMap<string, Reason>(REMEMBERED_REFUSALS);
  #restsSince = Number.NEGATIVE_INFINITY;
  /** Set when the result of a copy could not be saved. Nothing is copied until the window is reopened. */
  #trouble: Error | null = null;

  constructor(options: CopierOptions) {
    this.#options = options;
  }

  get isRunning(): boolean {
    return this.#order !== null;
  }

  /** Whether a copy is being placed and its result is not known yet. */
  get isPlacing(): boolean {
    return this.#placing !== null;
  }

  standingOf(bet: SportBetRecord): CopyStanding {
    if (this.#isOwn(bet)) return 'own';
    const source = sourceOf(bet);
    const copy = this.#options.books.copyOf(source);
    if (copy)
      return copy.state === 'submitting' ? 'next' : copy.state === 'uncertain' ? 'uncertain' : 'copied';
    const keys = reservationKeys(bet);
    if (keys.some((key) => this.#options.books.isReserved(key))) return 'reserved';
    if (this.#claimed.has(keys[0] ?? '')) return 'next';
    return this.#refused.get(source) ?? null;
  }

  /** Fails if nothing can be copied now. */
  assertReady(): void {
    if (this.#trouble) throw this.#trouble;
    if (this.#placing) throw new Error('The last copy request is still finishing.');
  }

  /** Copies by these rules from now on. Drops the bets that wait under earlier rules. */
  run(settings: SportsSettings): void {
    this.#turn({ settings, ended: new AbortController() });
  }

  /** Starts no new copy, and waits for the result of the current one. */
  async stop(): Promise<void> {
    this.#turn(null);
    await this.#placing;
  }

  /** Called for each bet in the feed. */
  consider(bet: SportBetRecord): void {
    const order = this.#order;
    if (!order || this.#queue.length >= MOST_WAITING || ruleAgainst(bet, order.settings)) return;
    if (this.#isOwn(bet)) return;
    const candidate: Candidate = { bet, order, keys: new Set() };
    if (!this.#claim(candidate, bet)) return;
    this.#queue.push(candidate);
    void this.#work();
  }

  /** The feed also shows the player's own bets, including the copies. */
  #isOwn({ user }: SportBetRecord): boolean {
    return user.toLowerCase() === this.#options.player.toLowerCase();
  }

  #turn(order: Order | null): void {
    this.#order?.ended.abort();
    this.#order = order;
    for (const candidate of this.#queue.splice(0)) this.#free(candidate);
    this.#options.onChange();
  }

  /** Blocks the keys of a bet. Returns false if the bet or its selections are or were copied already. */
  #claim({ keys }: Candidate, bet: SportBetRecord): boolean {
    const wanted = reservationKeys(bet).filter((key) => !keys.has(key));
    if (wanted.some((key) => this.#claimed.has(key) || this.#options.books.isReserved(key))) return false;
    for (const key of wanted) {
      this.#claimed.add(key);
      keys.add(key);
    }
    return keys.size > 0;
  }

  #free({ keys }: Candidate): void {
    for (const key of keys) this.#claimed.delete(key);
  }

  async #work(): Promise<void> {
    if (this.#isWorking) return;
    this.#isWorking = true;
    try {
      for (let candidate = this.#queue.shift(); candidate; candidate = this.#queue.shift()) {
        await this.#copy(candidate)
          .catch((error) => candidate.order === this.#order && this.#report(error))
          .finally(() => this.#free(candidate));
      }
    } finally {
      this.#isWorking = false;
    }
  }

  async #copy(candidate: Candidate): Promise<void> {
    const { settings, ended } = candidate.order;
    const { clock } = this.#options;
    const restMs = REST_MS - since(this.#restsSince, clock);
    await pause(Math.max(settings.delaySeconds * 1000, restMs), clock, ended.signal);
    while (await this.#attempt(candidate));
  }

  /**
   * Looks up a bet and copies it if the rules still allow it. Returns true if the request could not be sent
   * in time. Then the caller tries again with a new look-up, because the odds may have changed.
   */
  async #attempt(candidate: Candidate): Promise<boolean> {
    const { bet, order } = candidate;
    const { casino, isConnected, stakeOf } = this.#options;
    const isWanted = () => order === this.#order && isConnected();

    if (!isWanted()) return false;
    const now = await casino.lookup(bet);
    const reason = ruleAgainst(now, order.settings);
    if (reason) this.#refused.set(sourceOf(bet), reason);
    if (reason || !isWanted() || !this.#claim(candidate, now)) return false;
    const quote = stakeOf(order.settings.amount);
    this.#placing = this.#place(this.#write(candidate, quote), now, isWanted).finally(() => {
      this.#placing = null;
      this.#options.onChange();
    });
    this.#options.onChange();
    return this.#placing;
  }

  #write({ bet, keys }: Candidate, quote: MoneyQuote): CopyRecord {
    return {
      key: `${this.sessionId}:${++this.#copies}`,
      id: null,
      source: sourceOf(bet),
      event: bet.event,
      keys: [...keys],
      amount: quote.amountNumber,
      currency: quote.currency,
      state: 'submitting',
      createdAt: new Date(this.#options.clock.now()).toISOString(),
      sessionId: this.sessionId,
    };
  }

  /** Returns true if the request could not be sent in time. */
  async #place(copy: CopyRecord, bet: SportBetRecord, isWanted: () => boolean): Promise<boolean> {
    const { casino, books } = this.#options;
    try {
      const end = await placeCopy({ casino, books, isWanted }, copy, bet);
      const wasHeld = end?.fate === 'not sent' && end.failure?.wasHeld === true;
      if (wasHeld && this.isRunning) return true;
      if (end?.fate === 'refused') this.#refused.set(copy.source, 'refused');
      this.#tell(wasHeld ? null : end);
    } catch (error) {
      if (error instanceof BooksBehind) {
        this.#tell(error.end);
        this.#trouble = error;
      }
      this.#halt(error);
    }
    return false;
  }

  /** `end`: null if there is nothing to tell about the copy. */
  #tell(end: CopyEnd | null): void {
    const { say, onPlaced } = this.#options;
    if (end?.fate === 'answered') {
      onPlaced(end.copy);
      this.#say('Bet copied. Its result will update when the event settles.', 'success');
    } else if (end?.fate === 'uncertain') {
      this.#turn(null);
      say(
        `${STOPPED} ${asSentence(end.failure.message)} This bet may have been placed, so it is never copied again.`,
        'error',
      );
    } else if (end?.failure) this.#report(end.failure);
    else if (!this.isRunning) this.#say('', 'info');
  }

  /** After Stop, the end of the last copy is the last message. So it also says that copying has stopped. */
  #say(text: string, tone: Tone): void {
    this.#options.say(this.isRunning ? text : `${text} ${STOPPED}`.trim(), tone);
  }

  /** Copying only goes on if the failure concerns no other bet. */
  #report(error: unknown): void {
    if (!(error instanceof SportsFailure) || error.fate === 'uncertain') this.#halt(error);
    else if (error.concernsAll) this.#halt(error, 'warning');
    else {
      this.#restsSince = this.#options.clock.now();
      this.#say(`${asSentence(error.message)} This bet was not copied.`, 'warning');
    }
  }

  #halt(error: unknown, tone: Tone = 'error'): void {
    this.#turn(null);
    const text = explain(error) || 'Sports could not prepare this selection.';
    const isForSite = error instanceof SportsFailure ? error.needsPlayer : needsPlayer(error);
    this.#options.say(`${asSentence(text)} ${STOPPED}`, tone, isForSite);
  }
}

function sourceOf({ iid, id }: SportBetRecord): string {
  return iid || id;
}

/** Resolves early when the order ends. */
function pause(ms: number, clock: Clock, ended: AbortSignal): Promise<void> {
  if (ms <= 0 || ended.aborted) return Promise.resolve();
  return new Promise((resolve) => {
    const end = () => {
      cancel();
      ended.removeEventListener('abort', end);
      resolve();
    };
    const cancel = clock.after(ms, end);
    ended.addEventListener('abort', end);
  });
}
