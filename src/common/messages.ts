import type { BridgeFetchRequest, BridgeGraphqlRequest, BridgeReply, BridgeSocketEvent } from './bridge.ts';
import type { CasinoCookies, CasinoViewState } from './casino-view.ts';
import type { VerifiedChallengeState } from './challenges/challenge.ts';
import type { EndReason } from './challenges/ends.ts';
import type { ChallengeFeedSnapshot } from './challenges/feed.ts';
import type {
  ChallengeLaunchReply,
  ChallengePlan,
  ChallengePostReply,
  ChallengeRunClosed,
  ChallengeRunReply,
  ChallengeRunStatus,
  ChallengeStopReply,
} from './challenges/run.ts';
import type { SeedCommand, SeedReply, SeedStateUpdate } from './seeds.ts';
import type { GameParams, PlayerLogin, WssRelayMessage } from './session.ts';
import type { CopyRecord, SavedSettings, SportsCopyStore } from './sports/copies.ts';
import type { LiveStatsCommand } from './statistics/command.ts';
import type { LiveStatsSnapshot } from './statistics/snapshot.ts';
import type { InstallResult, UpdateCheckResult, UpdaterStatus } from './updates.ts';
import type { WindowSettings } from './window-settings.ts';

/**
 * All messages between the main process and the pages. A page sends `Requests`, which are answered, and
 * `Notices`, which are not. The main process sends `Pushes`. The compiler checks senders and handlers.
 */
export interface Requests {
  'stake-request': (request: BridgeFetchRequest) => BridgeReply;
  'stake-graphql-request': (request: BridgeGraphqlRequest) => BridgeReply;
  'stake-ws-open': (request: {
    clientId: string;
    serverUri: string;
    pageUrl?: string;
    protocol?: string;
  }) => boolean;
  'stake-ws-send': (request: { clientId: string; data: string }) => boolean;
  'stake-ws-close': (request: { clientId: string; code?: number; reason?: string }) => boolean;
  'set-casino-auth-context': (login: Partial<PlayerLogin>) => true;
  'get-webview-cookies': (url: string) => string | null;
  'get-app-version': () => string;
  'get-window-settings': () => WindowSettings;
  'vorn-stats-command': (command: LiveStatsCommand) => LiveStatsSnapshot;
  'vorn-seed-command': (command: SeedCommand) => SeedReply;
  /**
   * Shows a mirror in the window for the casino's site, where the player can pass its checks. The answer
   * comes when the page has loaded.
   */
  'casino-view:open': (host: string) => true;
  'casino-view:cookies': (host: string) => CasinoCookies;
  'login-secret:read': (name: string) => string | null;
  /** Null removes the secret. */
  'login-secret:write': (entry: { name: string; secret: string | null }) => true;
  'updater:check': () => UpdateCheckResult;
  'updater:download-and-install': (request: { url: string }) => InstallResult;
  /** The window then receives every change, until it closes or sends `originals-challenges:release`. */
  'originals-challenges:get': () => ChallengeFeedSnapshot;
  'originals-challenge-launch': (params: GameParams) => ChallengeLaunchReply;
  'originals-challenge-stop': (request: { runId: string; reason: EndReason }) => ChallengeStopReply;
  'originals-challenge-post-enabled': (request: { runId: string; enabled: boolean }) => ChallengePostReply;
  /** A game window asks for the state of its own run. */
  'originals-challenge-state': (request: { runId: string }) => ChallengeRunReply;
  /** The `sports-copies` requests concern the window's own player. True: the change is on the disk. */
  'sports-copies:begin': () => SportsCopyStore;
  /** False: the bet has been copied before, or another bet on the same selections. */
  'sports-copies:reserve': (record: CopyRecord) => boolean;
  'sports-copies:keep': (records: readonly CopyRecord[]) => boolean;
  /** Allows the bet to be copied again, because the copy was certainly not placed. */
  'sports-copies:release': (key: string) => boolean;
  'sports-copies:save-settings': (saved: SavedSettings) => boolean;
}

