/**
 * Takes the clicks on Start and Resume before the game hears of them, while somebody else plays it. `onStart` may
 * answer that it leaves this click to the game.
 */
export function catchStart(
  content: HTMLElement,
  onStart: (button: HTMLButtonElement) => 'leave' | void,
  signal: AbortSignal,
): void {
  const take = (event: Event) => {
    const button = event.target instanceof Element ? event.target.closest('button') : null;
    if (!button || !/^(?:start|resume)$/i.test(button.textContent?.trim() ?? '')) return;
    if (onStart(button) === 'leave') return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  content.addEventListener('click', take, { capture: true, signal });
}
