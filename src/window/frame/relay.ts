import { type Clock, every, since, systemClock } from '../../common/clock.ts';
import { type PlayerLogin, playerOf } from '../../common/session.ts';
import type { AvailableBalanceUpdate, HouseBetDetail } from '../casino/live-feeds.ts';
import { SocketSupervisor, type SupervisorOptions } from '../casino/socket-supervisor.ts';
import { WebSocketService } from '../casino/web-socket-service.ts';

const SHARED_WSS_FALLBACK_CHECK_MS = 5000;
/** The window opens its own socket when the home window has been silent for this long. */
const SHARED_WSS_FRESH_MS = 10_000;

export type FeedListeners = Pick<SupervisorOptions, 'onHouseBet' | 'onBalance' | 'onGap'>;

/**
 * Follows the casino's live feeds through the socket of the home window. If that socket is silent or has ended,
 * this window opens one of its own and keeps it. Returns the function that stops both.
 */
export function followCasinoFeeds(
  params: PlayerLogin,
  listeners: FeedListeners,
  clock: Clock = systemClock,
): () => void {
  let heardAt = Number.NEGATIVE_INFINITY;
  let own: SocketSupervisor | null = null;

  const openOwn = () => {
    if (own || !params.accessToken || !params.apiUrl) return;
    own = new SocketSupervisor({
      ...listeners,
      clock,
      createSocket() {
        const { accessToken, cookieHeader, userAgent, apiUrl } = params;
        return new WebSocketService(accessToken, cookieHeader, userAgent, apiUrl);
      },
    });
  };

  const stopListening = vornMessages.listen('originals-wss-event', ({ type, player, payload }) => {
    // The home window may have another player now. The feed's bets are public, but balances are not.
    const isOwn = player === playerOf(params);
    if (isOwn && type === 'ended') return openOwn();
    if (isOwn) heardAt = clock.now();
    if (!payload) return;
    if (type === 'houseBet') listeners.onHouseBet(payload as HouseBetDetail);
    else if (isOwn) listeners.onBalance(payload as AvailableBalanceUpdate);
  });
  const stopChecking = every(
    SHARED_WSS_FALLBACK_CHECK_MS,
    () => {
      if (since(heardAt, clock) >= SHARED_WSS_FRESH_MS) openOwn();
    },
    clock,
  );
  return () => {
    stopListening();
    stopChecking();
    own?.stop();
  };
}
