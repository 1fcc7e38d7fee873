import { type Clock, every, since, systemClock } from '../../common/clock.ts';
import { type PlayerLogin, playerOf } from '../../common/session.ts';
import type { AvailableBalanceUpdate, HouseBetDetail } from '../casino/live-feeds.ts';
import { SocketSupervisor, type SupervisorOptions } from '../casino/socket-supervisor.ts';
import { WebSocketService } from '../casino/web-socket-service.ts';

const SHARED_WSS_FALLBACK_CHECK_MS = 5000;
/** A message of the home window that is younger than this keeps the window's own socket closed. */
const SHARED_WSS_FRESH_MS = 10_000;

export type FeedListeners = Pick<SupervisorOptions, 'onHouseBet' | 'onBalance' | 'onGap'>;

/**
 * The home window's casino socket serves every game window. When nothing comes from there, the window opens a
 * socket of its own, which then stays. Gives the function that ends both.
 */
export function followCasinoFeeds(
  params: PlayerLogin,
  listeners: FeedListeners,
  clock: Clock = systemClock,
): () => void {
  let heardAt = Number.NEGATIVE_INFINITY;
  let own: SocketSupervisor | null = null;

  const stopListening = vornMessages.listen('originals-wss-event', ({ type, player, payload }) => {
    // The home window may be another player's by now. Bets are told to everybody, balances are not.
    const isOwn = player === playerOf(params);
    if (isOwn) heardAt = clock.now();
    if (!payload) return;
    if (type === 'houseBet') listeners.onHouseBet(payload as HouseBetDetail);
    else if (isOwn) listeners.onBalance(payload as AvailableBalanceUpdate);
  });
  const stopChecking = every(
    SHARED_WSS_FALLBACK_CHECK_MS,
    () => {
      if (own || !params.accessToken || !params.apiUrl || since(heardAt, clock) < SHARED_WSS_FRESH_MS) return;
      own = new SocketSupervisor({
        ...listeners,
        clock,
        createSocket() {
          const { accessToken, cookieHeader, userAgent, apiUrl } = params;
          return new WebSocketService(accessToken, cookieHeader, userAgent, apiUrl);
        },
      });
    },
    clock,
  );
  return () => {
    stopListening();
    stopChecking();
    own?.stop();
  };
}
