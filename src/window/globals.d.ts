import type { PageMessages } from '../common/messages.ts';
import type { StakeBrowserWebSocket } from './casino/bridged-socket.ts';
import type { HttpService as CasinoHttpService } from './casino/http-service.ts';
import type * as requests from './casino/request.ts';
import type { RequestHooks } from './casino/request-hooks.ts';
import type { WebSocketService as CasinoWebSocketService } from './casino/web-socket-service.ts';
import type { blackjackStrategyVendor } from './games/blackjack/basic-strategy.ts';
import type { BlackjackFailureRecord } from './games/blackjack/failure.ts';
import type * as limbo from './games/limbo/model.ts';
import type { primediceModel } from './games/primedice/model.ts';
import type { baccaratModel } from './games/tables/baccarat-model.ts';
import type { rouletteModel } from './games/tables/roulette-model.ts';
import type { videoPokerStrategy } from './games/videopoker/planner.ts';
import type { wheelModel } from './games/wheel/model.ts';
import type { PageBridge } from './page-bridge.ts';
import type { SeedActivity } from './seeds/activity.ts';
import type { SeedState } from './seeds/state.ts';

/**
 * The global names on our pages. Where `undefined` is allowed, some pages lack the name. User scripts can't
 * reach them.
 */
declare global {
  // Our own code uses these.
  var vornMessages: PageMessages;
  /** Called before the window of a sports page closes. If it fails, the window stays open. */
  var vornBeforeClose: (() => Promise<void>) | undefined;
  var VornSeedState: SeedState | undefined;
  // The three hooks through which every bet passes.
  var VornGameCode: RequestHooks['VornGameCode'];
  var VornChallengesGame: RequestHooks['VornChallengesGame'];
  var VornSeedActivity: SeedActivity | undefined;

  // These are only for the console of a page: our own modules import what they need.
  var vornBridge: PageBridge;
  var stakeFetch: typeof requests.stakeFetch;
  var stakeGraphqlRequest: typeof requests.stakeGraphqlRequest;
  var HttpService: typeof CasinoHttpService;
  var WebSocketService: typeof CasinoWebSocketService;
  var VornStakeWebSocket: typeof StakeBrowserWebSocket;
  var VornBaccaratModel: typeof baccaratModel | undefined;
  var VornBlackjackStrategyVendor: typeof blackjackStrategyVendor | undefined;
  var __VORN_BLACKJACK_LAST_FAILURE__: BlackjackFailureRecord | undefined;
  var VornLimboModel: Pick<typeof limbo, 'validateTargets' | 'buildRequest' | 'normalizeBet'> | undefined;
  var VornPrimediceModel: typeof primediceModel | undefined;
  var VornRouletteModel: typeof rouletteModel | undefined;
  var VornVideoPokerStrategy: typeof videoPokerStrategy | undefined;
  var VornWheelModel: typeof wheelModel | undefined;
}
