import type { Side } from '../../../common/outcome.ts';
import { Emitter, type Signal } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import {
  moveTarget,
  type PrimediceAnalysis,
  type PrimediceConfig,
  targetBounds,
  targetsOf,
} from './model.ts';
import { spreadHandles } from './spread.ts';

export interface RangeBoard {
  readonly element: HTMLElement;
  /** The player has moved a handle. The value is the ranges that he wants now. */
  readonly moved: Signal<PrimediceConfig>;
  show(range: PrimediceAnalysis): void;
  showRoll(roll: number, outcome: Side): void;
}

/** A handle, a mark at its exact place on the scale, and the line between them. */
interface Pin {
  readonly element: HTMLElement;
  readonly handle: HTMLButtonElement;
}

interface Drag {
  readonly pointerId: number;
  readonly x: number;
  readonly target: number;
}

const STEPS: Readonly<Record<string, number>> = {
  ArrowLeft: -0.01,
  ArrowDown: -0.01,
  ArrowRight: 0.01,
  ArrowUp: 0.01,
  PageDown: -1,
  PageUp: 1,
  Home: -100,
  End: 100,
};

/** The scale from 0 to 100, with the winning ranges, a handle at each of their ends, and the last roll. */
export function createRangeBoard(): RangeBoard {
  const bands = [0, 1].map(() => element('div', { class: 'pd-interval' }));
  const result = element('div', { id: 'pdResult', class: 'pd-result number', hidden: true });
  const pins = [1, 2, 3, 4].map(createPin);
  const track = element('div', { class: 'pd-track' }, ...bands, result, ...pins.map((pin) => pin.element));
  const board = element(
    'div',
    { id: 'pdBoard', class: 'pd-board' },
    element(
      'div',
      { class: 'pd-ticks number', 'aria-hidden': 'true' },
      ...['0', '25', '50', '75', '100'].map((tick) => element('span', {}, tick)),
    ),
    element('div', { id: 'pdBar', class: 'pd-bar' }, track),
  );

  const moved = new Emitter<PrimediceConfig>();
  let config: PrimediceConfig;
  let width = 0;
  let drag: Drag | null = null;

  const move = (index: number, target: number) => moved.emit(moveTarget(config, index, target));

  function layoutHandles(): void {
    if (width === 0) return;
    const places = spreadHandles(
      targetsOf(config).map((target) => (target * width) / 100),
      width,
    );
    for (const [i, place] of places.entries()) pins[i]!.element.style.setProperty('--handle', `${place}px`);
  }

  function bindHandle(handle: HTMLButtonElement, index: number): void {
    handle.addEventListener('pointerdown', ({ pointerId, isPrimary, button, clientX }) => {
      if (drag || !isPrimary || button !== 0) return;
      drag = { pointerId, x: clientX, target: targetsOf(config)[index]! };
      handle.setPointerCapture(pointerId);
      handle.focus({ preventScroll: true });
    });
    // Measured from the start of the drag, so that a handle that was stopped meets the pointer again.
    handle.addEventListener('pointermove', ({ pointerId, clientX }) => {
      if (drag?.pointerId !== pointerId || !handle.hasPointerCapture(pointerId)) return;
      move(index, drag.target + ((clientX - drag.x) * 100) / width);
    });
    handle.addEventListener('lostpointercapture', () => {
      drag = null;
    });
    handle.addEventListener('keydown', (event) => {
      const step = STEPS[event.key];
      if (step === undefined) return;
      event.preventDefault();
      move(index, targetsOf(config)[index]! + step);
    });
  }

  for (const [i, { handle }] of pins.entries()) bindHandle(handle, i);
  new ResizeObserver(([entry]) => {
    width = entry!.contentRect.width;
    layoutHandles();
  }).observe(track);

  return {
    element: board,
    moved,
    show(range) {
      config = range.config;
      for (const [i, band] of bands.entries()) {
        const interval = range.intervals[i];
        band.hidden = !interval;
        band.style.setProperty('--from', `${interval?.from}%`);
        band.style.setProperty('--to', `${interval?.to}%`);
      }
      const bounds = targetBounds(config);
      const arrows = config.condition === 'rollOutside' ? '▶◀' : '◀▶';
      for (const [i, { element: pin, handle }] of pins.entries()) {
        const target = targetsOf(config)[i];
        pin.hidden = target === undefined;
        if (target === undefined) continue;
        const [least, greatest] = bounds[i]!;
        pin.style.setProperty('--target', `${target}%`);
        handle.firstChild!.textContent = arrows[i % 2]!;
        handle.title = `Target ${i + 1}: ${target.toFixed(2)}`;
        handle.ariaValueNow = String(target);
        handle.ariaValueMin = String(least);
        handle.ariaValueMax = String(greatest);
      }
      layoutHandles();
    },
    showRoll(roll, outcome) {
      result.hidden = false;
      result.textContent = roll.toFixed(2);
      result.className = `pd-result number ${outcome}`;
      result.style.setProperty('--roll', `${roll}%`);
    },
  };
}

function createPin(number: number): Pin {
  const handle = element(
    'button',
    {
      type: 'button',
      class: 'pd-handle',
      role: 'slider',
      'data-index': number - 1,
      'aria-label': `Target ${number}`,
    },
    element('span', { class: 'pd-handle-arrow' }),
    element('span', { class: 'pd-handle-number' }, String(number)),
  );
  const mark = element('div', { class: 'pd-handle-mark' });
  const link = element('div', { class: 'pd-handle-link' });
  return { handle, element: element('div', { class: 'pd-pin' }, link, mark, handle) };
}
