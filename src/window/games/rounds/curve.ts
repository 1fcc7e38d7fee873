/** The size of the drawing in its own units. The page stretches it to the available space. */
export const SKY = { width: 640, height: 260 };

export interface Point {
  readonly x: number;
  readonly y: number;
}

const START: Point = { x: 72, y: 230 };
const SPAN: Point = { x: 506, y: 200 };
/** Above this multiplier, the curve stays in its corner and only the number grows. */
const TOP = 20;
/** How long the curve stays low, as a part of its width. */
const BEND = 0.62;

/** Returns the end of the curve at a multiplier. The scale is logarithmic. */
export function tipAt(multiplier: number): Point {
  const part = Math.min(1, Math.log(Math.max(1, multiplier)) / Math.log(TOP));
  return { x: START.x + SPAN.x * part, y: START.y - SPAN.y * part };
}

export function linePath({ x, y }: Point): string {
  const [bend, endX, endY] = [BEND * x, x, y].map((value) => value.toFixed(2));
  return `M ${START.x} ${START.y} Q ${bend} ${START.y} ${endX} ${endY}`;
}

export function areaPath(tip: Point): string {
  return `${linePath(tip)} L ${tip.x.toFixed(2)} ${START.y} Z`;
}

/** Returns the place of a multiplier on the curve or, before the curve gets there, where its end will be. */
export function pointAt(multiplier: number, tip: Point): Point {
  const aim = tipAt(multiplier);
  if (aim.y <= tip.y) return aim;
  // The curve is a parabola with a level start, so its height grows with the square of the way along it.
  const way = Math.sqrt((START.y - aim.y) / (START.y - tip.y));
  const rest = 1 - way;
  return { x: rest * rest * START.x + 2 * way * rest * BEND * tip.x + way * way * tip.x, y: aim.y };
}
