import { element } from '../dom.ts';
import { recall, remember } from '../remember.ts';

/** Local storage keeps the width of the controls under this key, for all games and all windows. */
export const preferenceKey = 'vornOriginalsSidebarWidth';

const DEFAULT_WIDTH = 320;
const MIN_WIDTH = 260;
const MAX_WIDTH = 640;
const BOARD_MIN = 360;
const WINDOW_MIN = 920;
const STEP = 10;
const LARGE_STEP = 40;

export interface Sidebar {
  refresh(): void;
  dispose(): void;
}

export function clampWidth(value: unknown, maximum = MAX_WIDTH): number {
  const number = Number(value);
  const width = value !== null && Number.isFinite(number) ? number : DEFAULT_WIDTH;
  return Math.max(MIN_WIDTH, Math.min(width, maximum));
}

let current: Sidebar | null = null;

/** Lets the player change the width of the game's controls. Replaces an earlier mount. */
export function mountSidebar(root: HTMLElement | null, storage: Storage = localStorage): Sidebar | null {
  current?.dispose();
  current = null;
  const layout = root?.querySelector<HTMLElement>('.originals-layout');
  const column = layout?.querySelector<HTMLElement>('.originals-right');
  if (!layout || !column) return null;

  const own = layout.style.gridTemplateColumns;
  const handle = element('div', {
    class: 'vorn-sidebar-handle',
    role: 'separator',
    tabindex: 0,
    'aria-orientation': 'vertical',
    'aria-label': 'Game controls width',
    title: 'Drag to resize, double-click to reset',
  });
  const ending = new AbortController();
  const on = { signal: ending.signal };
  let preferred = clampWidth(recall(preferenceKey, storage));
  let maximum = MAX_WIDTH;
  let shown = preferred;
  let drag: { readonly pointerId: number; readonly x: number; readonly width: number } | null = null;

  function layOut(): void {
    const style = getComputedStyle(layout!);
    const inner =
      layout!.clientWidth - Number.parseFloat(style.paddingLeft) - Number.parseFloat(style.paddingRight);
    const gap = Number.parseFloat(style.columnGap) || 12;
    handle.hidden = innerWidth < WINDOW_MIN || inner < MIN_WIDTH + BOARD_MIN + gap;
    if (handle.hidden) {
      layout!.style.gridTemplateColumns = own;
      letGo();
      return;
    }
    maximum = Math.max(MIN_WIDTH, Math.min(MAX_WIDTH, inner - BOARD_MIN - gap));
    shown = Math.round(clampWidth(preferred, maximum));
    layout!.style.gridTemplateColumns = `minmax(0, 1fr) ${shown}px`;
    const edge = column!.getBoundingClientRect().left - layout!.getBoundingClientRect().left;
    handle.style.left = `${Math.round(edge - gap / 2 - 6)}px`;
    for (const [name, value] of [
      ['valuemin', MIN_WIDTH],
      ['valuemax', Math.round(maximum)],
      ['valuenow', shown],
      ['valuetext', `${shown} pixels`],
    ] as const) {
      handle.setAttribute(`aria-${name}`, String(value));
    }
  }

  /** Saves the width that the player wants, even if this window is too narrow for it. */
  function store(width: number): void {
    preferred = clampWidth(width);
    remember(preferenceKey, String(preferred), storage);
    layOut();
  }

  function letGo(): void {
    drag = null;
    handle.classList.remove('dragging');
    document.body.classList.remove('vorn-sidebar-dragging');
  }

  function endDrag(): void {
    if (!drag) return;
    letGo();
    store(preferred);
  }

  handle.addEventListener('pointerdown', (event) => {
    if (event.button !== 0) return;
    event.preventDefault();
    handle.focus();
    drag = { pointerId: event.pointerId, x: event.clientX, width: shown };
    handle.classList.add('dragging');
    document.body.classList.add('vorn-sidebar-dragging');
    handle.setPointerCapture(event.pointerId);
  });
  handle.addEventListener('pointermove', (event) => {
    if (drag?.pointerId !== event.pointerId) return;
    preferred = clampWidth(drag.width + drag.x - event.clientX, maximum);
    layOut();
  });
  for (const end of ['pointerup', 'pointercancel', 'lostpointercapture'])
    handle.addEventListener(end, endDrag);
  handle.addEventListener('dblclick', () => store(DEFAULT_WIDTH));
  handle.addEventListener('keydown', (event) => {
    const step = event.shiftKey ? LARGE_STEP : STEP;
    const widths: Record<string, number> = {
      ArrowLeft: shown + step,
      ArrowRight: shown - step,
      Home: MIN_WIDTH,
      End: maximum,
    };
    const width = widths[event.key];
    if (width === undefined) return;
    event.preventDefault();
    store(width);
  });

  layout.append(handle);
  const size = new ResizeObserver(layOut);
  size.observe(layout);
  addEventListener('resize', layOut, on);
  addEventListener(
    'storage',
    ({ key, newValue }) => {
      if (key !== preferenceKey || !newValue) return;
      preferred = clampWidth(newValue);
      layOut();
    },
    on,
  );
  layOut();

  current = {
    refresh: layOut,
    dispose() {
      ending.abort();
      size.disconnect();
      letGo();
      handle.remove();
      layout.style.gridTemplateColumns = own;
    },
  };
  return current;
}
