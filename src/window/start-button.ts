import { isStopKey } from './dom.ts';

/** Matches each button that begins or resumes a run, whatever its label. */
export const BEGINS_RUN = 'button[data-begins]';

/**
 * After Stop, Start and Resume ignore clicks for this long: a late click was probably meant for Stop. After each
 * ignored click, this time begins anew.
 */
const REST_MS = 500;

/** Set while Start and Resume rest. */
let rest: ReturnType<typeof setTimeout> | undefined;

/** The player has used the mouse and not pressed Tab since, so he doesn't see which control has the focus. */
let isByMouse = false;

/**
 * The same button starts and stops a run, and a run may end just before the player presses Stop. So:
 * - A run only begins if the button was Start when the player pressed it down.
 * - For a moment after Stop, no run begins.
 * - After a click, the space bar and Enter stop the run. They would repeat the click, and perhaps raise the stake.
 */
export function guardStart(page: Document): void {
  let meantStop = false;
  let isOnControl = false;
  const buttonOf = ({ target }: Event) => (target instanceof Element ? target.closest('button') : null);
  const press = (event: Event) => {
    meantStop = rest !== undefined || buttonOf(event)?.matches(BEGINS_RUN) === false;
  };
  const drop = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };

  page.addEventListener(
    'pointerdown',
    (event) => {
      press(event);
      isByMouse = true;
      isOnControl = (event.target as Element).closest('button, label, select') !== null;
    },
    { capture: true },
  );
  // The menu of a right click on Stop would swallow the next click.
  page.addEventListener('contextmenu', (event) => buttonOf(event) && event.preventDefault());
  page.addEventListener(
    'click',
    (event) => {
      const isMistake = meantStop || rest !== undefined || event.detail > 1;
      meantStop = false;
      const button = buttonOf(event);
      if (!event.isTrusted || !isMistake || !button?.matches(BEGINS_RUN)) return;
      drop(event);
      // The click has given it the focus, so the space bar would begin a run.
      if (isByMouse) button.blur();
      // More clicks may follow. On Linux, the browser counts the fourth one as a first one again.
      restStart();
    },
    { capture: true },
  );
  page.addEventListener(
    'keydown',
    (event) => {
      if (event.key === 'Tab' && !event.ctrlKey) isByMouse = false;
      if (event.key !== ' ' && event.key !== 'Enter') return;
      // A held Enter key would press the button again and again.
      if (event.repeat) return buttonOf(event) ? drop(event) : undefined;
      // The player may hold Stop down with the mouse meanwhile.
      if (buttonOf(event)) press(event);
      const target = event.target as HTMLElement;
      const isTyping = target.matches(':read-write');
      // A scroll bar and a drag leave the focus on the button that was clicked before.
      const isClicked = isByMouse && (isOnControl || buttonOf(event) !== null);
      if (!isClicked || isTyping || !page.querySelector('[data-run="running"]')) return;
      const stopKey = new KeyboardEvent('keydown', { key: 'Escape' });
      if (!isStopKey(stopKey)) return;
      drop(event);
      target.blur();
      page.dispatchEvent(stopKey);
    },
    { capture: true },
  );
}

/** Call this when the button becomes Start, Resume or Stop. `begins`: a click begins or resumes a run. */
export function setBegins(button: HTMLElement, begins: boolean): void {
  if (button.matches(BEGINS_RUN) === begins) return;
  button.toggleAttribute('data-begins', begins);
  button.ariaDisabled = null;
  if (!begins) return;
  restStart();
  // The space bar may also come too late, and would press the button that the player has clicked.
  if (isByMouse) document.activeElement?.closest('button')?.blur();
}

function restStart(): void {
  clearTimeout(rest);
  rest = setTimeout(() => {
    rest = undefined;
    showRest();
  }, REST_MS);
  showRest();
}

function showRest(): void {
  for (const start of document.querySelectorAll<HTMLElement>(BEGINS_RUN)) {
    start.ariaDisabled = rest ? 'true' : null;
  }
}

/** Handles clicks on Start and Resume before the game. If `onStart` returns false, the game gets them. */
export function catchStart(
  content: HTMLElement,
  onStart: (button: HTMLButtonElement) => boolean,
  signal: AbortSignal,
): void {
  const take = (event: Event) => {
    const button =
      event.target instanceof Element ? event.target.closest<HTMLButtonElement>(BEGINS_RUN) : null;
    if (!button || !onStart(button)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  content.addEventListener('click', take, { capture: true, signal });
}
