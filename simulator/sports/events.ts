/*
 * Invents matches together with everything that can be bet on them. `openFixture` draws the sport,
 * the two sides and the state, then gives each outcome two offers: the one shown at first and the
 * one that holds afterwards. Both are fixed at once, so nothing here changes when a match goes on.
 * A match and its selections refer to each other, so they can't be turned into JSON as they are.
 */
import { randomUUID } from 'node:crypto';
import { type Draw, drawBelow, drawDifferent } from '../fair.ts';

/** A match that players can bet on. */
export interface Fixture {
  readonly id: string;
  readonly name: string;
  readonly sport: string;
  readonly status: string;
  readonly selections: readonly Selection[];
}

/** An outcome that players can bet on. */
export interface Selection {
  readonly id: string;
  readonly name: string;
  readonly market: string;
  readonly fixture: Fixture;
  /** The offer when strangers bet on the selection. `later`: the offer at any time after that. */
  readonly first: Offer;
  readonly later: Offer;
}

export interface Offer {
  readonly odds: number;
  readonly active: boolean;
  readonly marketStatus: string;
  readonly fixtureStatus: string;
}

/** The casino's name of each sport, with its teams or players. */
const SPORTS: readonly (readonly [slug: string, sides: string])[] = [
  ['soccer', 'Norvik United,Costa Azul,Lindholm,Real Arona,Tarnby,Vilanova,Eastmere,Puerto Viejo'],
  ['basketball', 'Harbor Kings,Redwood,Capital Owls,Bay Comets,Iron Hill,Granite City'],
  ['tennis', 'M. Okoye,L. Farkas,S. Duarte,J. Lindqvist,A. Moreau,T. Haddad,K. Novotna'],
  ['table-tennis', 'W. Chen,P. Karlsson,D. Horvat,Y. Mori,E. Costa'],
  ['ice-hockey', 'Polar Bears,Norsund,Kirkland,Blue Falcons,Ostrava Ice'],
  ['volleyball', 'Sirena,Volta,Arco,Montalto'],
  ['baseball', 'Riverside,Old Town Nine,Summit,Lakeview'],
  ['counter-strike', 'Nightshift,Paper Tigers,Zero Ping,Lumen'],
  ['dota-2', 'Old Gods,Third Lane,Roshfall,Ember'],
];

/**
 * A market without picks offers the two sides of the match instead. With these three markets, each
 * match has 6 selections.
 */
const MARKETS: readonly (readonly [name: string, ...picks: string[]])[] = [
  ['Winner'],
  ['Total', 'Over 2.5', 'Under 2.5'],
  ['Next point'],
];

export function openFixture(draw: Draw): Fixture {
  const [sport, names] = SPORTS[drawBelow(draw, SPORTS.length)]!;
  const sides = names.split(',');
  const [home, away] = drawDifferent(draw, 2, sides.length).map((side) => sides[side]!);
  const status = draw() < 0.75 ? 'live' : 'active';
  const ended = draw() < 0.05;
  const selections: Selection[] = [];
  // The match gets the list while it is still empty, because each selection needs a reference to
  // the match. The loop below fills that same list.
  const fixture: Fixture = { id: randomUUID(), name: `${home} - ${away}`, sport, status, selections };
  for (const [market, ...picks] of MARKETS) {
    // Drawn once for each market, so its outcomes are suspended together. `active` is drawn for
    // each outcome.
    const isOpen = draw() > 0.08;
    for (const name of picks.length ? picks : [home!, away!]) {
      const first = { odds: drawOdds(draw), active: true, marketStatus: 'active', fixtureStatus: status };
      // In 15% of cases the gain is multiplied by 0.5 to 2.5. Odds of 3 with a factor of 0.5
      // become 2, because only the part above 1 is scaled.
      const moves = draw() < 0.15 ? 0.5 + draw() * 2 : 1;
      const later = {
        odds: round(1 + (first.odds - 1) * moves),
        active: draw() > 0.04,
        marketStatus: isOpen ? 'active' : 'suspended',
        fixtureStatus: ended ? 'ended' : status,
      };
      selections.push({ id: randomUUID(), name, market, fixture, first, later });
    }
  }
  return fixture;
}

/** The gain (odds minus 1) is between 0.001 and 13, evenly spread on a logarithmic scale. */
function drawOdds(draw: Draw): number {
  // A draw of 0 gives 1.001, and 0.5 gives 1.126, so low odds are common and high ones rare.
  return round(1 + 10 ** (draw() * 4 - 2.9));
}

function round(odds: number): number {
  // The lower limit keeps odds above 1 even when a small gain shrinks: 1.0004 would round to 1,
  // but becomes 1.001.
  return Math.max(1.001, Number(odds.toFixed(3)));
}
