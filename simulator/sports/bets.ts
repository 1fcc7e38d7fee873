/*
 * Defines a sports bet and turns it into the records that feeds and queries return. The caller
 * chooses between the `first` and `later` offer of the selections, and that choice is handed down
 * to each outcome. The stake, the combined odds and the state come from the bet itself, so they
 * are the same in both views.
 */
import type { Fields } from '../game.ts';
import type { Offer, Selection } from './events.ts';

/** A sports bet of an account or of a stranger. */
export interface SportBet {
  readonly id: string;
  /** The public number, for example "sport:123456789". */
  readonly iid: string;
  readonly type: 'SportBet' | 'RacingBet';
  readonly user: string;
  readonly currency: string;
  readonly amount: number;
  readonly selections: readonly Selection[];
  /** The odds of all selections together. */
  readonly odds: number;
  readonly at: string;
  /**
   * Together with `payout`, the only part that changes: "confirmed" while the bet is open, then
   * "settled".
   */
  status: string;
  payout: number;
}

/**
 * Rounding to 12 digits removes floating-point noise: 1.1 times 1.1 gives 1.21, not
 * 1.2100000000000002. An empty list gives 1.
 */
export const multiplierOf = (selections: readonly Selection[], at: 'first' | 'later') =>
  Number(selections.reduce((product, one) => product * one[at].odds, 1).toPrecision(12));

/** `first`: as the feed shows the bet when it is placed. `later`: as a query returns it afterwards. */
export function describeSportBet(bet: SportBet, at: 'first' | 'later'): Fields {
  return {
    __typename: 'Bet',
    id: bet.id,
    iid: bet.iid,
    bet: describeBet(bet, at),
  };
}

export function describeBet(bet: SportBet, at: 'first' | 'later'): Fields {
  // The payout multiplier is 0 while the bet is open. After that, a stake of 2 with a payout of 5
  // gives 2.5, so the amount must not be 0.
  const { id, type, user, currency, amount, odds, status, payout } = bet;
  const isOpen = status === 'confirmed';
  return {
    __typename: type,
    id,
    user: { __typename: 'User', name: user },
    currency,
    amount,
    status,
    active: isOpen,
    payout,
    payoutMultiplier: isOpen ? 0 : payout / amount,
    potentialMultiplier: odds,
    createdAt: bet.at,
    updatedAt: bet.at,
    outcomes: bet.selections.map((selection) => describeSelection(selection, selection[at])),
  };
}

/**
 * Outcomes of the same market share a market id, because it is made of the match and the market
 * name.
 */
function describeSelection({ id, name, market, fixture }: Selection, offer: Offer): Fields {
  const sport = { __typename: 'SportSport', slug: fixture.sport };
  return {
    __typename: 'SportBetOutcome',
    id,
    odds: offer.odds,
    totalOdds: offer.odds,
    status: 'pending',
    outcome: { __typename: 'SportMarketOutcome', id, active: offer.active, odds: offer.odds, name },
    market: {
      __typename: 'SportMarket',
      id: `${fixture.id}:${market}`,
      name: market,
      status: offer.marketStatus,
    },
    fixture: {
      __typename: 'SportFixture',
      id: fixture.id,
      name: fixture.name,
      status: offer.fixtureStatus,
      tournament: { __typename: 'SportTournament', category: { __typename: 'SportCategory', sport } },
    },
  };
}
