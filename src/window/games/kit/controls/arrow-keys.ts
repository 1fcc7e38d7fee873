const STEPS: Readonly<Record<string, readonly [columns: number, rows: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/**
 * The arrow keys move the focus over a board of buttons, and the Tab key leaves the board. `places` go row by
 * row. A large button stands in several places, and a place may be empty.
 */
export function walkWithArrows(places: readonly (HTMLElement | undefined)[], columns: number): void {
  const cells = new Set(places.filter((cell) => cell !== undefined));
  const enter = (cell: HTMLElement) => {
    for (const other of cells) other.tabIndex = other === cell ? 0 : -1;
  };
  const neighbour = (cell: HTMLElement, [right, down]: readonly [number, number]) => {
    let place = places.indexOf(cell);
    while (places[place] === cell) {
      const column = (place % columns) + right;
      if (column < 0 || column >= columns) return undefined;
      place += right + down * columns;
    }
    return places[place];
  };
  for (const cell of cells) {
    cell.addEventListener('focus', () => enter(cell));
    cell.addEventListener('keydown', (event) => {
      const step = STEPS[event.key];
      if (!step) return;
      event.preventDefault();
      neighbour(cell, step)?.focus();
    });
  }
  const [first] = cells;
  if (first) enter(first);
}
