import type { Field, Hand } from './hand.ts';
import type { Page } from './page.ts';

const CONTROLS = 'input, select, button';

/** What a window shows its player, read so that thousands of bets can be compared with it. */
export class Sight {
  readonly #page: Page;
  readonly #hand: Hand;
  readonly #parts = new Map<string, Element>();
  /** Those by which the next bet is chosen; null when there may be others by now. */
  #controls: readonly HTMLInputElement[] | null = null;
  readonly #changes: MutationObserver;

  constructor(page: Page, hand: Hand) {
    this.#page = page;
    this.#hand = hand;
    this.#changes = new page.window.MutationObserver((changes) => this.#follow(changes));
    this.#changes.observe(page.document.body, { childList: true, subtree: true });
  }

  /** jsdom takes its time to find an element. */
  part(selector: string): Element | null {
    const known = this.#parts.get(selector);
    if (known?.isConnected) return known;
    const found = this.#page.document.querySelector(selector);
    if (found) this.#parts.set(selector, found);
    return found;
  }

  /** What a field stands for; a half-typed text counts for nothing yet. */
  text(selector: string): string {
    const field = this.part(selector);
    return field ? this.#hand.committed(field as Field) : '';
  }

  /** `missing` before there is a game. */
  get state(): string {
    return this.part('.originals-layout')?.getAttribute('data-run') ?? 'missing';
  }

  get isAdvanced(): boolean {
    return this.part('[data-tab="advanced"]')?.classList.contains('active') ?? false;
  }

  /** All that tells the player how his next bet will be: the same picture, the same bet. */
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
