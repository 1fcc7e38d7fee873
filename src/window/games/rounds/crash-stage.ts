import { drawing, element } from '../../dom.ts';
import { formatTimes } from '../kit/multipliers.ts';
import type { Betting } from './betting.ts';
import { createClimb } from './climb.ts';
import { areaPath, linePath, type Point, pointAt, SKY, tipAt } from './curve.ts';
import type { RoundFeed } from './feed.ts';
import type { Round } from './records.ts';

export interface CrashStage {
  readonly element: HTMLElement;
  /** Where the next bet gets out; null: nowhere yet. */
  aim(cashoutAt: number | null): void;
  close(): void;
}

const MARKS = [1, 1.5, 2, 3, 5, 10, 20];

const PHASES: Readonly<Record<string, string>> = {
  starting: 'Betting open',
  pending: 'Ready for take-off',
  start: 'Climbing',
  in_progress: 'Climbing',
  crash: 'Crashed',
};

/** The curve of the round, and on it the point where the player gets out. */
export function createCrashStage(feed: RoundFeed, betting: Betting): CrashStage {
  const area = drawing('path', { class: 'crash-area' });
  const line = drawing('path', { id: 'crashCurveLine' });
  const sky = drawing(
    'svg',
    { viewBox: `0 0 ${SKY.width} ${SKY.height}`, preserveAspectRatio: 'none', 'aria-hidden': 'true' },
    ...MARKS.map((mark) => {
      const { y } = tipAt(mark);
      return drawing('line', { class: 'crash-level', x1: 48, x2: SKY.width, y1: y, y2: y });
    }),
    area,
    line,
  );
  const tip = element('div', { id: 'crashCurveDot', class: 'crash-place' }, element('i', {}));
  const exitName = element('span', { class: 'number' });
  const exitLine = element('div', { class: 'crash-exit-line' }, exitName);
  const exit = element('div', { class: 'crash-place crash-exit' }, element('i', {}));
  const multiplier = element('output', { id: 'crashMultiplier', class: 'number' }, '—');
  const phase = element('div', { class: 'crash-phase', 'aria-live': 'polite' });
  const stage = element(
    'div',
    { class: 'crash-sky' },
    sky,
    ...MARKS.map((mark) => {
      const label = element('span', { class: 'crash-mark number' }, `${mark}x`);
      label.style.top = `${(tipAt(mark).y / SKY.height) * 100}%`;
      return label;
    }),
    exitLine,
    exit,
    tip,
    element('div', { class: 'crash-readout' }, multiplier, phase),
  );

  let height = 0;
  let aimedAt: number | null = null;

  const drawCurve = (now: number) => {
    height = now;
    const end = tipAt(now);
    line.setAttribute('d', linePath(end));
    area.setAttribute('d', areaPath(end));
    put(tip, end);
    multiplier.textContent = formatTimes(now);
    markExit();
  };
  const clear = () => {
    climb.stop();
    height = 0;
    for (const path of [line, area]) path.removeAttribute('d');
    multiplier.textContent = '—';
    markExit();
  };
  const climb = createClimb(drawCurve);

  /** The target of the bet in this round, or else of the next one. */
  const targetNow = () => {
    const here = betting.slots.find(({ bet }) => bet?.gameId === feed.round?.id);
    return here?.cashoutAt ?? aimedAt;
  };
  function markExit(): void {
    const target = targetNow();
    exit.hidden = exitLine.hidden = target === null;
    if (target === null) return;
    put(exit, pointAt(target, tipAt(height)));
    stage.toggleAttribute('data-passed', height >= target);
  }
  const nameExit = () => {
    const target = targetNow();
    if (target === null) return;
    exitName.textContent = `${formatTimes(target)}`;
    exitLine.style.top = `${(tipAt(target).y / SKY.height) * 100}%`;
  };

  let shown = '';
  const showRound = (round: Round | null) => {
    const status = round?.status ?? '';
    const state = `${round?.id} ${status}`;
    phase.textContent = PHASES[status] ?? (feed.isLive ? 'Waiting for the next round' : 'Connecting');
    stage.dataset.phase = status;
    if (state !== shown) {
      shown = state;
      if (status === 'crash' && round?.multiplier) climb.set(round.multiplier);
      else if (status === 'start' || status === 'in_progress')
        climb.set(Math.max(height, round?.multiplier ?? 1));
      else clear();
    }
  };
  feed.climbed.listen(climb.to);
  betting.changed.listen(() => {
    showRound(feed.round);
    const here = betting.slots.find(({ bet }) => bet?.gameId === feed.round?.id)?.bet;
    stage.dataset.bet = !here ? 'none' : here.active ? 'in' : here.payout > here.amount ? 'win' : 'out';
    nameExit();
    markExit();
  });
  showRound(feed.round);

  return {
    element: stage,
    aim(cashoutAt) {
      aimedAt = cashoutAt;
      nameExit();
      markExit();
    },
    close: climb.stop,
  };
}

/** Moves a layer as large as the sky, so that its corner, where the mark sits, comes to a point. */
function put(layer: HTMLElement, { x, y }: Point): void {
  layer.style.translate = `${((x / SKY.width) * 100).toFixed(2)}% ${((y / SKY.height) * 100).toFixed(2)}%`;
}
