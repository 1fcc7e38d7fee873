import type { LiveStatsSnapshot } from '../../common/statistics/snapshot.ts';
import { element, setText } from '../dom.ts';
import { drawCurve, drawGrid, drawMarker } from './chart-drawing.ts';
import { nearestPoint, type Plot, plotOf, type Size } from './plot.ts';

interface ChartOptions {
  /** Called when the size or the screen has changed. The chart must be drawn again. */
  readonly onResize: () => void;
  /** Called with the profit under the pointer. Null: the pointer has left the chart. */
  readonly onHover: (profit: number | null) => void;
}

export function createProfitChart({ onResize, onHover }: ChartOptions) {
  const canvas = element('canvas', { role: 'img', 'aria-label': 'Session profit over completed bets' });
  const marker = element('canvas', { 'aria-hidden': 'true' });
  const note = element('p', { class: 'vorn-live-stats-empty' });
  const root = element('div', { class: 'vorn-live-stats-chart' }, canvas, marker, note);
  /** The size in pixels of the page. `onScreen`: the same in pixels of the screen. */
  let size: (Size & { readonly onScreen: Size }) | null = null;
  let plot: Plot = { points: [], zeroY: 0 };
  let hoverX: number | null = null;

  const observer = new ResizeObserver(([entry]) => {
    const [page, screen] = [entry!.contentBoxSize[0]!, entry!.devicePixelContentBoxSize[0]!];
    if (!page.inlineSize || !page.blockSize) return;
    const onScreen = { width: screen.inlineSize, height: screen.blockSize };
    size = { width: page.inlineSize, height: page.blockSize, onScreen };
    clearHover();
    onResize();
  });
  observer.observe(canvas, { box: 'device-pixel-content-box' });

  /** Clears a layer and gives it the resolution of the screen. The caller draws in pixels of the page. */
  function begin(layer: HTMLCanvasElement): CanvasRenderingContext2D | null {
    const context = layer.getContext('2d');
    if (!size || !context) return null;
    const { width, height, onScreen } = size;
    // The size from the browser ignores an emulated pixel density.
    layer.width = Math.max(onScreen.width, Math.floor(width * devicePixelRatio));
    layer.height = Math.max(onScreen.height, Math.floor(height * devicePixelRatio));
    context.scale(layer.width / width, layer.height / height);
    return context;
  }

  function draw(snapshot: LiveStatsSnapshot, whyEmpty: string): void {
    note.hidden = snapshot.totals.bets > 0;
    setText(note, whyEmpty);
    const context = begin(canvas);
    if (!size || !context) return;
    plot = plotOf(snapshot, size);
    drawGrid(context, plot, size);
    if (plot.points.length > 1) drawCurve(context, plot, size);
    drawHover();
  }

  function drawHover(): void {
    const point = hoverX === null || plot.points.length < 2 ? undefined : nearestPoint(plot.points, hoverX);
    const context = begin(marker);
    if (size && context && point) drawMarker(context, point, size);
    onHover(point?.profit ?? null);
  }

  function clearHover(): void {
    if (hoverX === null) return;
    hoverX = null;
    drawHover();
  }

  function follow(event: PointerEvent): void {
    hoverX = event.clientX - root.getBoundingClientRect().left;
    drawHover();
  }
  for (const type of ['pointerenter', 'pointermove', 'pointerdown'] as const) {
    root.addEventListener(type, follow);
  }
  for (const type of ['pointerleave', 'pointercancel'] as const) root.addEventListener(type, clearHover);
  root.addEventListener('pointerup', (event) => {
    if (event.pointerType === 'touch') clearHover();
  });

  return { root, draw, clearHover, dispose: () => observer.disconnect() };
}
