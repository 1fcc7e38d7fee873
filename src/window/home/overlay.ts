export interface Overlay {
  open(): void;
  close(): void;
}

/**
 * Makes a dialog fill the window, with a card in its middle. Escape or a click beside the card closes it,
 * unless `mayClose` returns false.
 */
export function createOverlay(dialog: HTMLDialogElement, mayClose: () => boolean = () => true): Overlay {
  // A page can refuse Escape only once. At the second Escape, the browser would close the dialog.
  const holdEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    if (mayClose()) close();
  };
  const close = () => {
    removeEventListener('keydown', holdEscape, true);
    dialog.classList.remove('visible');
    dialog.hidden = true;
    dialog.close();
  };
  dialog.addEventListener('click', ({ target }) => {
    if (target === dialog && mayClose()) close();
  });
  return {
    open() {
      addEventListener('keydown', holdEscape, true);
      dialog.hidden = false;
      dialog.classList.add('visible');
      if (!dialog.open) dialog.showModal();
    },
    close,
  };
}
