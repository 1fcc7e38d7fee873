/** A button whose click begins a run, or goes on with one, whatever it is called. */
export const BEGINS_RUN = 'button[data-begins]';

/** Who meant to stop a run that has just ended by itself lets go of the mouse within this time. */
const REST_MS = 500;

/**
 * One button starts and stops a run. A click that was meant for Stop may come when the run has just ended, the second
 * one of a double click always does, and a held key presses again and again: none of them starts the next run.
 * Whoever wants to stop is never held back.
 */
export function guardStart(page: Document): void {
  const buttonOf = ({ target }: Event) => (target instanceof Element ? target.closest('button') : null);
  const drop = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  page.addEventListener(
    'click',
    (event) => {
      const button = buttonOf(event);
      const isSecond = event.detail > 1 && button?.matches(BEGINS_RUN);
      if (event.isTrusted && (isSecond || button?.ariaDisabled === 'true')) drop(event);
    },
    { capture: true },
  );
  page.addEventListener(
    'keydown',
    (event) => {
      if (event.repeat && event.key === 'Enter' && buttonOf(event)) drop(event);
    },
    { capture: true },
  );

  /** 2: it bets; 1: an open hand or round comes to its end. After each step down a click may be meant for Stop. */
  let before = 0;
  addEventListener('vorn-game-running', ({ detail: { running, acceptingNewBets = running } }) => {
    const now = Number(running) + Number(acceptingNewBets);
    if (acceptingNewBets) [...resting.keys()].forEach(wakeStart);
    // The Code tab has a Start of its own, in narrow windows at the same place.
    else if (now < before) page.querySelectorAll<HTMLElement>(BEGINS_RUN).forEach(restStart);
    before = now;
  });
}

const resting = new Map<HTMLElement, ReturnType<typeof setTimeout>>();

/** For a moment the button takes no click. */
export function restStart(start: HTMLElement): void {
  wakeStart(start);
  start.ariaDisabled = 'true';
  resting.set(start, setTimeout(wakeStart, REST_MS, start));
  // After a click with the mouse nobody sees that the space bar would press it again.
  if (start.matches(':focus:not(:focus-visible)')) start.blur();
}

function wakeStart(start: HTMLElement): void {
  clearTimeout(resting.get(start));
  resting.delete(start);
  start.ariaDisabled = null;
}

/** Takes the clicks on Start and Resume before the game hears of them. False from `onStart` leaves them to the game. */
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
