/**
 * How long the page rests between two pictures of what changes with every bet: at ten bets a second each change of
 * its own would have it painted anew. Of many windows the player looks at one.
 */
export const drawingRest = () => (document.hasFocus() ? 250 : 500);
