import { systemClock } from '../../common/clock.ts';
import type { GameParams } from '../../common/session.ts';
import { Emitter } from '../../common/signal.ts';
import { HouseBets } from '../casino/house-bets.ts';
import { queryWith } from '../casino/http-service.ts';
import { tellStranger } from '../casino/stranger.ts';
import { traffic } from '../casino/traffic.ts';
import type { Frame } from '../games/kit/desk.ts';
import { displayUnit } from '../wallet/display-unit.ts';
import type { PlayerWallet } from '../wallet/player-wallet.ts';
import { gameClaims } from './game-claims.ts';
import { openBets } from './open-bets.ts';
import { betSender } from './send-bet.ts';

export function hearHouseBets(): HouseBets {
  const houseBets = new HouseBets();
  addEventListener('vorn-house-bet', ({ detail }) => houseBets.hear(detail));
  return houseBets;
}

export interface GameFrameParts extends Pick<Frame, 'flow' | 'code' | 'houseBets' | 'unloading'> {
  readonly params: GameParams;
  readonly wallet: PlayerWallet;
  readonly casinoUrl: string;
}

export function gameFrame({ wallet, casinoUrl, ...parts }: GameFrameParts): Frame {
  const { params } = parts;
  const query = queryWith(params);
  const strangers = new Emitter<string>();
  const isStranger = (user: unknown) => {
    const why = tellStranger(user, params);
    if (why) strangers.emit(why);
    return why !== null;
  };
  return {
    ...parts,
    unit: displayUnit(wallet),
    send: betSender(params, new URL(casinoUrl).origin, isStranger),
    strangers,
    query,
    openBets: (gameId, betId) => openBets(query, gameId, betId, isStranger),
    claimGame: gameClaims(params, navigator.locks),
    whatHoldsBetsUp: () => traffic.obstacle,
    clock: systemClock,
    every(periodMs, tick) {
      const timer = setInterval(tick, periodMs);
      return () => clearInterval(timer);
    },
    announceRunning,
  };
}

export function announceRunning(running: boolean, acceptingNewBets = running, isLocked = false): void {
  dispatchEvent(new CustomEvent('vorn-game-running', { detail: { running, acceptingNewBets, isLocked } }));
}
