import type { BridgeFetchRequest, BridgeGraphqlRequest } from '../../common/bridge.ts';
import { type Clock, systemClock } from '../../common/clock.ts';
import { fieldsOf, type Json } from '../../common/json.ts';
import type { LiveStatsCommand } from '../../common/statistics/command.ts';
import type { ReplyFate } from '../../common/statistics/live-bets.ts';
import { createSession, type LiveStatsCaptureToken } from '../../common/statistics/session.ts';
import { readRange, type StatsRange } from '../../common/statistics/snapshot.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import { type Hub, push } from '../hub.ts';

interface Captured {
  readonly session: ReturnType<typeof createSession>;
  readonly token: LiveStatsCaptureToken;
}

interface LiveStatsWatcher {
  /** Whose bets the window counts and shows. */
  player: string;
  game: string;
  range: StatsRange;
  /** Whether the window shows its panel. Otherwise, it gets no updates. */
  visible: boolean;
}

const STATS_REFRESH_MS = 16;

/** Counts the bets of all windows, answers their panels and sends them the changes. */
export function installLiveStatsHost(hub: Pick<Hub, 'answer'>, clock: Pick<Clock, 'after'> = systemClock) {
  /** By player: the windows of one may play on after another has signed in. */
  const sessions = new Map<string, ReturnType<typeof createSession>>();
  /** The players whose next page chooses the currency. */
  const undecided = new Set<string>();
  const watchers = new Map<ShellWindow, LiveStatsWatcher>();
  let cancelPush: (() => void) | null = null;

  const isWatched = () => [...watchers.values()].some((watcher) => watcher.visible);

  function sessionOf(player: string) {
    const known = sessions.get(player);
    if (known) return known;
    const session = createSession({
      onChange({ type }) {
        const own = [...watchers.values()].filter((watcher) => watcher.player === player);
        if (type !== 'record') for (const watcher of own) watcher.game = 'all';
        schedulePush();
      },
    });
    sessions.set(player, session);
    return session;
  }

  function schedulePush(): void {
    if (cancelPush || !isWatched()) return;
    cancelPush = clock.after(STATS_REFRESH_MS, () => {
      cancelPush = null;
      for (const [window, { player, visible, game, range }] of watchers) {
        if (visible) push(window, 'vorn-stats-update', sessionOf(player).snapshot(game, range));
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
    const watcher: LiveStatsWatcher = { player: '', game: 'all', range: 'all', visible: false };
    watchers.set(window, watcher);
    window.closed.listen(() => {
      watchers.delete(window);
      sessionOf(watcher.player).abandon(window);
      cancelIdlePush();
    });
    return watcher;
  }

  function apply(command: LiveStatsCommand, window: ShellWindow, watcher: LiveStatsWatcher): void {
    if (command.action === 'init' && command.player !== undefined && command.player !== watcher.player) {
      // The games of another player may not include the chosen one.
      Object.assign(watcher, { player: command.player, game: 'all' });
    }
    const session = sessionOf(watcher.player);
    switch (command.action) {
      case 'init':
        if (!command.currency || (session.getCurrency() && !undecided.has(watcher.player))) return;
        session.setCurrency(command.currency);
        undecided.delete(watcher.player);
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
    return sessionOf(watcher.player).snapshot(watcher.game, watcher.range);
  });

  return {
    /** Called before a request is sent. `observe` gets the result of this, together with the answer. */
    capture(request: BridgeFetchRequest | BridgeGraphqlRequest, from: ShellWindow): Captured | null {
      const session = sessionOf(watcherOf(from).player);
      const token = session.capture(request, from);
      return token && { session, token };
    },
    observe: ({ session, token }: Captured, body: unknown, reply: ReplyFate) =>
      session.observe(token, body, reply),
    /** Called for each bet in the casino's live feed, of any player. */
    hearHouseBet(bet: Json): void {
      const told = fieldsOf(bet);
      for (const session of sessions.values()) session.hearEnd({ ...told, id: told.betId });
    },

    /** Called when another player signs in. His statistics begin anew, and his next page chooses the currency. */
    reset(player: string): void {
      undecided.add(player);
      sessionOf(player).reset();
    },
  };
}