export interface Notices {
  'open-originals-window': undefined;
  'open-originals-game-window': GameParams;
  /** Opens a slot of an outside provider. This application has no handler for it. */
  'open-game-window': Readonly<Record<string, string>>;
  'close-all-game-windows': undefined;
  'originals-wss-event': WssRelayMessage;
  /** Opens one of the two pages about scripts in the player's browser. The settings have their addresses. */
  'open-scripts-page': { page: 'docs' | 'community'; gameId: string };
  'casino-view:close': undefined;
  'originals-challenges:release': undefined;
  'originals-challenge-update': { runId: string; state: VerifiedChallengeState };
  'originals-challenge-status': ChallengeRunStatus;
  'originals-game-running': { running: boolean };
}

export interface Pushes {
  'originals-game-params': GameParams;
  /** The new access token, after the window's player has signed in again. */
  'originals-new-token': string;
  'originals-wss-event': WssRelayMessage;
  'stake-ws-event': BridgeSocketEvent;
  'vorn-stats-update': LiveStatsSnapshot;
  'vorn-seed-state-update': SeedStateUpdate;
  'casino-view:state': CasinoViewState;
  'updater:status': UpdaterStatus;
  'originals-challenges:update': ChallengeFeedSnapshot;
  /** The window has played this game of the challenge before. It goes on in a new run. */
  'originals-challenge-continue': ChallengePlan;
  'originals-challenge-stop': { runId: string; reason: EndReason };
  'originals-challenge-post-enabled': { runId: string; enabled: boolean };
  'originals-challenge-update': { runId: string; state: VerifiedChallengeState };
  'originals-challenge-status': ChallengeRunStatus | ChallengeRunClosed;
}

export type Page = 'originals' | 'originals-game';

const ANY_PAGE: readonly Page[] = ['originals', 'originals-game'];
const HOME: readonly Page[] = ['originals'];
const GAME: readonly Page[] = ['originals-game'];

/** The pages that may send each message. The main process refuses all other senders. */
export const SENDERS: Readonly<Record<keyof Requests | keyof Notices, readonly Page[]>> = {
  'stake-request': ANY_PAGE,
  'stake-graphql-request': ANY_PAGE,
  'stake-ws-open': ANY_PAGE,
  'stake-ws-send': ANY_PAGE,
  'stake-ws-close': ANY_PAGE,
  'set-casino-auth-context': ANY_PAGE,
  'get-webview-cookies': HOME,
  'get-app-version': ANY_PAGE,
  'get-window-settings': ANY_PAGE,
  'vorn-stats-command': ANY_PAGE,
  'vorn-seed-command': ANY_PAGE,
  'casino-view:open': ANY_PAGE,
  'casino-view:cookies': HOME,
  'casino-view:close': HOME,
  'login-secret:read': HOME,
  'login-secret:write': HOME,
  'updater:check': HOME,
  'updater:download-and-install': HOME,
  'open-originals-window': ANY_PAGE,
  'open-originals-game-window': HOME,
  'open-game-window': HOME,
  'close-all-game-windows': ANY_PAGE,
  'originals-wss-event': HOME,
  'open-scripts-page': GAME,
  'originals-challenges:get': ANY_PAGE,
  'originals-challenges:release': ANY_PAGE,
  'originals-challenge-launch': HOME,
  'originals-challenge-stop': HOME,
  'originals-challenge-post-enabled': HOME,
  'originals-challenge-update': HOME,
  'originals-challenge-state': GAME,
  'sports-copies:begin': GAME,
  'sports-copies:reserve': GAME,
  'sports-copies:keep': GAME,
  'sports-copies:release': GAME,
  'sports-copies:save-settings': GAME,
  'originals-challenge-status': GAME,
  'originals-game-running': GAME,
};

type Payload<F> = F extends (payload: infer P) => unknown ? P : undefined;
type Reply<F> = F extends (...args: never[]) => infer R ? R : never;

export type RequestPayload<C extends keyof Requests> = Payload<Requests[C]>;
export type RequestReply<C extends keyof Requests> = Reply<Requests[C]>;

/** Every page has this object as `vornMessages` before its first script runs. */
export interface PageMessages {
  request<C extends keyof Requests>(
    channel: C,
    ...payload: Parameters<Requests[C]>
  ): Promise<RequestReply<C>>;
  notify<C extends keyof Notices>(
    channel: C,
    ...payload: Notices[C] extends undefined ? [] : [payload: Notices[C]]
  ): void;
  /** Returns a function that ends the listening. */
  listen<C extends keyof Pushes>(channel: C, listener: (payload: Pushes[C]) => void): () => void;
}
