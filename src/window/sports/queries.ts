/*
 * The casino's names in sports requests. If the casino changes them, change them here. Only `DECIDED` is
 * elsewhere, because the main process needs it too.
 */
import { DECIDED } from '../../common/sports/copies.ts';

export const SPORTS_PATH = '/_api/v1/graphql';

export const BET_TYPE = { sports: 'sports', esports: 'esports' } as const;

/** The states of the bets in the casino's history. */
export const DEFAULT_HISTORY_STATUS = [
  'settled',
  'settledManual',
  'settledPending',
  'cancelled',
  'cancelPending',
  'cashout',
  'rejected',
] as const;

/** The states in which the payout is final, in lower case. In any other state, a bet counts as open. */
export const FINAL_STATUSES: readonly string[] = [...DECIDED, 'cancelled', 'cashout', 'rejected'];

const OUTCOMES = `outcomes {
      id
      odds
      totalOdds
      status
      outcome { id active odds name }
      market { id name status }
      fixture { id name status tournament { category { sport { slug } } } }
    }`;

const SPORT_BET = `__typename
    ... on SportBet {
      id amount currency status active payout payoutMultiplier potentialMultiplier createdAt updatedAt
      user { name }
      ${OUTCOMES}
    }`;

const PLACED =
  'id user { id name } amount currency payoutMultiplier potentialMultiplier outcomes { id odds }';

export const QUERIES = {
  feed: `subscription VornSportsFeed {
  allSportBets {
    id
    iid
    bet { ${SPORT_BET} }
  }
}`,
  lookup: `query VornSportsLookup($iid: String, $betId: String) {
  bet(iid: $iid, betId: $betId) {
    id
    iid
    bet { ${SPORT_BET} }
  }
}`,
  active: `query VornSportsActive($limit: Int!, $offset: Int!) {
  user {
    id
    name
    activeSportBets(limit: $limit, offset: $offset) { ${SPORT_BET} }
  }
}`,
  history: `query VornSportsHistory($limit: Int!, $offset: Int!, $status: [SportBetStatusEnum!]) {
  user {
    id
    name
    sportBetList(limit: $limit, offset: $offset, status: $status) {
      id
      iid
      bet { ${SPORT_BET} }
    }
  }
}`,
  place: `mutation VornSportsBet($amount: Float!, $currency: CurrencyEnum!, $outcomeIds: [String!]!, $oddsChange: SportOddsChangeEnum!, $identifier: String, $betType: SportBetTypeEnum!) {
  sportBet(amount: $amount, currency: $currency, outcomeIds: $outcomeIds, oddsChange: $oddsChange, identifier: $identifier, betType: $betType) { ${PLACED} }
}`,
  placeEsports: `mutation VornSportsBet($amount: Float!, $currency: CurrencyEnum!, $outcomeIds: [String!]!, $oddsChange: SportOddsChangeEnum!, $betType: SportBetTypeEnum!) {
  sportBet(amount: $amount, currency: $currency, outcomeIds: $outcomeIds, oddsChange: $oddsChange, betType: $betType) { ${PLACED} }
}`,
} as const;
