import { drawing, element } from '../../dom.ts';
import { formatTimes } from '../kit/multipliers.ts';
import type { Betting } from './betting.ts';
import { createClimb } from './climb.ts';
import { areaPath, linePath, type Point, pointAt, SKY, tipAt } from './curve.ts';
import type { RoundFeed } from './feed.ts';

export interface CrashStage {
  readonly element: HTMLElement;
  /** Sets the cash-out target of the next bet. Null: there is no valid one. */
  aim(cashoutAt: number | null): void;
  close(): void;
}

const MARKS = [1, 1.5, 2, 3, 5, 10, 20];

const PHASES: Readonly<Record<string, string>> = {
  starting: 'Betting open',
  pending: 'Betting closed',
  start: 'Climbing',
  in_progress: 'Climbing',
  crash: 'Crashed',
};

/** Draws the curve of the round, with the player's cash-out target on it. */
export function createCrashStage(feed: RoundFeed, betting: Betting): CrashStage {
  const area = drawing('path', { class: 'crash-area' });
  const line = drawing('path', { id: 'crashCurveLine' });
  const sky = drawing(
    'svg',
    { viewBox: `0 0 ${SKY.width} ${SKY.height}`, preserveAspectRatio: 'none', 'aria-hidden': 'true' },
    ...MARKS.map((mark) => {
      const { y } = tipAt(mark);
      return drawing('line', { class: 'crash-level', x1: 0, x2: SKY.width, y1: y, y2: y });
    }),
    area,
    line,
  );
  const tip = element('div', { id: 'crashCurveDot', class: 'crash-place' }, element('i', {}));
  const exitName = element('span', { class: 'number' });
  const exitLine = element('div', { class: 'crash-exit-line' }, exitName);
  const exit = element('div', { class: 'crash-place crash-exit' }, element('i', {}));
  const multiplier = element('span', { id: 'crashMultiplier', class: 'number' }, '—');
  const phase = element('div', { class: 'crash-phase' });
  const stage = element(
    'div',
    { class: 'crash-sky' },
    sky,
    exitLine,
    ...MARKS.map((mark) => {
      const label = element('span', { class: 'crash-mark number' }, `${mark}x`);
      label.style.top = `${(tipAt(mark).y / SKY.height) * 100}%`;
      return label;
    }),
    exit,
    tip,
    element('div', { class: 'crash-readout' }, multiplier, phase),
  );

  let height = 0;
  let aimedAt: number | null = null;
  let exitAt: number | null = null;

  const ownBet = () => betting.slots.find(({ bet }) => bet?.gameId === feed.round?.id)?.bet;
  const markExit = () => {
    if (exitAt !== null) put(exit, pointAt(exitAt, tipAt(height)));
  };
  /** Shows the target of the bet in this round. Without a bet, shows the target of the next one. */
  const showExit = () => {
    exitAt = ownBet()?.cashoutAt ?? aimedAt;
    exit.hidden = exitLine.hidden = exitAt === null;
    if (exitAt === null) return;
    exitName.textContent = formatTimes(exitAt);
    exitLine.style.top = `${(tipAt(exitAt).y / SKY.height) * 100}%`;
    markExit();
  };
  const climb = createClimb((now) => {
    height = now;
    const end = tipAt(now);
    line.setAttribute('d', linePath(end));
    area.setAttribute('d', areaPath(end));
    put(tip, end);
    const text = formatTimes(now);
    // Writing the same text again would make the browser lay out the page anew, sixty times a second.
    if (multiplier.textContent !== text) multiplier.textContent = text;
    markExit();
  });
  const clear = () => {
    climb.stop();
    height = 0;
    for (const path of [line, area]) path.removeAttribute('d');
    multiplier.textContent = '—';
  };

  let shown = '';
  const showRound = () => {
    const { round, isLive, connection } = feed;
    const status = round?.status ?? '';
    phase.textContent = PHASES[status] ?? (isLive ? 'Waiting for the next round' : connection);
    const state = `${round?.id} ${status}`;
    if (state === shown) return;
    shown = state;
    stage.dataset.phase = status;
    if (!['start', 'in_progress', 'crash'].includes(status)) return clear();
    const told = round?.multiplier ?? 1;
    climb.set(status === 'crash' ? told : Math.max(height, told));
  };
  const show = () => {
    showRound();
    const bet = ownBet();
    stage.dataset.bet = !bet ? 'none' : bet.active ? 'in' : bet.payout > bet.amount ? 'win' : 'out';
    showExit();
  };
  feed.climbed.listen(climb.to);
  betting.changed.listen(show);
  show();

  return {
    element: stage,
    aim(cashoutAt) {
      aimedAt = cashoutAt;
      showExit();
    },
    close: climb.stop,
  };
}

/** Moves a mark to a point. The mark sits in the corner of `layer`, which is as large as the drawing. */
function put(layer: HTMLElement, { x, y }: Point): void {
  layer.style.translate = `${((x / SKY.width) * 100).toFixed(2)}% ${((y / SKY.height) * 100).toFixed(2)}%`;
}
