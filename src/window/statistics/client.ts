import type { LiveStatsCommand } from '../../common/statistics/command.ts';
import { isOutdated, type LiveStatsSnapshot } from '../../common/statistics/snapshot.ts';
import { element } from '../dom.ts';
import type { PlayerWallet } from '../wallet/player-wallet.ts';
import { formatOf } from './amounts.ts';
import { createLiveStatsView, type PanelState } from './panel.ts';
import { icon } from './panel-elements.ts';

export interface LiveStatsMountOptions {
  /** The button that opens the panel is added here. */
  readonly anchor: HTMLElement;
  /** The panel is added here. Default: the body of the page. */
  readonly container?: HTMLElement;
  /** Whose bets are shown, from `playerOf`. */
  readonly player: string;
  /** Tells the currency of the page and how amounts are shown. */
  readonly wallet: Pick<PlayerWallet, 'view' | 'unitChanged' | 'ratesChanged'>;
}

const CLOSED: PanelState = { open: false, minimized: false, position: null };

/** The next mount shows the panel in the same state. */
let panelState = CLOSED;
let endMount: (() => void) | null = null;

/** Shows the statistics on the page. Replaces an earlier mount. */
export function mount({ anchor, container, player, wallet }: LiveStatsMountOptions): void {
  unmount();
  const launcher = element(
    'button',
    { type: 'button', class: 'vorn-live-stats-launcher', title: 'Live Stats', 'aria-label': 'Open Stats' },
    icon('bars'),
    element('span', {}, 'Stats'),
  );
  anchor.append(launcher);

  let shown: LiveStatsSnapshot | null = null;
  let currency = wallet.view.selectedCurrency;
  let lastCommand = 0;
  const ended = new AbortController();

  const view = createLiveStatsView({
    ...panelState,
    ...(container && { container }),
    anchor: launcher,
    onStateChange: watch,
    onFilter: (game) => send({ action: 'filter', game }),
    onRange: (range) => send({ action: 'range', range }),
    onReset: () => send({ action: 'reset' }),
  });

  /** Sends a command. Only the answer to the latest one is shown. */
  async function send(command: LiveStatsCommand): Promise<void> {
    lastCommand += 1;
    const own = lastCommand;
    const snapshot = await tell(command);
    if (snapshot && own === lastCommand) accept(snapshot);
  }

  function accept(snapshot: LiveStatsSnapshot): void {
    if (ended.signal.aborted || (shown && isOutdated(snapshot, shown))) return;
    shown = snapshot;
    show();
  }

  function show(): void {
    if (shown) view.update(shown, formatOf(shown.currency, wallet.view));
  }

  function isWatching(): boolean {
    const { open, minimized } = view.getState();
    return open && !minimized && !document.hidden;
  }

  function watch(): void {
    panelState = view.getState();
    void send({ action: 'watch', visible: isWatching() });
  }

  const leave = [
    vornMessages.listen('vorn-stats-update', (snapshot) => {
      if (isWatching()) accept(snapshot);
    }),
    wallet.ratesChanged.listen(show),
    wallet.unitChanged.listen(() => {
      show();
      if (wallet.view.selectedCurrency === currency) return;
      currency = wallet.view.selectedCurrency;
      void send({ action: 'currency', currency });
    }),
  ];
  launcher.addEventListener('click', view.toggle);
  document.addEventListener('visibilitychange', watch, { signal: ended.signal });

  endMount = () => {
    ended.abort();
    for (const end of leave) end();
    void tell({ action: 'watch', visible: false });
    view.destroy();
    launcher.remove();
  };
  void send({ action: 'init', player, currency });
  watch();
}

export function unmount(): void {
  endMount?.();
  endMount = null;
}

/** Deletes all counted bets, removes the panel and forgets its position. */
export function resetSession(): void {
  void tell({ action: 'range', range: 'all' });
  void tell({ action: 'reset' });
  unmount();
  panelState = CLOSED;
}

/** Null: there is no answer. A problem with the statistics must not disturb the game. */
export async function tell(command: LiveStatsCommand): Promise<LiveStatsSnapshot | null> {
  return vornMessages.request('vorn-stats-command', command).catch(() => null);
}
