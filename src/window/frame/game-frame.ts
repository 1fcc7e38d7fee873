import { systemClock } from '../../common/clock.ts';
import type { GameParams } from '../../common/session.ts';
import { Emitter } from '../../common/signal.ts';
import { HouseBetWatch } from '../casino/house-bet-watch.ts';
import { queryWith } from '../casino/http-service.ts';
import type { HouseBetDetail } from '../casino/live-feeds.ts';
import { tellStranger } from '../casino/stranger.ts';
import { traffic } from '../casino/traffic.ts';
import type { Frame } from '../games/kit/desk.ts';
import { displayUnit } from '../wallet/display-unit.ts';
import type { PlayerWallet } from '../wallet/player-wallet.ts';
import { gameClaims } from './game-claims.ts';
import { openBets } from './open-bets.ts';
import { betSender } from './send-bet.ts';

/** The public number of a bet comes within a second or two, or was lost. */
const HOUSE_BET_PATIENCE_MS = 30_000;

/** The page's events of the casino's live feed, as the games follow them. */
export function hearHouseBets() {
  const houseBets = new Emitter<HouseBetDetail>();
  const missingHouseBets = new Emitter<string>();
  const watch = new HouseBetWatch(systemClock, HOUSE_BET_PATIENCE_MS, (betId) =>
    missingHouseBets.emit(betId),
  );
  addEventListener('vorn-house-bet', ({ detail }) => {
    if (watch.hear(detail.betId)) houseBets.emit(detail);
  });
  return { houseBets, missingHouseBets, expectHouseBet: (betId: string) => watch.expect(betId) };
}

export interface GameFrameParts
  extends Pick<Frame, 'flow' | 'code' | 'unloading'>,
    ReturnType<typeof hearHouseBets> {
  readonly params: GameParams;
  readonly wallet: PlayerWallet;
  readonly casinoUrl: string;
}

/** What the window gives to the game in it. */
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

export function announceRunning(running: boolean, acceptingNewBets = running): void {
  dispatchEvent(new CustomEvent('vorn-game-running', { detail: { running, acceptingNewBets } }));
}
