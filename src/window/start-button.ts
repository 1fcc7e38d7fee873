/** Matches each button that begins or resumes a run, whatever its label. */
export const BEGINS_RUN = 'button[data-begins]';

/** After a run, Start ignores clicks for this long: a late click was probably meant for Stop. */
const REST_MS = 500;

/**
 * The same button starts and stops a run. A late click on Stop, the second click of a double click and a held
 * Enter key must not start the next run. Stop always works.
 */
export function guardStart(page: Document): void {
  /** Whether the button that the player holds down meant Stop when he pressed it. */
  let meantStop = false;
  const buttonOf = ({ target }: Event) => (target instanceof Element ? target.closest('button') : null);
  const drop = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  page.addEventListener(
    'pointerdown',
    (event) => {
      meantStop = buttonOf(event)?.matches(BEGINS_RUN) === false;
    },
    { capture: true },
  );
  page.addEventListener(
    'click',
    (event) => {
      if (!event.isTrusted) return;
      const button = buttonOf(event);
      const isSecond = event.detail > 1 && button?.matches(BEGINS_RUN);
      const isResting = button !== null && resting.has(button);
      // The run has ended while the player held Stop down, perhaps for longer than Start rests.
      const isFromStop = meantStop && button?.matches(BEGINS_RUN);
      meantStop = false;
      if (isSecond || isResting || isFromStop) drop(event);
    },
    { capture: true },
  );
  page.addEventListener(
    'keydown',
    (event) => {
      const button = buttonOf(event);
      if (event.repeat && event.key === 'Enter' && button) drop(event);
      // The space bar presses a button when the player releases it.
      const isPress = !event.repeat && [' ', 'Enter'].includes(event.key);
      if (isPress) meantStop = button?.matches(BEGINS_RUN) === false;
    },
    { capture: true },
  );

  /**
   * 2: the run places bets. 1: it only finishes an open hand or round. 0: there is nothing to stop. When the
   * number falls, the next click may still be meant for Stop.
   */
  let before = 0;
  addEventListener('vorn-game-running', ({ detail: { running, acceptingNewBets = running, isLocked } }) => {
    const now = isLocked ? 0 : Number(running) + Number(acceptingNewBets);
    if (acceptingNewBets) [...resting.keys()].forEach(wakeStart);
    // In narrow windows, the Start button of the Code tab is at the same place, so it rests too.
    else if (now < before) page.querySelectorAll<HTMLElement>(BEGINS_RUN).forEach(restStart);
    before = now;
  });
}

const resting = new Map<HTMLElement, ReturnType<typeof setTimeout>>();

export function restStart(start: HTMLElement): void {
  wakeStart(start);
  start.ariaDisabled = 'true';
  resting.set(start, setTimeout(wakeStart, REST_MS, start));
  // After a mouse click the focus is not visible, but the space bar would press the button again.
  if (start.matches(':focus:not(:focus-visible)')) start.blur();
}

function wakeStart(start: HTMLElement): void {
  clearTimeout(resting.get(start));
  resting.delete(start);
  start.ariaDisabled = null;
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
