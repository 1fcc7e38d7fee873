export interface Overlay {
  open(): void;
  close(): void;
}

/**
 * Makes a dialog that fills the window with a card in its middle. Escape and a click beside the card close it,
 * unless `mayClose` has something against it.
 */
export function createOverlay(dialog: HTMLDialogElement, mayClose: () => boolean = () => true): Overlay {
  // The browser lets a page refuse its Escape once, and closes the dialog at the next.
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
