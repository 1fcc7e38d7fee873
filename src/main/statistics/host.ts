import type { BridgeFetchRequest, BridgeGraphqlRequest } from '../../common/bridge.ts';
import { type Clock, systemClock } from '../../common/clock.ts';
import { fieldsOf, type Json } from '../../common/json.ts';
import type { LiveStatsCommand } from '../../common/statistics/command.ts';
import { createSession, type LiveStatsChange } from '../../common/statistics/session.ts';
import { readRange, type StatsRange } from '../../common/statistics/snapshot.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import { type Hub, push } from '../hub.ts';

interface LiveStatsWatcher {
  game: string;
  range: StatsRange;
  /** Whether the window shows its panel. Otherwise, it gets no updates. */
  visible: boolean;
}

const STATS_REFRESH_MS = 16;

/** Counts the bets of all windows, answers their panels and sends them the changes. */
export function installLiveStatsHost(hub: Pick<Hub, 'answer'>, clock: Pick<Clock, 'after'> = systemClock) {
  const session = createSession({ onChange: schedulePush });
  const watchers = new Map<ShellWindow, LiveStatsWatcher>();
  let cancelPush: (() => void) | null = null;
  /** The access token of the player whose bets count. Empty: all bets count, until the account changes. */
  let player = '';
  /** True until the first page has chosen the currency. */
  let isCurrencyOpen = true;

  const isWatched = () => [...watchers.values()].some((watcher) => watcher.visible);

  function schedulePush({ type }: LiveStatsChange): void {
    if (type !== 'record') for (const watcher of watchers.values()) watcher.game = 'all';
    if (cancelPush || !isWatched()) return;
    cancelPush = clock.after(STATS_REFRESH_MS, () => {
      cancelPush = null;
      for (const [window, { visible, game, range }] of watchers) {
        if (visible) push(window, 'vorn-stats-update', session.snapshot(game, range));
      }
    });
  }

  function cancelIdlePush(): void {
    if (isWatched()) return;
    cancelPush?.();
    cancelPush = null;
  }

  function watcherOf(window: ShellWindow): LiveStatsWatcher {
    const known = watchers.get(window);
    if (known) return known;
    const watcher: LiveStatsWatcher = { game: 'all', range: 'all', visible: false };
    watchers.set(window, watcher);
    window.closed.listen(() => {
      watchers.delete(window);
      session.abandon(window);
      cancelIdlePush();
    });
    return watcher;
  }

  function apply(command: LiveStatsCommand, window: ShellWindow, watcher: LiveStatsWatcher): void {
    switch (command.action) {
      case 'init':
        if (!command.currency || (!isCurrencyOpen && session.getCurrency())) return;
        session.setCurrency(command.currency);
        isCurrencyOpen = !session.getCurrency();
        return;
      case 'currency':
        session.setCurrency(command.currency);
        return;
      case 'reset':
        session.reset();
        return;
      case 'crash-settled':
        session.settlePendingCrash(command.bet, window);
        return;
      case 'slide-settled':
        session.settlePendingSlide(command.bet, window);
        return;
      case 'bets-lost':
        session.abandon(window);
        return;
      case 'bet-ended':
        session.hearEnd(fieldsOf(command.bet));
        return;
      case 'watch':
        watcher.visible = command.visible === true;
        cancelIdlePush();
        return;
      case 'filter':
        watcher.game = typeof command.game === 'string' ? command.game : 'all';
        return;
      case 'range':
        watcher.range = readRange(command.range);
        return;
    }
  }

  hub.answer('vorn-stats-command', (command, window) => {
    const watcher = watcherOf(window);
    apply(command, window, watcher);
    return session.snapshot(watcher.game, watcher.range);
  });

  return {
    /** Called before a request is sent. `observe` gets the result of this, together with the answer. */
    capture(request: BridgeFetchRequest | BridgeGraphqlRequest, from?: ShellWindow) {
      const token = tokenOf(request);
      return player && token && token !== player ? null : session.capture(request, from);
    },
    observe: session.observe,
    /** Called for each bet in the casino's live feed, of any player. */
    hearHouseBet(bet: Json): void {
      const told = fieldsOf(bet);
      session.hearEnd({ ...told, id: told.betId });
    },
    snapshot: session.snapshot,
    diagnostics: session.diagnostics,

    /** Called when the same player has a new access token. */
    renewToken(accessToken = ''): void {
      if (player) player = accessToken;
    },

    /** Called when another player signs in. The next page may choose the currency again. */
    reset(accessToken = ''): void {
      player = accessToken;
      isCurrencyOpen = true;
      session.reset();
    },
  };
}

function tokenOf(request: BridgeFetchRequest | BridgeGraphqlRequest): string {
  if ('requestBody' in request) return request.accessToken ?? '';
  const headers = Object.entries(request.options?.headers ?? {});
  return headers.find(([name]) => name.toLowerCase() === 'x-access-token')?.[1] ?? '';
}
