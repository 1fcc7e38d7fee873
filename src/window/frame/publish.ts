import type { ChallengeRunStatus } from '../../common/challenges/run.ts';
import { cryptoValue, fiatValue, formatMoney, resolveAmount } from '../../common/money/stake.ts';
import { parseRoll, toCents } from '../../common/rolls.ts';
import type { GameParams } from '../../common/session.ts';
import { CHAT_ROOMS } from '../casino/chat-rooms.ts';
import type { HouseBetDetail } from '../casino/live-feeds.ts';
import { createBetLimit } from '../panels/bet-limit.ts';
import { createExactResultsPanel } from '../panels/exact-results.ts';
import { createRhPanel } from '../panels/rh-panel.ts';
import { clampWidth, mountSidebar, preferenceKey } from '../panels/sidebar.ts';
import { createStopManager } from '../panels/stop-manager.ts';
import type { Turbo } from '../panels/turbo.ts';
import type { PlayerWallet, WalletSnapshot } from '../wallet/player-wallet.ts';
import type { PageBetFlow } from './bet-flow.ts';

type RhPanelOptions = Omit<Parameters<typeof createRhPanel>[0], 'params'>;

/** These services are for the console of the game page. Our own modules import them directly. */
const SERVICES = {
  VornRhPanel: Object.freeze({
    create: (options: RhPanelOptions = {}) =>
      createRhPanel({ ...options, params: globalThis.__VORN_GAME_PARAMS ?? {} }),
    chatRooms: CHAT_ROOMS,
  }),
  VornBetLimitPanel: Object.freeze({ create: createBetLimit }),
  VornStopManager: Object.freeze({ create: createStopManager }),
  VornExactResults: Object.freeze({ parseValue: (text = '') => parseRoll(text), toCents }),
  createExactResultsPanel,
  VornCodeMoney: Object.freeze({ fiat: fiatValue, crypto: cryptoValue, resolveAmount, format: formatMoney }),
  VornGameSidebar: Object.freeze({
    mount: ({ root, storage }: { root: HTMLElement | null; storage?: Storage }) =>
      mountSidebar(root, storage),
    clamp: clampWidth,
    preferenceKey,
  }),
};

export function publishGameServices(flow: PageBetFlow, turbo: Turbo): void {
  Object.assign(globalThis, SERVICES, {
    VornBetFlow: Object.freeze(flow),
    VornGameTurbo: Object.freeze(turbo),
  });
}

export function publishWallet(wallet: PlayerWallet): void {
  globalThis.VornGameWallet = Object.freeze({ snapshot: () => wallet.snapshot() });
  globalThis.getAmountDisplayState = () => {
    const { selectedCurrency, displayFiat, fiatCurrency } = wallet.view;
    return { selectedCurrency, displayFiat, fiatCurrency };
  };
}

export interface GameRunningDetail {
  readonly running: boolean;
  /** Default: the same as `running`. */
  readonly acceptingNewBets?: boolean;
  /** True: nobody knows how the last bet stands. There is nothing to stop, and Start is disabled. */
  readonly isLocked?: boolean;
}

declare global {
  var __VORN_GAME_PARAMS: GameParams | undefined;
  var VornGameWallet: { snapshot(): WalletSnapshot } | undefined;
  var getAmountDisplayState:
    | (() => Pick<WalletSnapshot, 'selectedCurrency' | 'displayFiat' | 'fiatCurrency'>)
    | undefined;

  interface WindowEventMap {
    'vorn-house-bet': CustomEvent<HouseBetDetail>;
    'vorn-game-running': CustomEvent<GameRunningDetail>;
    /** Only for the console of the page. */
    'vorn-challenge-status': CustomEvent<ChallengeRunStatus>;
  }
}
