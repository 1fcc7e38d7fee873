import type { Account } from '../../simulator/accounts.ts';
import { pick } from './chance.ts';
import { Hand, type Keyboard } from './hand.ts';
import type { Page } from './page.ts';

const PAUSES = ['50', '100', '300', '1000'];

/** Simulates the player in the home window. */
export class Home {
  readonly #page: Page;
  readonly #hand: Hand;
  readonly #chance: () => number;

  constructor(page: Page, keyboard: Keyboard, chance: () => number) {
    this.#page = page;
    this.#hand = new Hand(page, keyboard);
    this.#chance = chance;
  }

  get isSignedIn(): boolean {
    return this.#find('.game-card').length > 0;
  }

  /** Uses the saved profile if there is one. */
  signIn({ name, token }: Account): void {
    if (this.#press('.profile-bubble', name)) return;
    this.#press('.profile-bubble.add');
    this.#hand.choose(this.#page.document.querySelector<HTMLInputElement>('#apiKey')!, token);
    this.#press('#loginButton');
  }

  openGame(cardId: string): void {
    this.#press(`.game-card[data-game="${cardId}"]`);
  }

  /** Does something at random that affects game windows, now or later. Returns what it was. */
  fiddle(): string {
    const deeds = [
      () => this.#press('.switch-account') && 'switches the account',
      () => this.#use('.balance-item:not(.empty)'),
      () => this.#use('.balance-toggle input'),
      () => this.#prepareChallenge() && 'prepares a challenge',
      () => this.#setPause(pick(PAUSES, this.#chance)),
    ];
    return pick(deeds, this.#chance)() || '';
  }

  /** Turns the playing of challenges on or off. Returns true if this has just turned it on. */
  playChallenges(isOn: boolean): boolean {
    this.#press('[aria-controls="challengesSection"]');
    const [play] = this.#find<HTMLInputElement>('.challenges-auto-option input');
    if (!play || play.checked === isOn) return false;
    this.#hand.click(play);
    if (this.#chance() < 0.3) this.#press('.challenges-post-option input');
    return isOn;
  }

  #prepareChallenge(): boolean {
    this.#press('[aria-controls="challengesSection"]');
    return this.#press('.challenge-prepare:enabled');
  }

  #setPause(ms: string): string {
    this.#press('[aria-label="Settings"]');
    this.#hand.type(this.#page.document.querySelector<HTMLInputElement>('#settingsBetInterval')!, ms);
    this.#press('#settingsSave');
    return `a pause of ${ms} ms`;
  }

  /** Clicks a random one of these elements, and returns its label. */
  #use(selector: string): string {
    const target = pick(this.#find(selector), this.#chance);
    if (target) this.#hand.click(target);
    return target?.closest('label, button')?.textContent ?? '';
  }

  #press(selector: string, text = ''): boolean {
    const target = this.#find(selector).find(({ textContent }) => textContent!.includes(text));
    if (target) this.#hand.click(target);
    return target !== undefined;
  }

  #find<E extends HTMLElement>(selector: string): readonly E[] {
    return [...this.#page.document.querySelectorAll<E>(selector)];
  }
}
