import { asSentence } from '../../../../common/errors.ts';
import type { Desk } from '../desk.ts';
import { type Hand, type HandGame, type HandPlay, Unconfirmed } from './hand-game.ts';
import type { Terms } from './run.ts';
import type { Seat } from './seat.ts';

const RECHECK_MS = 5000;
const NONE_OPEN =
  'You have no open bet in this game now. Check your bets on the casino’s site to see how the last one ended. You can start again.';
const ANOTHER_OPEN = 'You have another open hand in this game, which this window cannot continue.';
const ADVICE = 'Finish any open hand on the casino’s site, then you can start again.';

export interface OpenHand<Choices, State> extends Hand<Choices, State> {
  /** The player's rules when the hand was opened. Null: an earlier window opened it. */
  readonly terms: Terms | null;
  /**
   * A run that resumes this hand ends with it: an earlier window, a challenge or a script has played it, or the
   * game never resumes runs.
   */
  readonly endsResumedRun: boolean;
}

/** A hand that the casino has not opened yet. */
export type NewHand<Choices> = Omit<OpenHand<Choices, never>, 'id' | 'state'>;

export interface KnownHandOptions<Choices, State> {
  readonly game: Pick<HandGame<Choices, State, never>, 'unconfirmed'>;
  readonly play: Pick<HandPlay<Choices, State, never>, 'leftOpen' | 'doubt' | 'show'>;
  readonly seat: Seat;
  readonly clock: Desk['clock'];
  /** Tells the player about the hand. This ends the run. */
  readonly tell: (why: string, tone?: 'error') => void;
  readonly changed: () => void;
}

/** What this window knows about the open hand of its game. While nobody knows how it stands, nothing is sent. */
export class KnownHand<Choices, State> {
  readonly #options: KnownHandOptions<Choices, State>;
  #now: OpenHand<Choices, State> | 'in doubt' | null = null;

  constructor(options: KnownHandOptions<Choices, State>) {
    this.#options = options;
  }

  /** Null: no hand is open, or nobody knows how the last one stands. */
  get hand(): OpenHand<Choices, State> | null {
    return this.#now === 'in doubt' ? null : this.#now;
  }

  set hand(hand: OpenHand<Choices, State> | null) {
    this.#now = hand;
  }

  get isInDoubt(): boolean {
    return this.#now === 'in doubt';
  }

  /**
   * Makes sure that the next step would play this hand. False: it would not, and the hand is given up. Null:
   * the casino doesn't say.
   */
  async confirm({ id }: { readonly id: string }): Promise<boolean | null> {
    const found = await this.#options.seat.find(id);
    if (found === 'none') this.#giveUp(NONE_OPEN);
    if (found === 'another') this.beginDoubt(ANOTHER_OPEN);
    return found === 'unknown' ? null : found === 'ours';
  }

  /** Takes over the hand that an earlier window has left open. */
  async inherit(): Promise<void> {
    const { play, seat, tell } = this.#options;
    const left = play.leftOpen?.();
    if (!left) return;
    if (left === 'unknown') {
      if (await seat.isEmpty()) return this.#giveUp(NONE_OPEN);
      return this.beginDoubt('A hand was open when its window closed.');
    }
    this.#now = { ...left, terms: null, endsResumedRun: true };
    play.show(left.state);
    const isOpen = await this.confirm(left).catch(() => null);
    if (isOpen) tell('A hand is still open. Finish it before starting another.');
    if (isOpen === null) tell('A hand may still be open. Finish it before starting another.');
  }

  /** Locks the game until the casino lists no open bet of it, or the player says that the hand is settled. */
  beginDoubt(why: string, error?: unknown): void {
    const { game, play, tell, changed } = this.#options;
    const text = game.unconfirmed ? `${game.unconfirmed} ${why}` : `${asSentence(why)} ${ADVICE}`;
    this.#now = 'in doubt';
    tell(error instanceof Unconfirmed ? error.message : text, 'error');
    play.doubt?.(() => this.#endDoubt('You can start again.'));
    changed();
    this.#recheckSoon();
  }

  #recheckSoon(): void {
    const { clock, seat } = this.#options;
    clock.after(RECHECK_MS, async () => {
      if (!this.isInDoubt) return;
      if (await seat.isEmpty()) this.#endDoubt(NONE_OPEN);
      else this.#recheckSoon();
    });
  }

  #endDoubt(why: string): void {
    if (!this.isInDoubt) return;
    this.#options.play.doubt?.(null);
    this.#giveUp(why);
  }

  #giveUp(why: string): void {
    const { play, tell, changed } = this.#options;
    this.#now = null;
    play.show(null);
    tell(why);
    changed();
  }
}
