import { drawing } from '../../dom.ts';
import { arrive, createPace } from '../kit/motion.ts';

export interface Balloon {
  readonly element: SVGElement;
  /** `size`: from 0 (limp) to 1 (full). `won`: whether the balloon holds. Undefined: there is no result. */
  show(size: number, text: string, won?: boolean): void;
}

/** The place of the balloon's knot, at the end of the hose. */
const KNOT = { x: 150, y: 212 };
/** The distance from the knot to the middle of the balloon, at scale 1. */
const MIDDLE = 64;
const SCALES = { least: 0.72, most: 1.7 };
const STROKES = 3;

export function createBalloon(): Balloon {
  const skin = drawing(
    'g',
    { class: 'pump-skin' },
    drawing('path', { d: 'M0-14L-9 0H9Z' }),
    drawing('path', {
      d: 'M0-120C36-120 52-92 48-64 44-36 20-18 0-10-20-18-44-36-48-64-52-92-36-120 0-120Z',
    }),
    drawing('path', { class: 'shine', d: 'M-28-90a30 34 0 0 1 18-18' }),
  );
  const burst = drawing(
    'g',
    { class: 'pump-burst' },
    drawing('path', {
      class: 'flash',
      d: 'M0-62L12-28 44-44 28-12 62 0 28 12 44 44 12 28 0 62-12 28-44 44-28 12-62 0-28-12-44-44-12-28Z',
    }),
    ...Array.from({ length: 8 }, (_, i) =>
      drawing('path', { d: 'M-7-70Q4-84 9-66 2-58-7-70Z', transform: `rotate(${i * 45 + 22})` }),
    ),
  );
  const balloon = drawing('g', { id: 'pumpBalloon' }, skin, burst);
  const label = drawing('text', { id: 'pumpBalloonText', x: KNOT.x });
  const handle = drawing(
    'g',
    {},
    drawing('rect', { class: 'metal', x: 293, y: 88, width: 10, height: 66, rx: 2 }),
    drawing('rect', { class: 'grip', x: 270, y: 76, width: 56, height: 16, rx: 8 }),
  );
  const scene = drawing(
    'svg',
    { class: 'pump-scene', viewBox: '30 0 320 232', 'aria-hidden': 'true' },
    drawing('ellipse', { class: 'shadow', cx: 225, cy: 224, rx: 130, ry: 7 }),
    drawing('path', { class: 'hose', d: `M${KNOT.x} ${KNOT.y - 4}C${KNOT.x} 232 220 226 270 218` }),
    handle,
    drawing('rect', { class: 'foot', x: 264, y: 212, width: 68, height: 12, rx: 6 }),
    drawing('rect', { class: 'barrel', x: 281, y: 132, width: 34, height: 84, rx: 8 }),
    drawing('rect', { class: 'light', x: 281, y: 132, width: 11, height: 84, rx: 5 }),
    drawing('rect', { class: 'collar', x: 276, y: 126, width: 44, height: 13, rx: 5 }),
    balloon,
    label,
  );
  const pace = createPace();
  let last = SCALES.least;

  return {
    element: scene,
    show(size, text, won) {
      const scale = SCALES.least + (SCALES.most - SCALES.least) * Math.min(1, size);
      const middle = KNOT.y - MIDDLE * scale;
      balloon.classList.toggle('pop', won === false);
      balloon.classList.toggle('reached', won === true);
      skin.style.translate = `${KNOT.x}px ${KNOT.y}px`;
      skin.style.scale = String(scale);
      burst.style.translate = `${KNOT.x}px ${middle}px`;
      label.setAttribute('y', String(middle + 6));
      label.textContent = text;

      if (won === undefined) arrive(skin, { scale: [last, scale] }, 160);
      else {
        const duration = pace();
        const strokes = Array.from({ length: STROKES }, () => ['0 34px', '0 0']).flat();
        arrive(handle, { translate: ['0 0', ...strokes] }, duration);
        const pumped = { scale: [SCALES.least, scale, scale], offset: [0, 0.85, 1] };
        arrive(skin, won ? pumped : { ...pumped, opacity: [1, 1, 0] }, duration);
        if (!won) arrive(burst, { scale: [0, 0, 1], opacity: [0, 0, 1], offset: [0, 0.8, 1] }, duration);
      }
      last = scale;
    },
  };
}
