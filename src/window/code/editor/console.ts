import { clamp } from '../../../common/clamp.ts';
import { type Fields, fieldsOf, isRecord } from '../../../common/json.ts';
import { element, setText } from '../../dom.ts';

const MAX_AT_ONCE = 50;
const MAX_LINES = 200;
const MAX_PANELS = 16;
const MAX_ROWS = 32;
const LONGEST_LINE = 2048;
const LONGEST_ROW = 512;
const RENDER_MS = 64;
/** If the end is less than this many pixels away, the console scrolls along with new lines. */
const AT_END = 36;

interface Line {
  readonly id: number;
  readonly text: string;
  readonly color: string;
}

interface Panel {
  readonly id: number;
  readonly key: string;
  rows: readonly PanelRow[];
}

export interface PanelRow {
  readonly text: string;
  readonly color: string;
  /** From 0 to 1. Null: the row has no progress bar. */
  readonly progress: number | null;
}

export interface ScriptConsole {
  readonly element: HTMLElement;
  /** Takes the log entries of a script, or any other values. */
  append(entries: unknown): void;
  clear(): void;
  /** While the console is hidden, nothing is drawn. */
  show(isShown: boolean): void;
}

/** Shows what a script writes: lines, and panels. A panel replaces the last one with the same key. */
export function createConsole(): ScriptConsole {
  const view = element('div', {
    class: 'vorn-code-console',
    role: 'log',
    tabindex: 0,
    'aria-label': 'Script console',
  });
  const drawn = new Map<number, HTMLElement>();
  const changed = new Set<number>();
  let items: (Line | Panel)[] = [];
  let lastId = 0;
  let isShown = false;
  let timer: ReturnType<typeof setTimeout> | null = null;

  function take(entry: unknown): void {
    const panel = readPanel(entry);
    if (!panel) {
      lastId += 1;
      items.push({ id: lastId, text: textOf(entry), color: isRecord(entry) ? colorOf(entry.color) : '' });
      return;
    }
    const before = items.find((item): item is Panel => 'key' in item && item.key === panel.key);
    if (before) {
      before.rows = panel.rows;
      changed.add(before.id);
    } else {
      lastId += 1;
      items.push({ id: lastId, ...panel });
    }
  }

  /** Removes the oldest lines and panels. Each kind has its own limit. */
  function forgetOldest(): void {
    const surplus = (kind: readonly (Line | Panel)[], most: number) =>
      kind.slice(0, Math.max(0, kind.length - most));
    const gone = new Set([
      ...surplus(
        items.filter((item) => 'key' in item),
        MAX_PANELS,
      ),
      ...surplus(
        items.filter((item) => !('key' in item)),
        MAX_LINES,
      ),
    ]);
    if (gone.size) items = items.filter((item) => !gone.has(item));
  }

  function renderSoon(): void {
    if (isShown) timer ??= setTimeout(() => render(false), RENDER_MS);
  }

  function render(isForced: boolean): void {
    if (timer) clearTimeout(timer);
    timer = null;
    if (!isShown) return;
    const isAtEnd = isForced || view.scrollHeight - view.scrollTop - view.clientHeight < AT_END;
    const place = view.scrollTop;
    const present = new Set(items.map(({ id }) => id));
    for (const [id, old] of drawn) {
      if (present.has(id)) continue;
      old.remove();
      drawn.delete(id);
    }
    if (drawn.size === 0) view.replaceChildren();
    const added = items.filter(({ id }) => !drawn.has(id));
    for (const item of added) {
      const made = element('div', { class: 'vorn-code-console-line', 'data-log-id': item.id });
      drawn.set(item.id, made);
      if ('key' in item) {
        made.classList.add('vorn-code-console-panel');
        made.dataset.logKey = item.key;
        drawRows(made, item.rows);
      } else {
        made.textContent = `${item.text}\n`;
        made.style.color = item.color;
      }
      view.append(made);
    }
    for (const item of items) {
      if ('key' in item && changed.has(item.id)) drawRows(drawn.get(item.id)!, item.rows);
    }
    changed.clear();
    if (items.length === 0) view.textContent = 'No messages yet.';
    view.scrollTop = isAtEnd && (isForced || added.length > 0) ? view.scrollHeight : place;
  }

  return {
    element: view,
    append(entries) {
      for (const entry of (Array.isArray(entries) ? entries : [entries]).slice(-MAX_AT_ONCE)) take(entry);
      forgetOldest();
      renderSoon();
    },
    clear() {
      items = [];
      render(true);
    },
    show(isOn) {
      isShown = isOn;
      render(true);
    },
  };
}

function colorOf(value: unknown): string {
  const isColor = typeof value === 'string' && /^#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i.test(value);
  return isColor ? value : '';
}

function readPanel(entry: unknown): Omit<Panel, 'id'> | null {
  const { key, rows }: Fields = fieldsOf(entry);
  if (typeof key !== 'string' || !/^[\w.:-]{1,64}$/.test(key)) return null;
  if (!Array.isArray(rows) || rows.length === 0 || !rows.every(isRecord)) return null;
  return { key, rows: rows.slice(0, MAX_ROWS).map(readRow) };
}

function readRow({ text, color, progress }: Fields): PanelRow {
  const isNumber = typeof progress === 'number' && Number.isFinite(progress);
  return {
    text: String(text ?? '').slice(0, LONGEST_ROW),
    color: colorOf(color),
    progress: isNumber ? clamp(progress, 0, 1) : null,
  };
}

/** Returns the values of one `log` call as a line. */
function textOf(entry: unknown): string {
  const write = (value: unknown) => (typeof value === 'string' ? value : (JSON.stringify(value) ?? ''));
  try {
    const values: readonly unknown[] = isRecord(entry) && Array.isArray(entry.args) ? entry.args : [entry];
    return values.map(write).join(' ').slice(0, LONGEST_LINE);
  } catch {
    return '(This value cannot be shown.)';
  }
}

function drawRows(panel: HTMLElement, rows: readonly PanelRow[]): void {
  while (panel.childElementCount > rows.length) panel.lastElementChild!.remove();
  while (panel.childElementCount < rows.length) {
    const fill = element('div', { class: 'vorn-code-console-progress-fill' });
    const row = element(
      'div',
      { class: 'vorn-code-console-panel-row' },
      element('span', { class: 'vorn-code-console-panel-text' }),
      element('div', { class: 'vorn-code-console-progress' }, fill),
    );
    panel.append(row);
  }
  for (const [i, { text, color, progress }] of rows.entries()) {
    const [label, track] = panel.children[i]!.children as unknown as readonly [HTMLElement, HTMLElement];
    const fill = track.firstElementChild as HTMLElement;
    panel.children[i]!.classList.toggle('vorn-code-console-panel-row-plain', progress === null);
    setText(label, text);
    label.style.color = color;
    track.hidden = progress === null;
    fill.style.width = `${(progress ?? 0) * 100}%`;
    fill.style.background = color;
  }
}
