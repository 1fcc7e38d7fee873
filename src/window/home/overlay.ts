export interface Overlay {
  open(): void;
  close(): void;
}

/**
 * Makes a dialog that fills the window with a card in its middle. Escape and a click beside the card close it,
 * unless `mayClose` has something against it.
 */
export function createOverlay(dialog: HTMLDialogElement, mayClose: () => boolean = () => true): Overlay {
  const close = () => {
    dialog.classList.remove('visible');
    dialog.hidden = true;
    dialog.close();
  };
  dialog.addEventListener('cancel', (event) => {
    event.preventDefault();
    if (mayClose()) close();
  });
  dialog.addEventListener('click', ({ target }) => {
    if (target === dialog && mayClose()) close();
  });
  return {
    open() {
      dialog.hidden = false;
      dialog.classList.add('visible');
      if (!dialog.open) dialog.showModal();
    },
    close,
  };
}
