import { element } from '../../dom.ts';
import { type Change, complete, indent, type Selected } from './text.ts';

/** The distance from the top of the text field to its first line, in pixels. */
const TOP = 10;
const LINE_HEIGHT = 18;

export interface SourceField {
  readonly element: HTMLElement;
  readonly input: HTMLTextAreaElement;
  /** Null: no line is marked. */
  mark(line: number | null): void;
  /** Redraws the line numbers and the mark, for example after the field has changed its size. */
  refresh(): void;
  hideCompletions(): void;
}

export interface SourceFieldOptions {
  readonly onEdit: () => void;
  readonly onSave: () => void;
}

/** A text field for code: with line numbers, indentation by Tab and a few completions. */
export function createSourceField({ onEdit, onSave }: SourceFieldOptions): SourceField {
  const input = element('textarea', {
    class: 'vorn-code-source',
    'aria-label': 'Script',
    'aria-description': 'Tab indents. Escape, then Tab leaves the field.',
    autocapitalize: 'off',
    autocomplete: 'off',
    autocorrect: 'off',
    spellcheck: 'false',
    wrap: 'off',
  });
  const numbers = element('pre', { class: 'vorn-code-line-numbers' });
  const marker = element('div', { class: 'vorn-code-error-line', hidden: true });
  const gutter = element('div', { class: 'vorn-code-gutter', 'aria-hidden': 'true' }, numbers, marker);
  const offers = element('div', { class: 'vorn-code-completions', role: 'listbox', hidden: true });
  let drawnLines = 0;
  let marked: number | null = null;
  /** After Escape, Tab moves to the next control. */
  let isLeaving = false;

  function refresh(): void {
    const lines = input.value.split('\n').length;
    if (lines !== drawnLines) {
      numbers.textContent = Array.from({ length: lines }, (_, i) => i + 1).join('\n');
      drawnLines = lines;
    }
    marker.hidden = marked === null;
    if (marked !== null) {
      const height = Number.parseFloat(getComputedStyle(input).lineHeight) || LINE_HEIGHT;
      const top = TOP + (marked - 1) * height;
      marker.textContent = String(marked);
      marker.style.top = `${top}px`;
      marker.style.height = `${height}px`;
      bringIntoView(top, height);
    }
    gutter.scrollTop = input.scrollTop;
  }

  function bringIntoView(top: number, height: number): void {
    const { scrollTop, clientHeight } = input;
    if (top < scrollTop || top + height > scrollTop + clientHeight) input.scrollTop = top - clientHeight / 2;
  }

  const hideCompletions = () => {
    offers.hidden = true;
  };
  const selected = (): Selected => ({
    text: input.value,
    start: input.selectionStart,
    end: input.selectionEnd,
  });
  /** Changes the text as if the player had typed it, so that he can undo this and all earlier changes. */
  const edit = ({ from, to, text, isSelected }: Change) => {
    input.focus();
    if (input.value.slice(from, to) === text) return;
    input.setSelectionRange(from, to);
    document.execCommand(text ? 'insertText' : 'delete', false, text);
    if (isSelected) input.setSelectionRange(from, from + text.length);
  };

  function showCompletions(): void {
    const { from, offered } = complete(selected());
    const entries = offered.map((text) => {
      const entry = element('button', {
        type: 'button',
        class: 'vorn-code-button vorn-code-completion',
        role: 'option',
      });
      entry.textContent = text.split('\n')[0]!;
      entry.addEventListener('click', () => {
        hideCompletions();
        edit({ from, to: input.selectionEnd, text, isSelected: false });
      });
      return entry;
    });
    offers.replaceChildren(...entries);
    offers.hidden = entries.length === 0;
    entries[0]?.focus();
  }

  input.addEventListener('input', () => {
    hideCompletions();
    onEdit();
  });
  input.addEventListener('scroll', () => {
    hideCompletions();
    gutter.scrollTop = input.scrollTop;
  });
  input.addEventListener('blur', () => {
    isLeaving = false;
  });
  input.addEventListener('keydown', (event) => {
    const { key, shiftKey, ctrlKey, metaKey } = event;
    const isCommand = ctrlKey || metaKey;
    if (key === 'Shift') return;
    const mayLeave = isLeaving;
    isLeaving = key === 'Escape';
    if (key === 'Escape') return hideCompletions();
    if (isCommand && key.toLowerCase() === 's') {
      event.preventDefault();
      onSave();
    } else if (isCommand && key === ' ') {
      event.preventDefault();
      if (!input.readOnly) showCompletions();
    } else if (key === 'Tab' && !input.readOnly && !mayLeave) {
      event.preventDefault();
      edit(indent(selected(), shiftKey));
    }
  });
  offers.addEventListener('keydown', (event) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (event.key !== 'Escape' && !step) return;
    event.preventDefault();
    if (!step) {
      hideCompletions();
      return input.focus();
    }
    const entries = [...offers.children] as HTMLElement[];
    const next = entries.indexOf(document.activeElement as HTMLElement) + step;
    entries[(next + entries.length) % entries.length]?.focus();
  });

  return {
    element: element('div', { class: 'vorn-code-editor' }, gutter, input, offers),
    input,
    refresh,
    hideCompletions,
    mark(line) {
      marked = line;
      refresh();
    },
  };
}
