import { fieldsOf } from '../../../common/json.ts';
import { countBytes, MAX_SCRIPT_BYTES } from '../../../common/scripts/source.ts';
import { actionButton, element, setDisabled, setText } from '../../dom.ts';
import { setBegins } from '../../start-button.ts';
import type { CodeEditor, CodeEditorOptions, StatusKind } from '../surface.ts';
import { createConsole } from './console.ts';
import { createPanes } from './panes.ts';
import { saveScriptFile } from './save-file.ts';
import { createSourceField } from './source-field.ts';
import { storeScript } from './stored-script.ts';

const NOTICE_MS = 6000;
const LONGEST_NOTICE = 2048;
const KINDS: readonly StatusKind[] = ['info', 'success', 'warning', 'error'];
const TOO_LONG = `The script is longer than ${MAX_SCRIPT_BYTES} bytes. Shorten it to start or save it.`;

const button = (caption: string, look = '') =>
  element('button', { type: 'button', class: `vorn-code-button button ${look}` }, caption);

/** Builds the Code tab: the script, its console, and the buttons that start, stop and save it. */
export function createEditor(options: CodeEditorOptions): CodeEditor {
  const { container, game, template, onStart, onStop, onResume } = options;
  const source = createSourceField({ onEdit: edited, onSave: saveFile });
  const output = createConsole();
  const panes = createPanes(`vorn-code-${game}`, source.element, output.element, (name) => {
    source.hideCompletions();
    output.show(name === 'console');
  });
  const status = element('div', { class: 'vorn-code-status', role: 'status', hidden: true });
  const notice = element('div', { class: 'vorn-code-notice', 'aria-live': 'polite', hidden: true });
  // This is no live region, because screen readers would read the amount of every bet.
  const amount = element('span', { class: 'number' });
  const amountWorth = element('span', { class: 'muted number' });
  const stake = element(
    'div',
    { class: 'vorn-code-stake', hidden: true },
    element('span', { class: 'label' }, 'Bet Size'),
    amount,
    amountWorth,
  );
  const resume = button('Resume');
  const primary = button('Start', 'vorn-code-primary');
  for (const one of [resume, primary]) one.toggleAttribute('data-begins', true);
  const save = button('Save');
  const expand = button('Expand');
  const shell = element(
    'section',
    { class: 'vorn-code-shell', 'aria-label': 'Code' },
    ...panes.elements,
    status,
    resume,
    notice,
    element('div', { class: 'vorn-code-actions' }, stake, primary, save, expand),
    createLinks(options),
  );
  const stored = storeScript({
    game,
    getText: () => source.input.value,
    onNews(text) {
      // After the first Start, the script stays: a player who reads the console would not notice a new one.
      if (hasStarted) return;
      source.input.value = text;
      source.mark(null);
    },
    onTooLong: () => setStatus(TOO_LONG, 'error'),
  });
  let hasStarted = false;
  let isRunning = false;
  let isPaused = false;
  let isStarting = false;
  let isSaving = false;
  let isDisposed = false;
  let noticeTimer: ReturnType<typeof setTimeout> | undefined;

  function edited(): void {
    source.mark(null);
    stored.edited();
  }

  function setStatus(message: unknown, kind: StatusKind = 'info'): void {
    const { message: said = message, line = null } = fieldsOf(message);
    const marked = Number.isInteger(line) && Number(line) > 0 ? Number(line) : null;
    const text = `${marked ? `Line ${marked}: ` : ''}${said ?? ''}`;
    status.textContent = text;
    status.dataset.type = kind;
    status.hidden = text === '';
    source.mark(marked);
  }

  function sync(): void {
    source.input.readOnly = isRunning || isStarting;
    setDisabled(primary, isStarting && !isRunning);
    primary.textContent = isRunning ? 'Stop' : 'Start';
    setBegins(primary, !isRunning);
    primary.classList.toggle('vorn-code-stop', isRunning);
    resume.hidden = !isRunning || !isPaused;
    save.disabled = isSaving;
  }

  function isTooLong(): boolean {
    const isLong = countBytes(source.input.value) > MAX_SCRIPT_BYTES;
    if (isLong) setStatus(TOO_LONG, 'error');
    return isLong;
  }

  async function start(): Promise<void> {
    if (isStarting || isTooLong()) return;
    if (!source.input.value.trim()) return setStatus('Enter a script before starting.', 'error');
    isStarting = hasStarted = true;
    stored.save();
    setStatus('');
    sync();
    try {
      await onStart(source.input.value);
    } catch (error) {
      setStatus(error, 'error');
    } finally {
      isStarting = false;
      sync();
    }
  }

  async function saveFile(): Promise<void> {
    if (isSaving || isTooLong()) return;
    isSaving = true;
    stored.save();
    sync();
    try {
      if (await saveScriptFile(`${game}-strategy.js`, source.input.value)) setStatus('Saved.', 'success');
    } catch (error) {
      console.error('The script was not saved:', error);
      setStatus(`The script was not saved: ${(error as Error).message}`, 'error');
    } finally {
      isSaving = false;
      sync();
    }
  }

  /** Moves the editor into a dialog as large as the page, or back. The elements stay the same. */
  function toggleDialog(): void {
    const open = shell.closest('dialog');
    if (open) return open.close();
    const dialog = element('dialog', { class: 'vorn-code-dialog', 'aria-label': 'Code' });
    dialog.addEventListener('close', () => {
      if (!isDisposed) move(container, 'Expand');
      dialog.remove();
    });
    document.body.append(dialog);
    dialog.showModal();
    move(dialog, 'Reduce');
  }

  /** Elements that move in the page lose the focus and their scroll position, so this restores both. */
  function move(place: HTMLElement, caption: string): void {
    const { input } = source;
    const passed = input.scrollTop / input.scrollHeight;
    place.append(shell);
    expand.textContent = caption;
    expand.focus({ preventScroll: true });
    input.scrollTop = passed * input.scrollHeight;
    source.refresh();
    output.show(panes.active() === 'console');
  }

  primary.addEventListener('click', () => (isRunning ? onStop() : void start()));
  resume.addEventListener('click', onResume);
  save.addEventListener('click', saveFile);
  expand.addEventListener('click', toggleDialog);
  source.input.value = stored.read() ?? template;
  container.replaceChildren(shell);
  source.refresh();
  sync();

  return {
    setStatus,
    appendLogs: output.append,
    clearConsole: output.clear,
    selectPane: panes.select,
    setPaused(isOn) {
      isPaused = isOn;
      sync();
    },
    showStake(text, worth = '') {
      stake.hidden = text === '';
      setText(amount, text);
      setText(amountWorth, worth && `~ ${worth}`);
    },
    setRunning(isOn) {
      isRunning = isOn;
      sync();
      if (isOn) panes.select('console');
    },
    notify(text, kind = 'info') {
      clearTimeout(noticeTimer);
      notice.textContent = text.slice(0, LONGEST_NOTICE);
      notice.dataset.type = KINDS.includes(kind) ? kind : 'info';
      notice.hidden = false;
      noticeTimer = setTimeout(() => {
        notice.hidden = true;
      }, NOTICE_MS);
    },
    dispose() {
      if (isDisposed) return;
      isDisposed = true;
      clearTimeout(noticeTimer);
      stored.close();
      shell.closest('dialog')?.close();
      shell.remove();
    },
  };
}

function createLinks({ links }: CodeEditorOptions): HTMLElement {
  const buttons = Object.entries(links).map(([title, open]) =>
    actionButton(open, { class: 'vorn-code-button vorn-code-link' }, title),
  );
  return element('div', { class: 'vorn-code-links', hidden: buttons.length === 0 }, ...buttons);
}
