import type { BridgeFetchRequest, BridgeGraphqlRequest, BridgeReply, BridgeSocketEvent } from './bridge.ts';
import type { CasinoCookies, CasinoViewState } from './casino-view.ts';
import type { VerifiedChallengeState } from './challenges/challenge.ts';
import type { ChallengeFeedSnapshot } from './challenges/feed.ts';
import type {
  ChallengeLaunchReply,
  ChallengePlan,
  ChallengePostReply,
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
 * The one place where a message has a name. A page asks the main process (`Requests`), tells it something
 * (`Notices`), or is told something by it (`Pushes`). A handler and its caller that disagree do not compile.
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
  /** Shows a mirror in the casino site's own window; answered when it has loaded. Its checks are the player's to pass. */
  'casino-view:open': (host: string) => true;
  'casino-view:cookies': (host: string) => CasinoCookies;
  'login-secret:read': (name: string) => string | null;
  /** Null removes the secret. */
  'login-secret:write': (entry: { name: string; secret: string | null }) => true;
  'updater:check': () => UpdateCheckResult;
  'updater:download-and-install': (request: { url: string }) => InstallResult;
  /** From then on the window hears of every change, until it closes or lets go of the feed. */
  'originals-challenges:get': () => ChallengeFeedSnapshot;
  'originals-challenge-launch': (params: GameParams) => ChallengeLaunchReply;
  'originals-challenge-stop': (request: { runId: string; reason: string }) => ChallengeStopReply;
  'originals-challenge-post-enabled': (request: { runId: string; enabled: boolean }) => ChallengePostReply;
  /** The game window asks this of its own run. */
  'originals-challenge-state': (request: { runId: string }) => ChallengeRunReply;
  /** The copies of the window's player. What is answered with true is on the disk by then. */
  'sports-copies:begin': () => SportsCopyStore;
  /** False: something of this bet has been copied before. */
  'sports-copies:reserve': (record: CopyRecord) => boolean;
  'sports-copies:keep': (records: readonly CopyRecord[]) => boolean;
  /** Frees the bet of a copy that was certainly not placed. */
  'sports-copies:release': (key: string) => boolean;
  'sports-copies:save-settings': (saved: SavedSettings) => boolean;
}

export interface Notices {
  'open-originals-window': undefined;
  'open-originals-game-window': GameParams;
  /** A slot of an outside provider. Who plays those answers it; the application itself doesn't. */
  'open-game-window': Readonly<Record<string, string>>;
  'close-all-game-windows': undefined;
  'originals-wss-event': WssRelayMessage;
  /** Shows one of the two pages about scripts, as the settings name them, in the player's own browser. */
  'open-scripts-page': { page: 'docs' | 'community'; gameId: string };
  'casino-view:close': undefined;
  'originals-challenges:release': undefined;
  'originals-challenge-update': { runId: string; state: VerifiedChallengeState };
  'originals-challenge-status': ChallengeRunStatus;
  'originals-game-running': { running: boolean };
}

export interface Pushes {
  'originals-game-params': GameParams;
  /** The window's player has signed in again, and goes on with this token. */
  'originals-new-token': string;
  'originals-wss-event': WssRelayMessage;
  'stake-ws-event': BridgeSocketEvent;
  'vorn-stats-update': LiveStatsSnapshot;
  'vorn-seed-state-update': SeedStateUpdate;
  'casino-view:state': CasinoViewState;
  'updater:status': UpdaterStatus;
  'originals-challenges:update': ChallengeFeedSnapshot;
  /** The window has played this game of the challenge before, and goes on with it in a run of its own name. */
  'originals-challenge-continue': ChallengePlan;
  'originals-challenge-stop': { runId: string; reason: string };
  'originals-challenge-post-enabled': { runId: string; enabled: boolean };
  'originals-challenge-update': { runId: string; state: VerifiedChallengeState };
  'originals-challenge-status': ChallengeRunStatus;
}

export type Page = 'originals' | 'originals-game';

const ANY_PAGE: readonly Page[] = ['originals', 'originals-game'];
const HOME: readonly Page[] = ['originals'];
const GAME: readonly Page[] = ['originals-game'];

/** Which of our pages may send a message. What is not listed here reaches nobody. */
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

/** The message object that each of our pages finds as `vornMessages` before its first script runs. */
export interface PageMessages {
  request<C extends keyof Requests>(
    channel: C,
    ...payload: Parameters<Requests[C]>
  ): Promise<RequestReply<C>>;
  notify<C extends keyof Notices>(
    channel: C,
    ...payload: Notices[C] extends undefined ? [] : [payload: Notices[C]]
  ): void;
  /** Gives the function that ends the listening. */
  listen<C extends keyof Pushes>(channel: C, listener: (payload: Pushes[C]) => void): () => void;
}
