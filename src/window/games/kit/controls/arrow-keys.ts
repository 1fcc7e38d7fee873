const STEPS: Readonly<Record<string, readonly [columns: number, rows: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** The arrow keys walk over a board of buttons; the Tab key passes it in one step. */
export function walkWithArrows(cells: readonly HTMLElement[], columns: number): void {
  const enter = (cell: HTMLElement) => {
    for (const other of cells) other.tabIndex = other === cell ? 0 : -1;
  };
  for (const [i, cell] of cells.entries()) {
    cell.addEventListener('focus', () => enter(cell));
    cell.addEventListener('keydown', (event) => {
      const step = STEPS[event.key];
      if (!step) return;
      event.preventDefault();
      const column = (i % columns) + step[0];
      if (column >= 0 && column < columns) cells[i + step[0] + step[1] * columns]?.focus();
    });
  }
  if (cells[0]) enter(cells[0]);
}
