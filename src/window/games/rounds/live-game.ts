import type { GraphqlBody } from '../../../common/bridge.ts';
import type { GraphqlSubscription } from '../../../common/graphql-ws.ts';

/** Describes a game that the casino plays for all players at once. */
export interface LiveGame {
  readonly id: 'crash' | 'slide';
  readonly title: string;
  /** The player's word for the bets of one request. */
  readonly unit: 'bet' | 'batch';
  /** The states of a round, in order. Bets are possible in the first, and the last has the result. */
  readonly phases: readonly string[];
  /** Bets are only sent if more than this is left of the first phase. Default: no limit. */
  readonly closesMs?: number;
  /** The query for the state of the game and the player's open bets. */
  readonly init: GraphqlBody;
  /** The query for the player's latest bets. `offset`: how many of them to skip. */
  readonly ownBets: (offset: number) => GraphqlBody;
  readonly bet: Required<Pick<GraphqlBody, 'operationName'>> & GraphqlBody;
  /** The subscriptions of the live socket, by their ids. */
  readonly feeds: Readonly<Record<string, GraphqlSubscription>>;
}

/** The number of the player's bets in one answer. */
export const PAGE = 50;

const CRASH_BET = `__typename id user { id } payoutMultiplier gameId amount payout currency result updatedAt
  cashoutAt`;
const CRASH_ROUND = `__typename id status multiplier startTime nextRoundIn crashpoint elapsed timestamp
  cashedIn { ${CRASH_BET} } cashedOut { ${CRASH_BET} }`;

export const CRASH: LiveGame = {
  id: 'crash',
  title: 'Crash',
  unit: 'bet',
  phases: ['starting', 'pending', 'start', 'in_progress', 'crash'],
  init: {
    operationName: 'CrashGameInit',
    query: `query CrashGameInit {
      crashGame { ${CRASH_ROUND} }
      crashGameList { ${CRASH_ROUND} }
      user { id activeCrashBet { ${CRASH_BET} } }
    }`,
    variables: {},
  },
  ownBets: (offset) => ({
    operationName: 'VornCrashReconcile',
    query: `query VornCrashReconcile($offset: Int = 0) {
      user {
        id
        activeCrashBet { ${CRASH_BET} }
        houseBetList(limit: ${PAGE}, offset: $offset) {
          id iid bet { __typename ... on MultiplayerCrashBet { ${CRASH_BET} } }
        }
      }
    }`,
    variables: { offset },
  }),
  bet: {
    operationName: 'MultiplayerCrashBet',
    query: `mutation MultiplayerCrashBet($amount: Float!, $currency: CurrencyEnum!, $cashoutAt: Float!) {
      multiplayerCrashBet(amount: $amount, currency: $currency, cashoutAt: $cashoutAt) {
        ${CRASH_BET}
        user { id activeCrashBet { ${CRASH_BET} } }
      }
    }`,
  },
  feeds: {
    'vorn-crash': {
      query: `subscription Crash {
        crash { event { __typename
          ... on MultiplayerCrash { ${CRASH_ROUND} }
          ... on MultiplayerCrashBet { ${CRASH_BET} }
        } }
      }`,
    },
    'vorn-crash-multiplier': {
      query: 'subscription CrashMultiplier { crashMultiplier { __typename id elapsed multiplier } }',
    },
  },
};

const SLIDE_BET = `${CRASH_BET} createdAt`;
const SLIDE_ROUND = `__typename id status multiplier elapsed nextRoundIn startTime timestamp numbers
  cashedIn { ${SLIDE_BET} }`;

export const SLIDE: LiveGame = {
  id: 'slide',
  title: 'Slide',
  unit: 'batch',
  phases: ['starting', 'pending', 'result'],
  closesMs: 1000,
  init: {
    operationName: 'SlideGameInit',
    query: `query SlideGameInit($isAuthenticated: Boolean = true) {
      slideGame { ${SLIDE_ROUND} }
      slideGameList { ${SLIDE_ROUND} }
      activeSlideBets { ${SLIDE_BET} }
      user @include(if: $isAuthenticated) { id activeSlideBet { ${SLIDE_BET} } }
    }`,
    variables: { isAuthenticated: true },
  },
  ownBets: (offset) => ({
    operationName: 'VornSlideReconcile',
    query: `query VornSlideReconcile($offset: Int = 0) {
      activeSlideBets { ${SLIDE_BET} }
      user {
        id
        activeSlideBet { ${SLIDE_BET} }
        houseBetList(limit: ${PAGE}, offset: $offset) {
          bet { __typename ... on MultiplayerSlideBet { ${SLIDE_BET} } }
        }
      }
    }`,
    variables: { offset },
  }),
  bet: {
    operationName: 'SlideBets',
    query: `mutation SlideBets($currency: CurrencyEnum!, $identifier: String!, $bets: [SlideBetInput!]!) {
      slideBets(currency: $currency, identifier: $identifier, bets: $bets) { ${SLIDE_BET} }
    }`,
  },
  feeds: {
    'vorn-slide': {
      query: `subscription slide {
        slide { __typename event { __typename
          ... on MultiplayerSlide { ${SLIDE_ROUND} }
          ... on MultiplayerSlideBet { ${SLIDE_BET} }
        } }
      }`,
    },
  },
};
