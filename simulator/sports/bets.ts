import type { Fields } from '../game.ts';
import type { Offer, Selection } from './events.ts';

/** A sports bet of anybody. */
export interface SportBet {
  readonly id: string;
  /** The public number, as "sport:123456789". */
  readonly iid: string;
  readonly type: 'SportBet' | 'RacingBet';
  readonly user: string;
  readonly currency: string;
  readonly amount: number;
  readonly selections: readonly Selection[];
  /** What the player gets of all selections together. */
  readonly odds: number;
  readonly at: string;
  status: string;
  payout: number;
}

export const multiplierOf = (selections: readonly Selection[], at: 'first' | 'later') =>
  Number(selections.reduce((product, one) => product * one[at].odds, 1).toPrecision(12));

/** As the feed shows a bet when it is placed (`first`), or as it stands when somebody asks for it. */
export function describeSportBet(bet: SportBet, at: 'first' | 'later'): Fields {
  return {
    __typename: 'Bet',
    id: bet.id,
    iid: bet.iid,
    bet: describeBet(bet, at),
  };
}

export function describeBet(bet: SportBet, at: 'first' | 'later'): Fields {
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
