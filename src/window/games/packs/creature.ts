import { drawing } from '../../dom.ts';

const ROWS = 8;
/** The columns from the left edge to the middle. The right half mirrors them. */
const HALF = 4;
const EYES = { row: 3, column: 2 };

/** Draws the creature of a card. Each card has its own, computed from its number. */
export function drawCreature(id: number): SVGSVGElement {
  // Cards with neighbouring numbers must not look alike.
  let bits = Math.imul(id + 11, 0x9e3779b1) >>> 0;
  const cells: string[] = [];
  for (let row = 0; row < ROWS; row++) {
    for (let column = 0; column < HALF; column++) {
      const isHead = column === 1 && Math.abs(row - EYES.row) <= 1;
      const isBody = isHead || (column >= 2 && row > 0 && row < ROWS - 1);
      const isEye = row === EYES.row && column === EYES.column;
      if ((isBody || bits & 1) && !isEye) {
        for (const x of new Set([column, 2 * HALF - 2 - column])) cells.push(`M${x} ${row}h1v1h-1z`);
      }
      if (!isBody) bits = (bits >>> 1) | ((bits & 1) << 31);
    }
  }
  return drawing(
    'svg',
    { class: 'pack-creature', viewBox: '0 0 7 8', 'shape-rendering': 'crispEdges', 'aria-hidden': 'true' },
    drawing('path', { d: cells.join('') }),
  );
}
