import type { Page } from './page.ts';

export type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/** A field in which the player is typing. */
interface Draft {
  readonly field: Field;
  text: string;
  /** The value that counts until the player leaves the field. */
  readonly committed: string;
  /** The value that the last `change` event reported. */
  told: string;
  /** The value after the player's last key. */
  typed: string;
}

/** The part of a jsdom object that pages can't reach. */
interface Inside {
  isTrusted: boolean;
  _dispatch(event: Inside): boolean;
}

function insideOf(thing: object): Inside {
  const key = Object.getOwnPropertySymbols(thing).find(({ description }) => description === 'impl')!;
  return (thing as Record<symbol, Inside>)[key]!;
}

/** Shared by all windows. `at` is the window that has the keyboard. */
export interface Keyboard {
  at: Hand | null;
}

/**
 * Simulates the player's hand on the mouse and the keyboard. Its events are like those of a browser: they are
 * trusted, a field reports a change when the player leaves it, and only one window has the keyboard.
 */
export class Hand {
  readonly #page: Page;
  readonly #keyboard: Keyboard;
  #draft: Draft | null = null;

  constructor(page: Page, keyboard: Keyboard) {
    this.#page = page;
    this.#keyboard = keyboard;
    const hand = this;
    const { HTMLElement } = page.window;
    const { focus, blur } = HTMLElement.prototype;
    Object.assign(HTMLElement.prototype, {
      focus(this: HTMLElement) {
        if (this !== page.document.activeElement) hand.#leaveField();
        focus.call(this);
      },
      blur(this: HTMLElement) {
        if (this === page.document.activeElement) hand.#leaveField();
        blur.call(this);
      },
    });
    Object.assign(page.document, {
      hasFocus: () => keyboard.at === this,
      execCommand: (_: string, __: boolean, text: string) => this.#insert(text),
    });
  }

  /** Returns the value that counts. A half-typed text doesn't, unless the page has replaced it. */
  committed(field: Field): string {
    const isHalfTyped = this.#draft?.field === field && this.#draft.typed === field.value;
    return isHalfTyped ? this.#draft!.committed : field.value;
  }

  get isTyping(): boolean {
    return this.#draft !== null;
  }

  click(target: HTMLElement, detail = 1): void {
    const { document, window } = this.#page;
    this.#comeHere();
    const wanted = target.closest<HTMLElement>('button, input, select, textarea, [tabindex]');
    if (wanted) wanted.focus();
    else (document.activeElement as HTMLElement | null)?.blur();
    this.#tell(target, new window.MouseEvent('click', { ...PASSED_ON, detail }));
  }

  /** Replaces the text of a field, and keeps the focus there. */
  type(field: Field, text: string): void {
    this.click(field);
    const { value } = field;
    this.#draft ??= { field, text: '', committed: value, told: value, typed: value };
    this.#draft.text = '';
    if (text) for (const sign of text) this.#strike(sign);
    else this.#strike(null);
  }

  /** Continues a half-typed text. */
  typeOn(text: string): void {
    if (this.#draft) for (const sign of text) this.#strike(sign);
  }

  enter(): void {
    this.press('Enter');
    this.#tellChange();
  }

  /** Returns false if the page has used the key for something of its own. */
  press(key: string): boolean {
    const { document, window } = this.#page;
    this.#comeHere();
    const dialog = document.querySelector<HTMLDialogElement>('dialog[open]');
    const target = document.activeElement ?? document.body;
    const isFree = this.#tell(target, new window.KeyboardEvent('keydown', { ...PASSED_ON, key }));
    if (key === 'Escape' && isFree) dialog?.close();
    return isFree;
  }

  /** Chooses in a list, or moves a slider. */
  choose(field: Field, value: string): void {
    this.#comeHere();
    field.focus();
    field.value = value;
    this.#happen(field, 'input');
    this.#happen(field, 'change');
  }

  #comeHere(): void {
    const { at } = this.#keyboard;
    if (at === this) return;
    this.#keyboard.at = this;
    if (at && !at.#page.isGone) at.#goAway();
  }

  /** Called when another window gets the keyboard. The field reports its change and stays active. */
  #goAway(): void {
    this.#tellChange();
    const { activeElement } = this.#page.document;
    if (activeElement) this.#happen(activeElement, 'blur', { bubbles: false });
  }

  #strike(sign: string | null): void {
    const { field } = this.#draft!;
    const inputType = sign === null ? 'deleteContentBackward' : 'insertText';
    const { InputEvent } = this.#page.window;
    const isTaken = this.#tell(field, new InputEvent('beforeinput', { ...PASSED_ON, data: sign, inputType }));
    if (isTaken) this.#insert(sign ?? '');
  }

  #insert(text: string): void {
    if (!this.#draft) return;
    this.#draft.text += text;
    this.#draft.field.value = this.#draft.text;
    this.#draft.typed = this.#draft.field.value;
    this.#happen(this.#draft.field, 'input');
  }

  #leaveField(): void {
    this.#tellChange();
    this.#draft = null;
  }

  #tellChange(): void {
    if (!this.#draft) return;
    const { field, told } = this.#draft;
    if (field.value === told) return;
    this.#draft.told = field.value;
    this.#happen(field, 'change');
  }

  #happen(target: Element, type: string, how: EventInit = {}): void {
    this.#tell(target, new this.#page.window.Event(type, { bubbles: true, ...how }));
  }

  #tell(target: Element, event: Event): boolean {
    const inside = insideOf(event);
    inside.isTrusted = true;
    return insideOf(target)._dispatch(inside);
  }
}

const PASSED_ON = { bubbles: true, cancelable: true, composed: true } as const;
