import type { Field, Hand } from './hand.ts';
import type { Page } from './page.ts';

const CONTROLS = 'input, select, button';

/** Reads what a window shows its player. It is fast enough to do this for thousands of bets. */
export class Sight {
  readonly #page: Page;
  readonly #hand: Hand;
  readonly #parts = new Map<string, Element>();
  /** The controls that decide the next bet. Null: the page has changed, and they must be found again. */
  #controls: readonly HTMLInputElement[] | null = null;
  readonly #changes: MutationObserver;

  constructor(page: Page, hand: Hand) {
    this.#page = page;
    this.#hand = hand;
    this.#changes = new page.window.MutationObserver((changes) => this.#follow(changes));
    this.#changes.observe(page.document.body, { childList: true, subtree: true });
  }

  /** Finds an element, and remembers it: jsdom needs a lot of time for this. */
  part(selector: string): Element | null {
    const known = this.#parts.get(selector);
    if (known?.isConnected) return known;
    const found = this.#page.document.querySelector(selector);
    if (found) this.#parts.set(selector, found);
    return found;
  }

  /** Returns the value of a field. A half-typed text doesn't count. */
  text(selector: string): string {
    const field = this.part(selector);
    return field ? this.#hand.committed(field as Field) : '';
  }

  /** The state of the run. `missing`: the game has not loaded yet. */
  get state(): string {
    return this.part('.originals-layout')?.getAttribute('data-run') ?? 'missing';
  }

  get isAdvanced(): boolean {
    return this.part('[data-tab="advanced"]')?.classList.contains('active') ?? false;
  }

  /** Everything in the window that decides the next bet. The same picture must give the same bet. */
  get picture(): string {
    this.#follow(this.#changes.takeRecords());
    this.#controls ??= [
      ...this.#page.document.querySelectorAll<HTMLInputElement>(
        `.originals-stage :is(${CONTROLS}), .originals-controls :is(${CONTROLS})`,
      ),
    ].filter((control) => !control.closest('.dice-advanced-controls, .originals-tabs'));
    const shown = this.#controls.map((control) => {
      if (control.localName === 'button') {
        const isTarget = control.classList.contains('target');
        return `${isTarget} ${control.getAttribute('aria-pressed')} ${control.ariaLabel ?? control.textContent}`;
      }
      return ['checkbox', 'radio'].includes(control.type) ? control.checked : this.#hand.committed(control);
    });
    return JSON.stringify([this.#page.window.getAmountDisplayState(), ...shown]);
  }

  #follow(changes: readonly MutationRecord[]): void {
    if (!this.#controls) return;
    const nodes = changes.flatMap(({ addedNodes, removedNodes }) => [...addedNodes, ...removedNodes]);
    const isControl = (node: Node) =>
      node.nodeType === node.ELEMENT_NODE &&
      ((node as Element).matches(CONTROLS) || (node as Element).querySelector(CONTROLS) !== null);
    if (nodes.some(isControl)) this.#controls = null;
  }
}
