import {
  type LiveStatsSnapshot,
  readRange,
  type StatsGame,
  type StatsRange,
} from '../../common/statistics/snapshot.ts';
import { element, setText } from '../dom.ts';
import { betsText, type LiveStatsFormat } from './amounts.ts';
import { createProfitChart } from './chart.ts';
import { buildPanel, renderMetricValue, setIconButton, setSide } from './panel-elements.ts';
import { firstPosition, keepInside, type Position } from './position.ts';

export interface PanelState {
  readonly open: boolean;
  readonly minimized: boolean;
  /** The place to which the player has moved the panel. Null: it is beside its button. */
  readonly position: Position | null;
}

export interface LiveStatsViewOptions extends Partial<PanelState> {
  readonly container?: HTMLElement;
  /** The button that opens the panel. */
  readonly anchor?: HTMLElement;
  readonly onStateChange?: (state: PanelState) => void;
  readonly onFilter?: (game: string) => void;
  readonly onRange?: (range: StatsRange) => void;
  readonly onReset?: () => void;
}

/** Creates the floating panel with the statistics. The callbacks report what the player selects there. */
export function createLiveStatsView(options: LiveStatsViewOptions) {
  const { container = document.body, anchor } = options;
  let { open = false, minimized = false, position = null } = options;
  let shown: { readonly snapshot: LiveStatsSnapshot; readonly format: LiveStatsFormat } | null = null;
  let listedGames: readonly StatsGame[] | null = null;
  /** The count began when the player selected this currency. Earlier bets were in another one. */
  let isChosen = false;
  let frame = 0;

  const chart = createProfitChart({ onResize: scheduleRender, onHover: showReadout });
  const panel = buildPanel(chart.root);
  const { root, header, body, filter, range } = panel;
  const listeners = new AbortController();
  const { signal } = listeners;

  const isOnScreen = () => open && !minimized && !document.hidden;

  /** Draws at most once per frame, and only if the panel is visible. */
  function scheduleRender(): void {
    if (isOnScreen()) frame ||= requestAnimationFrame(render);
  }

  function cancelRender(): void {
    cancelAnimationFrame(frame);
    frame = 0;
    chart.clearHover();
  }

  function render(): void {
    frame = 0;
    if (!shown) return;
    const { snapshot, format } = shown;
    const { totals, series } = snapshot;
    listGames(snapshot);
    range.value = snapshot.range;
    renderMetricValue(panel.profit, totals.profit, format);
    setSide(panel.profit.value, totals.profit);
    renderMetricValue(panel.wagered, totals.wagered, format);
    setText(panel.wins, String(totals.wins));
    setText(panel.losses, String(totals.losses));
    setText(panel.unknown, String(totals.unknown));
    panel.unknownRow.hidden = totals.unknown === 0;
    setText(panel.firstBet, String(series[0]?.bet ?? 0));
    setText(panel.badge, betsText(snapshot));
    const currency = snapshot.currency.toUpperCase();
    chart.draw(snapshot, isChosen ? `No bets yet since you chose ${currency}` : 'No bets yet');
  }

  function listGames({ games, game }: LiveStatsSnapshot): void {
    const isSame =
      games.length === listedGames?.length && games.every(({ id }, i) => id === listedGames![i]!.id);
    if (!isSame) {
      const choices = [{ id: 'all', label: 'All' }, ...games];
      filter.replaceChildren(...choices.map(({ id, label }) => element('option', { value: id }, label)));
      listedGames = games;
    }
    filter.value = game;
    if (filter.selectedIndex < 0) filter.value = 'all';
  }

  function showReadout(profit: number | null): void {
    const isHovering = profit !== null && shown !== null;
    panel.trendTitle.hidden = isHovering;
    panel.readout.value.hidden = !isHovering;
    if (!isHovering) return;
    renderMetricValue(panel.readout, profit, shown!.format);
    setSide(panel.readout.value, profit);
  }

  function place(wanted?: Position): void {
    if (!open) return;
    const panelSize = { width: root.offsetWidth, height: root.offsetHeight };
    const windowSize = { width: innerWidth, height: innerHeight };
    const button = anchor?.isConnected ? anchor.getBoundingClientRect() : null;
    const controls = document.querySelector('.originals-right')?.getBoundingClientRect() ?? null;
    const start = wanted ?? position ?? firstPosition(button, controls, panelSize, windowSize);
    const inside = keepInside(start, panelSize, windowSize);
    if (wanted) position = inside;
    root.style.left = `${inside.x}px`;
    root.style.top = `${inside.y}px`;
  }

  /** Updates the page after `open` or `minimized` has changed. */
  function arrange(): void {
    root.hidden = !open;
    body.hidden = minimized;
    anchor?.setAttribute('aria-expanded', String(open));
    panel.minimize.setAttribute('aria-expanded', String(!minimized));
    if (minimized) setIconButton(panel.minimize, 'expand', 'Expand Stats');
    else setIconButton(panel.minimize, 'minimize', 'Minimize Stats');
    place();
    if (isOnScreen()) scheduleRender();
    else cancelRender();
  }

  const getState = (): PanelState => ({ open, minimized, position });
  const report = () => options.onStateChange?.(getState());

  function setOpen(wanted: boolean): void {
    if (open === wanted || signal.aborted) return;
    open = wanted;
    arrange();
    report();
  }

  function setMinimized(wanted: boolean): void {
    if (minimized === wanted || signal.aborted) return;
    minimized = wanted;
    arrange();
    report();
  }

  function dismiss(): void {
    setOpen(false);
    anchor?.focus();
  }

  function startDrag(event: PointerEvent): void {
    if (event.button !== 0 || (event.target as Element).closest('button')) return;
    event.preventDefault();
    const { left, top } = root.getBoundingClientRect();
    const [offsetX, offsetY] = [event.clientX - left, event.clientY - top];
    const drag = new AbortController();
    const whileDragging = { signal: AbortSignal.any([drag.signal, signal]) };
    header.setPointerCapture(event.pointerId);
    header.addEventListener(
      'pointermove',
      ({ clientX, clientY }) => place({ x: clientX - offsetX, y: clientY - offsetY }),
      whileDragging,
    );
    // The browser sends this event at the end of every drag, even if the drag was cancelled.
    header.addEventListener(
      'lostpointercapture',
      () => {
        drag.abort();
        report();
      },
      whileDragging,
    );
  }

  header.addEventListener('pointerdown', startDrag);
  panel.minimize.addEventListener('click', () => setMinimized(!minimized));
  panel.close.addEventListener('click', dismiss);
  panel.reset.addEventListener('click', () => options.onReset?.());
  filter.addEventListener('change', () => options.onFilter?.(filter.value));
  range.addEventListener('change', () => options.onRange?.(readRange(range.value)));
  root.addEventListener('keydown', (event) => {
    // Escape also stops a run, even if the panel has the focus: the player surely wants no further bets.
    if (event.key === 'Escape') dismiss();
  });
  // The controls of the game, which the panel must not cover, find their new place in the same frame.
  window.addEventListener('resize', () => requestAnimationFrame(() => place()), { signal });
  document.addEventListener('visibilitychange', () => (isOnScreen() ? scheduleRender() : cancelRender()), {
    signal,
  });

  container.append(root);
  showReadout(null);
  arrange();

  return {
    root,
    /** Sets the statistics to show. While the panel is hidden, nothing is drawn. */
    update(snapshot: LiveStatsSnapshot, format: LiveStatsFormat): void {
      const before = shown?.snapshot;
      const isSameCurve = (['game', 'range', 'currency', 'epoch'] as const).every(
        (field) => before?.[field] === snapshot[field],
      );
      // A reset or another currency begins a new epoch. Only the snapshot before it tells which it was.
      if (before && before.epoch !== snapshot.epoch) isChosen = before.currency !== snapshot.currency;
      shown = { snapshot, format };
      if (!isSameCurve) chart.clearHover();
      scheduleRender();
    },
    open: () => setOpen(true),
    close: () => setOpen(false),
    toggle: () => setOpen(!open),
    setMinimized,
    getState,
    destroy(): void {
      listeners.abort();
      cancelRender();
      chart.dispose();
      root.remove();
    },
  };
}
