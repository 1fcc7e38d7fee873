/**
 * One button starts and stops a run. The second click of a double click on Stop would start the next run, and a key
 * that is held would press again and again. Whoever wants to stop is never held back.
 */
export function ignoreRepeats(page: Document): void {
  const buttonOf = ({ target }: Event) => (target instanceof Element ? target.closest('button') : null);
  const drop = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  page.addEventListener(
    'click',
    (event) => {
      if (event.detail > 1 && /^(?:start|resume)\b/i.test(buttonOf(event)?.textContent ?? '')) drop(event);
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
}
