import type { LiveStatsSnapshot, SeriesPoint } from '../../common/statistics/snapshot.ts';

/** The profit curve in the pixels of the chart, origin at the top left. */
export interface Plot {
  readonly points: readonly PlotPoint[];
  /** Where a profit of 0 lies; outside of the chart when the curve stays far from it. */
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

/** All bets are seen against zero; the last few fill the height with what they did. */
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

/** The point nearest to `x`; of two equally near ones the earlier. */
export function nearestPoint(points: readonly PlotPoint[], x: number): PlotPoint | undefined {
  let nearest = points[0];
  for (const point of points) {
    if (Math.abs(point.x - x) < Math.abs(nearest!.x - x)) nearest = point;
  }
  return nearest;
}
