import { element } from '../../dom.ts';
import { placePopover } from '../kit/controls/popover.ts';
import { type StrategyHelpEntry, UNIT_NOTE } from './texts.ts';

export interface StrategyHelp {
  readonly element: HTMLElement;
  show(entry: StrategyHelpEntry): void;
}

/** Creates the "?" beside the strategy. Pointing at it opens the help, and a click keeps the help open. */
export function createStrategyHelp(): StrategyHelp {
  const popover = element('div', {
    id: 'blackjackStrategyHelpText',
    class: 'blackjack-help',
    role: 'dialog',
    'aria-labelledby': 'blackjackStrategyHelpTitle',
    popover: 'manual',
    tabindex: -1,
  });
  const button = element(
    'button',
    {
      id: 'blackjackStrategyHelp',
      class: 'blackjack-help-button',
      type: 'button',
      'aria-label': 'About the selected strategy',
      'aria-haspopup': 'dialog',
      'aria-controls': popover.id,
      'aria-expanded': 'false',
    },
    '?',
  );
  const anchor = element('span', { class: 'blackjack-help-anchor' }, button, popover);
  const isOpen = () => popover.matches(':popover-open');
  let isPinned = false;

  const open = () => {
    if (!isOpen()) popover.showPopover();
    button.setAttribute('aria-expanded', 'true');
    placePopover(popover, button, 1);
  };
  const close = () => {
    isPinned = false;
    if (isOpen()) popover.hidePopover();
    button.setAttribute('aria-expanded', 'false');
  };

  button.addEventListener('pointerenter', open);
  anchor.addEventListener('pointerleave', () => {
    if (!isPinned && !anchor.contains(document.activeElement)) close();
  });
  anchor.addEventListener('focusin', open);
  anchor.addEventListener('focusout', ({ relatedTarget }) => {
    if (relatedTarget instanceof Node && !anchor.contains(relatedTarget)) close();
  });
  button.addEventListener('click', () => {
    if (isPinned) return close();
    isPinned = true;
    open();
  });
  anchor.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || !isOpen()) return;
    // Escape would also stop the run. Here it only closes the help.
    event.preventDefault();
    event.stopPropagation();
    if (popover.contains(document.activeElement)) button.focus();
    close();
  });
  document.addEventListener('click', ({ target }) => {
    if (target instanceof Node && !anchor.contains(target)) close();
  });

  return {
    element: anchor,
    show({ title, text, usesUnits, source }) {
      popover.replaceChildren(
        element('b', { id: 'blackjackStrategyHelpTitle' }, title),
        ...(usesUnits ? [element('p', { class: 'muted' }, UNIT_NOTE)] : []),
        element('p', {}, text),
        ...(source ? [element('p', { class: 'muted' }, source)] : []),
      );
      if (isOpen()) placePopover(popover, button, 1);
    },
  };
}
