import { element, setText } from './dom.ts';
import { plainCharacters, plainNumber } from './plain-number.ts';

/** What a field stands for while the player is in it, and whether he has typed there. */
interface Draft {
  readonly text: string;
  readonly isTyped: boolean;
}

type Control = HTMLInputElement | HTMLSelectElement;

const drafts = new WeakMap<Control, Draft>();
const refusals = new WeakMap<Control, HTMLElement>();
let typedLast: HTMLInputElement | null = null;

/** Who presses a button by voice, or with a screen reader, has not left the field before. */
function commitTyped({ target, isTrusted }: Event): void {
  const isPressed = isTrusted && (target as Element).closest('button') !== null;
  if (!isPressed || !typedLast || !drafts.get(typedLast)?.isTyped) return;
  typedLast.dispatchEvent(new Event('change', { bubbles: true }));
}

/**
 * Gives a field to the player while he types in it: what he types counts when he presses Enter or leaves the
 * field, never half-typed, and nothing is written below his hands.
 */
export function followTyping(input: HTMLInputElement): void {
  // The same listener for all fields: the page keeps one.
  document.addEventListener('click', commitTyped, true);
  input.addEventListener('beforeinput', () => {
    drafts.set(input, { text: typedText(input), isTyped: true });
    typedLast = input;
  });
  // Who looks at another window has not left the field, though the browser tells a change and a blur then.
  const isOnlyAway = () => document.activeElement === input && !document.hasFocus();
  input.addEventListener('change', (event) => {
    if (event.isTrusted && isOnlyAway()) event.stopImmediatePropagation();
    else drafts.delete(input);
  });
  input.addEventListener('blur', () => {
    const draft = drafts.get(input);
    if (draft?.isTyped && isOnlyAway()) return;
    drafts.delete(input);
    // A field that complains of what was typed before wants to hear that the old value is meant.
    const isConfirmed = draft?.isTyped && input.ariaInvalid === 'true';
    if (!draft || (draft.text === shownText(input) && !isConfirmed)) return;
    // The browser tells no change to what stood there before, though another value was written meanwhile.
    if (draft.isTyped) input.dispatchEvent(new Event('change', { bubbles: true }));
    else input.value = draft.text;
  });
  input.addEventListener('keydown', ({ key, isComposing }) => {
    if (key === 'Enter' && !isComposing) input.blur();
  });
}

/**
 * The same for a field that holds a number: "0,5" becomes "0.5" as he types it, on whatever keyboard. `currency`: that of
 * an amount.
 */
export function followNumber(input: HTMLInputElement, currency?: () => string): void {
  followTyping(input);
  // Who scrolls the page does not mean the number below the pointer.
  input.addEventListener('wheel', (event) => input.matches(':focus') && event.preventDefault());
  input.addEventListener('beforeinput', (event) => {
    if (!event.data || event.isComposing || /^[-+\de]$/i.test(event.data)) return;
    event.preventDefault();
    insertNumber(input, event.data, currency?.());
  });
  // What was composed stands there already, without the signs that a number field drops.
  input.addEventListener('compositionend', ({ data }) => {
    const kept = data.normalize('NFKC').replace(/[^\d.]/g, '');
    if (!kept) insertNumber(input, data, currency?.());
    else if (kept !== plainCharacters(data)) insert(NO_NUMBER);
  });
}

/** In the midst of a field it makes a text that is refused, where the rest alone would be another number. */
const NO_NUMBER = '-';

function insertNumber(input: HTMLInputElement, text: string, currency: string | undefined): void {
  const isKey = text.length === 1;
  const plain = isKey ? plainCharacters(text).replace(',', '.') : plainNumber(text, { currency });
  const before = input.value;
  insert(plain ?? text.replace(/\D+/g, NO_NUMBER));
  // A number field drops a second point: "1.000.000" would be 1.
  if (plain === '.' && before.includes('.') && input.value === before) insert(NO_NUMBER);
}

/** The only way to put text where the caret is: a number field doesn't tell its place. */
function insert(text: string): void {
  document.execCommand('insertText', false, text);
}

/** What stands in the field. A text that the browser takes for no number is told apart from an empty field. */
function shownText(input: Control): string {
  return input.validity.badInput ? 'no number' : input.value;
}

/** What the field stands for: the text that was committed or written last, not one that is being typed. */
export function typedText(input: Control): string {
  return drafts.get(input)?.text ?? shownText(input);
}

/** Writes a value that the program has changed. It shows when the player has left the field. */
export function writeField(input: HTMLInputElement, text: string): void {
  const isTyped = drafts.get(input)?.isTyped ?? false;
  if (isTyped || input.matches(':focus')) {
    drafts.set(input, { text, isTyped });
  } else if (input.value !== text) input.value = text;
}

/** Tells whoever listens to a control that its value is another now, as if the player had typed it. */
export function tellTyped(control: Control): void {
  for (const event of ['input', 'change']) control.dispatchEvent(new Event(event, { bubbles: true }));
}

/** Takes back what the player is typing: what he had in mind when he began no longer holds. */
export function endTyping(input: HTMLInputElement): void {
  const text = typedText(input);
  drafts.delete(input);
  if (input.value !== text) input.value = text;
  input.blur();
}

/** Says beside the field why its value can't be taken; '' takes that back. */
export function refuse(input: Control, why: string): void {
  input.setAttribute('aria-invalid', String(why !== ''));
  let note = refusals.get(input);
  if (!note) {
    if (!why) return;
    note = element('div', { class: 'field-refusal', role: 'alert' });
    refusals.set(input, note);
  }
  setText(note, why);
  const others = (input.ariaDescribedByElements ?? []).filter((one) => one !== note);
  input.ariaDescribedByElements = why ? [note, ...others] : others;
  if (why) (input.closest('.game-field') ?? input.parentElement)?.append(note);
  else note.remove();
}
