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
 * What stands on our pages under fixed names. Our modules look up the few that another page may lack, and import the
 * rest: that is there for whoever tries something in a page's console. A player's script reaches no page. Where
 * `undefined` is allowed, the name may be missing.
 */
declare global {
  var vornMessages: PageMessages;
  var vornBridge: PageBridge;
  /** Ends the work of a sports page. Its window closes once this has come to an end, and stays when it fails. */
  var vornBeforeClose: (() => Promise<void>) | undefined;

  var stakeFetch: typeof requests.stakeFetch;
  var stakeGraphqlRequest: typeof requests.stakeGraphqlRequest;
  var HttpService: typeof CasinoHttpService;
  var WebSocketService: typeof CasinoWebSocketService;
  var VornStakeWebSocket: typeof StakeBrowserWebSocket;

  var VornGameCode: RequestHooks['VornGameCode'];
  var VornChallengesGame: RequestHooks['VornChallengesGame'];
  var VornBaccaratModel: typeof baccaratModel | undefined;
  var VornBlackjackStrategyVendor: typeof blackjackStrategyVendor | undefined;
  var __VORN_BLACKJACK_LAST_FAILURE__: BlackjackFailureRecord | undefined;
  var VornLimboModel: Pick<typeof limbo, 'validateTargets' | 'buildRequest' | 'normalizeBet'> | undefined;
  var VornPrimediceModel: typeof primediceModel | undefined;
  var VornRouletteModel: typeof rouletteModel | undefined;
  var VornVideoPokerStrategy: typeof videoPokerStrategy | undefined;
  var VornWheelModel: typeof wheelModel | undefined;
  var VornSeedActivity: SeedActivity | undefined;
  var VornSeedState: SeedState | undefined;
}
