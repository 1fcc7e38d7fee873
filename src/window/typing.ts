import { element, setText } from './dom.ts';
import { plainCharacters, plainNumber } from './plain-number.ts';

/** The value that counts while the player is in a field, and whether the player has typed there. */
interface Draft {
  readonly text: string;
  readonly isTyped: boolean;
}

type Control = HTMLInputElement | HTMLSelectElement;

const drafts = new WeakMap<Control, Draft>();
const refusals = new WeakMap<Control, HTMLElement>();

/** During a run, the styles ask for Enter in a field whose text doesn't count yet. */
function keepDraft(input: Control, draft: Draft | null): void {
  if (draft) drafts.set(input, draft);
  else drafts.delete(input);
  input.toggleAttribute('data-typing', draft?.isTyped ?? false);
}

/**
 * A click on a button ends an entry, but not the press before it. Otherwise, bets would leave with the new amount
 * until the player releases the mouse on Stop, and a message about the entry could move the button away.
 */
function keepEntry(event: Event): void {
  if (drafts.get(document.activeElement as Control)?.isTyped && buttonOf(event)) event.preventDefault();
}

/** Voice control and screen readers also leave the focus in the field when they click a button. */
function leaveForButton(event: Event): void {
  const field = document.activeElement as HTMLInputElement;
  const button = buttonOf(event);
  if (!event.isTrusted || !button || !drafts.has(field)) return;
  leave(field);
  button.focus({ preventScroll: true, focusVisible: false });
}

const buttonOf = ({ target }: Event) => (target as Element).closest('button');

function leave(input: HTMLInputElement): void {
  input.blur();
  // The browser reports no blur while another window has the focus.
  if (!document.hasFocus()) input.dispatchEvent(new FocusEvent('blur'));
}

/**
 * Lets the player finish typing: the text counts only after Enter or when the player leaves the field. Until
 * then, the program writes nothing there.
 */
export function followTyping(input: HTMLInputElement): void {
  // The browser adds the same listener only once, however many fields there are.
  document.addEventListener('mousedown', keepEntry, true);
  document.addEventListener('click', leaveForButton, true);
  input.addEventListener('beforeinput', () => {
    keepDraft(input, { text: typedText(input), isTyped: drafts.get(input)?.isTyped ?? false });
  });
  // A number field ignores letters and spaces. No `input` follows them, and the player has typed nothing.
  input.addEventListener('input', () => {
    const draft = drafts.get(input);
    if (!draft) return;
    keepDraft(input, { ...draft, isTyped: true });
    // Ctrl+Z also takes back what was typed in a field that the player has left.
    if (document.activeElement !== input) endTyping(input);
  });
  // If the player only looks at another window, the browser reports a change and a blur too.
  const isOnlyAway = () => document.activeElement === input && !document.hasFocus();
  input.addEventListener('change', (event) => {
    if (event.isTrusted && isOnlyAway()) event.stopImmediatePropagation();
    else keepDraft(input, null);
  });
  input.addEventListener('blur', () => {
    const draft = drafts.get(input);
    if (draft?.isTyped && isOnlyAway()) return;
    keepDraft(input, null);
    // If the player types the same text as before, the browser reports no change. But the program may have set
    // the value before or since, and now it is the player's own.
    if (draft?.isTyped) input.dispatchEvent(new Event('change', { bubbles: true }));
    else if (draft) input.value = draft.text;
  });
  input.addEventListener('keydown', ({ key, isComposing }) => {
    if (key === 'Enter' && !isComposing) input.blur();
  });
}

/**
 * Like `followTyping`, for numbers: "0,5" becomes "0.5" while the player types it. `currency`: for a field
 * that holds an amount.
 */
