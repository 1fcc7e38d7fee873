import { drawing, element } from '../../dom.ts';
import { createPace } from '../kit/motion.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { place, ringSector } from '../kit/ring.ts';
import { colorIn, palette, risks, turnTo, type WheelConfig } from './model.ts';

export interface WheelDrawing {
  readonly element: HTMLElement;
  /** Shows a wheel without a result. */
  reset(config: WheelConfig): void;
  /** Turns the wheel to a segment. The segment then shows what the casino has really paid. */
  turn(config: WheelConfig, segment: number, multiplier: number): void;
}

const CENTER = { x: 140, y: 144 };
const HUB = 43;
const RIM = { inner: 102, outer: 113 };

export function createWheelDrawing(): WheelDrawing {
  const total = drawing('text', { class: 'wheel-total', x: CENTER.x, y: CENTER.y + 3 });
  const rotor = sheet({ class: 'wheel-rotor' });
  const board = element(
    'div',
    { class: 'wheel-drawing', role: 'img' },
    sheet(
      {},
      drawing('circle', { class: 'wheel-ring', cx: CENTER.x, cy: CENTER.y, r: 119 }),
      drawing('circle', { class: 'wheel-disc', cx: CENTER.x, cy: CENTER.y, r: 108 }),
    ),
    rotor,
    sheet(
      {},
      drawing('circle', { class: 'wheel-hub', cx: CENTER.x, cy: CENTER.y, r: HUB }),
      total,
      drawing('text', { class: 'wheel-caption', x: CENTER.x, y: CENTER.y + 18 }, 'Multiplier'),
      drawing('path', { class: 'wheel-pointer', d: 'M140 43 L129 20 Q140 9 151 20 Z' }),
    ),
  );
  let config: WheelConfig | null = null;
  let sectors: readonly SVGGElement[] = [];
  let landed: number | null = null;
  let angle = 0;
  const pace = createPace();

  const paint = (index: number, multiplier: number, isLanded: boolean) => {
    const sector = sectors[index]!;
    const color = colorIn(config!, multiplier);
    sector.dataset.multiplier = String(multiplier);
    sector.dataset.color = color;
    sector.style.setProperty('--wheel-color', palette[color]);
    if (isLanded) sector.dataset.result = String(index);
    else delete sector.dataset.result;
  };

  const setWheel = (next: WheelConfig) => {
    if (landed !== null) paint(landed, config!.slots[landed]!, false);
    landed = null;
    if (next === config) return;
    config = next;
    sectors = next.slots.map((_, index) => drawSector(index, next.segments));
    for (const [index, multiplier] of next.slots.entries()) paint(index, multiplier, false);
    rotor.replaceChildren(...sectors);
  };

  const rotate = (to: number, duration: number) => {
    angle = to;
    rotor.style.setProperty('--turn', `${duration}ms`);
    rotor.style.rotate = `${to}deg`;
    rotor.dataset.rotation = String(to);
  };

  return {
    element: board,
    reset(next) {
      setWheel(next);
      rotate(0, 0);
      total.textContent = '—';
      total.style.removeProperty('--wheel-color');
      board.setAttribute('aria-label', 'Wheel, waiting for a result');
    },
    turn(next, segment, multiplier) {
      setWheel(next);
      landed = segment;
      paint(segment, multiplier, true);
      rotate(turnTo(segment, next.segments, angle), pace());
      total.textContent = formatTimes(multiplier);
      total.style.setProperty('--wheel-color', palette[colorIn(next, multiplier)]);
      board.setAttribute(
        'aria-label',
        `Wheel, last result: ${risks[next.risk].label}, ${next.segments} segments, ${formatTimes(multiplier)}`,
      );
    },
  };
}

/** The wheel has three layers, so that the browser can turn the middle one without drawing it again. */
function sheet(attributes: { readonly class?: string }, ...shapes: readonly SVGElement[]): SVGSVGElement {
  return drawing('svg', { ...attributes, viewBox: '16 10 248 256', 'aria-hidden': 'true' }, ...shapes);
}

/** Draws a segment. The middle of the first one is under the pointer, and the others follow clockwise. */
function drawSector(index: number, segments: number): SVGGElement {
  const size = 360 / segments;
  const from = -90 - size / 2 + index * size;
  const [[x1, y1], [x2, y2]] = [place(HUB + 1, from), place(RIM.inner - 1, from)] as const;
  return drawing(
    'g',
    { class: 'wheel-sector', 'data-index': index, transform: `translate(${CENTER.x} ${CENTER.y})` },
    drawing('path', { class: 'wheel-wedge', d: ringSector(HUB, RIM.inner, from, size) }),
    drawing('path', { class: 'wheel-rim', d: ringSector(RIM.inner, RIM.outer, from, size) }),
    drawing('line', { x1, y1, x2, y2 }),
  );
}
