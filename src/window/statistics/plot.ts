import type { LiveStatsSnapshot, SeriesPoint } from '../../common/statistics/snapshot.ts';

/** The profit curve in pixels of the chart. The origin is at the top left. */
export interface Plot {
  readonly points: readonly PlotPoint[];
  /** The height of a profit of 0. It may lie outside of the chart. */
  readonly zeroY: number;
}

export interface PlotPoint {
  readonly x: number;
  readonly y: number;
  readonly profit: number;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

export const MARGIN = 12;
const MAX_POINTS = 512;

/**
 * Fits the curve into the chart. If it shows all bets, a profit of 0 is always visible. If it shows only the
 * last ones, they fill the whole height.
 */
export function plotOf({ series, range }: Pick<LiveStatsSnapshot, 'series' | 'range'>, size: Size): Plot {
  const shown = thinOut(series);
  const bounds = [...shown.map((point) => point.profit), ...(range === 'all' ? [0] : [])];
  let [low, high] = [Math.min(...bounds), Math.max(...bounds)];
  if (low === high) {
    const room = Math.abs(low) * 0.01 || 1;
    [low, high] = [low - room, high + room];
  }
  const width = Math.max(1, size.width - 2 * MARGIN);
  const height = Math.max(1, size.height - 2 * MARGIN);
  const yOf = (profit: number) => MARGIN + ((high - profit) / (high - low)) * height;
  const first = shown[0]?.bet ?? 0;
  const bets = (shown.at(-1)?.bet ?? 0) - first || 1;
  return {
    points: shown.map(({ bet, profit }) => ({
      x: MARGIN + ((bet - first) / bets) * width,
      y: yOf(profit),
      profit,
    })),
    zeroY: yOf(0),
  };
}

function thinOut(series: readonly SeriesPoint[]): readonly SeriesPoint[] {
  if (series.length <= MAX_POINTS) return series;
  const step = (series.length - 1) / (MAX_POINTS - 1);
  return Array.from({ length: MAX_POINTS }, (_, i) => series[Math.round(i * step)]!);
}

/** Returns the point nearest to `x`. If two are equally near, returns the earlier one. */
export function nearestPoint(points: readonly PlotPoint[], x: number): PlotPoint | undefined {
  let nearest = points[0];
  for (const point of points) {
    if (Math.abs(point.x - x) < Math.abs(nearest!.x - x)) nearest = point;
  }
  return nearest;
}