export function followNumber(input: HTMLInputElement, currency?: () => string): void {
  followTyping(input);
  // Scrolling the page must not change the number under the pointer.
  input.addEventListener('wheel', (event) => input.matches(':focus') && event.preventDefault());
  // The arrow keys, and the arrows of the field itself, replace the number. But the browser reports the new one
  // like a text that is typed. Added to the old one, it would make 55 from 5.
  let isArrowKey = false;
  input.addEventListener('keydown', ({ key }) => {
    isArrowKey = key === 'ArrowUp' || key === 'ArrowDown';
  });
  input.addEventListener('keyup', () => {
    isArrowKey = false;
  });
  input.addEventListener('beforeinput', (event) => {
    if (!event.data || event.isComposing) return;
    const isOneKey = event.data.length === 1;
    const isStep =
      event.inputType === 'insertText' && (isArrowKey || (!isOneKey && input.matches(':active')));
    // A run may bet 32 while the field still shows 1, or the reverse. One step would make 32 the player's own.
    if (isStep && showsOldValue(input)) return event.preventDefault();
    if (isStep || /^[-+\de]$/i.test(event.data)) return;
    event.preventDefault();
    insertNumber(input, event.data, currency?.());
  });
  // The browser shows "1." as it was typed, although the value is 1. It only draws a value that has changed.
  input.addEventListener('blur', () => {
    const { value } = input;
    if (!value || document.activeElement === input) return;
    input.value = '';
    input.value = value;
  });
  let isSecondPoint = false;
  input.addEventListener('compositionstart', () => {
    isSecondPoint = keepsPoint(input);
  });
  // The input method has already written its text, but a number field keeps only the digits and one point.
  input.addEventListener('compositionend', ({ data }) => {
    if (!data) return;
    const kept = data.normalize('NFKC').replace(/[^\d.]/g, '');
    if (!kept) insertNumber(input, data, currency?.());
    else if (kept !== plainCharacters(data) || (isSecondPoint && kept.includes('.'))) insert(NO_NUMBER);
  });
}

/**
 * Stands behind the digits of a text that is no number, so that the field refuses them. Alone, they could be
 * another number. Before them, it would be a minus sign.
 */
const NO_NUMBER = '-';

function insertNumber(input: HTMLInputElement, text: string, currency: string | undefined): void {
  const isKey = text.length === 1;
  const plain = isKey ? plainCharacters(text).replace(',', '.') : plainNumber(text, { currency });
  const isNumber = plain !== null && !(plain.includes('.') && keepsPoint(input));
  insert(isNumber ? plain : text.replace(/\D+/g, '') + NO_NUMBER);
}

/**
 * Whether a point stays in the field when the selected text is replaced. A number field would drop a second
 * one: "1.000.000" would be 1, and 2.5 pasted behind 1.5 would make 1.525. A text field shows both.
 */
function keepsPoint(input: HTMLInputElement): boolean {
  if (input.type !== 'number' || !input.value.includes('.')) return false;
  // A German browser shows 1.5 as "1,5", and a Persian one with a sign of its own.
  return !/[.,٫]/.test(String(getSelection()));
}

/** A number field doesn't tell where its caret is, so there is no other way to write there. */
function insert(text: string): void {
  document.execCommand('insertText', false, text);
}

/** Returns the text in the field, or "no number" for an invalid number: its `value` would be empty. */
function shownText(input: Control): string {
  return input.validity.badInput ? 'no number' : input.value;
}

/** Returns the value that counts: the last one committed or written, not what the player is typing. */
export function typedText(input: Control): string {
  return drafts.get(input)?.text ?? shownText(input);
}

/**
 * Sets the value of a field. If the player is in the field, the value shows only afterwards, unless the
 * player has typed another one.
 */
export function writeField(input: HTMLInputElement, text: string): void {
  const isTyped = drafts.get(input)?.isTyped ?? false;
  if (isTyped || input.matches(':focus')) {
    keepDraft(input, { text, isTyped });
  } else if (input.value !== text) input.value = text;
}

/** Whether the field still shows an older value, because the player is in it and has not typed yet. */
export function showsOldValue(input: Control): boolean {
  const draft = drafts.get(input);
  return draft?.isTyped === false && draft.text !== shownText(input);
}

/** Tells the listeners of a control that its value has changed, as if the player had typed it. */
export function tellTyped(control: Control): void {
  for (const event of ['input', 'change']) control.dispatchEvent(new Event(event, { bubbles: true }));
}

/** Leaves the field, which shows its current value again. True: this has dropped an unfinished entry. */
export function endTyping(input: HTMLInputElement): boolean {
  const text = typedText(input);
  const wasTyped = drafts.get(input)?.isTyped ?? false;
  keepDraft(input, null);
  if (input.value !== text) input.value = text;
  leave(input);
  return wasTyped;
}

/** Whether the field shows why its value is not accepted. */
export function isFieldRefused(input: Control): boolean {
  return input.ariaInvalid === 'true';
}

/** Shows beside the field why its value is not accepted. '' removes the message. */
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
