/**
 * The pause between two redraws of what changes with every bet, in milliseconds. It is longer in a window
 * without the focus, because the player probably looks at another one.
 */
export const redrawPause = () => (document.hasFocus() ? 250 : 500);
