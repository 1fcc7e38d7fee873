import { clamp } from '../../common/clamp.ts';
import { MARGIN, type Plot, type PlotPoint, type Size } from './plot.ts';

type Point = Pick<PlotPoint, 'x' | 'y'>;

const DASHED = [3, 4];

/** Returns a colour of the page's theme. */
function color(context: CanvasRenderingContext2D, name: string): string {
  return getComputedStyle(context.canvas).getPropertyValue(`--${name}`);
}

/** Draws a line that is one pixel of the screen wide. */
function drawHairline(
  context: CanvasRenderingContext2D,
  ink: string,
  [from, to]: readonly [Point, Point],
  dash: number[] = [],
): void {
  const density = context.getTransform().a;
  const crisp = (position: number) => (Math.floor(position * density) + 0.5) / density;
  context.beginPath();
  context.moveTo(crisp(from.x), crisp(from.y));
  context.lineTo(crisp(to.x), crisp(to.y));
  context.lineWidth = 1 / density;
  context.strokeStyle = color(context, ink);
  context.setLineDash(dash);
  context.stroke();
  context.setLineDash([]);
}

export function drawGrid(context: CanvasRenderingContext2D, { zeroY }: Plot, size: Size): void {
  const across = (y: number): [Point, Point] => [
    { x: MARGIN, y },
    { x: size.width - MARGIN, y },
  ];
  const bottom = size.height - MARGIN;
  for (const y of [MARGIN, size.height / 2, bottom]) drawHairline(context, 'line', across(y));
  if (zeroY >= MARGIN && zeroY <= bottom) drawHairline(context, 'muted', across(zeroY), DASHED);
}

/** The curve is green above zero, and red with stripes below zero. */
export function drawCurve(context: CanvasRenderingContext2D, { points, zeroY }: Plot, size: Size): void {
  const last = points.at(-1)!;
  const base = clamp(zeroY, MARGIN, size.height - MARGIN);
  const curve = new Path2D();
  for (const { x, y } of points) curve.lineTo(x, y);
  const area = new Path2D(curve);
  area.lineTo(last.x, base);
  area.lineTo(points[0]!.x, base);

  const split = clamp(zeroY, 0, size.height);
  for (const side of ['win', 'loss'] as const) {
    const isWin = side === 'win';
    const ink = color(context, side);
    context.save();
    context.beginPath();
    context.rect(0, isWin ? 0 : split, size.width, isWin ? split : size.height - split);
    context.clip();
    context.strokeStyle = ink;
    context.lineWidth = 2;
    context.lineJoin = context.lineCap = 'round';
    context.stroke(curve);
    context.clip(area);
    const fade = context.createLinearGradient(0, base, 0, isWin ? MARGIN : size.height - MARGIN);
    fade.addColorStop(0, `color-mix(in srgb, ${ink} 4%, transparent)`);
    fade.addColorStop(1, `color-mix(in srgb, ${ink} 40%, transparent)`);
    context.fillStyle = fade;
    context.fillRect(0, 0, size.width, size.height);
    if (!isWin) hatch(context, size);
    context.restore();
  }
  drawEnd(context, last);
}

/** Draws stripes for players who can't tell the colours apart. */
function hatch(context: CanvasRenderingContext2D, { width, height }: Size): void {
  context.globalAlpha = 0.3;
  context.lineWidth = 1;
  context.beginPath();
  for (let x = -height; x < width; x += 6) {
    context.moveTo(x, height);
    context.lineTo(x + height, 0);
  }
  context.stroke();
}

/** Marks the end of the curve: a triangle points up for a profit and down for a loss, and a dot means 0. */
function drawEnd(context: CanvasRenderingContext2D, { x, y, profit }: PlotPoint): void {
  context.beginPath();
  if (profit === 0) context.arc(x, y, 3, 0, 2 * Math.PI);
  else {
    const tip = profit > 0 ? -5 : 5;
    context.moveTo(x, y + tip);
    context.lineTo(x - 5, y - tip * 0.7);
    context.lineTo(x + 5, y - tip * 0.7);
  }
  context.fillStyle = color(context, profit > 0 ? 'win' : profit < 0 ? 'loss' : 'muted');
  context.fill();
}

/** Marks the bet under the pointer. */
export function drawMarker(context: CanvasRenderingContext2D, { x, y }: PlotPoint, size: Size): void {
  const down: [Point, Point] = [
    { x, y: 4 },
    { x, y: size.height - 4 },
  ];
  drawHairline(context, 'muted', down, DASHED);
  context.beginPath();
  context.arc(x, y, 3.5, 0, 2 * Math.PI);
  context.fillStyle = color(context, 'text');
  context.fill();
  context.lineWidth = 1.5;
  context.strokeStyle = color(context, 'ground');
  context.stroke();
}
