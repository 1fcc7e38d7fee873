import { BEGINS_RUN } from './start-guard.ts';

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
