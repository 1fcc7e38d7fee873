import type { AvailableBalanceUpdate, HouseBetDetail } from '../casino/live-feeds.ts';
import type { PlayerWallet } from '../wallet/player-wallet.ts';

/** The home window's casino socket serves every game window: its events arrive here. */
export function listenToRelay(wallet: () => PlayerWallet | null): void {
  vornMessages.listen('originals-wss-event', ({ type, payload }) => {
    if (!payload) return;
    if (type === 'houseBet') announceHouseBet(payload as HouseBetDetail);
    else wallet()?.applyBalanceUpdate(payload as AvailableBalanceUpdate);
  });
}

export function announceHouseBet(detail: HouseBetDetail): void {
  dispatchEvent(new CustomEvent('vorn-house-bet', { detail }));
}
