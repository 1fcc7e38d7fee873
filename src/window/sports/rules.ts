import { fieldsOf, own } from '../../common/json.ts';
import { MAX_OUTCOMES, type SportBetRecord, sportName } from './bets.ts';

/** The player's rules for copying the bets of others. */
export interface SportsCopySettings {
  readonly minOdds: number;
  readonly maxOdds: number;
  readonly delaySeconds: number;
  readonly liveOnly: boolean;
  /** True: only bets with several selections. False: only bets with one. */
  readonly multiOutcome: boolean;
  readonly minOutcomes: number;
  readonly maxOutcomes: number;
  readonly excludedSports: readonly string[];
}

export const DEFAULTS: SportsCopySettings = Object.freeze({
  minOdds: 1.001,
  maxOdds: 1.01,
  delaySeconds: 0,
  liveOnly: true,
  multiOutcome: false,
  minOutcomes: 2,
  maxOutcomes: 5,
  excludedSports: Object.freeze([]),
});

/** The sports that the player can exclude, by the casino's names. */
export const SPORTS = {
  football: 'Football',
  basketball: 'Basketball',
  tennis: 'Tennis',
  'table-tennis': 'Table tennis',
  hockey: 'Hockey',
  volleyball: 'Volleyball',
  baseball: 'Baseball',
  esports: 'Esports',
} as const;

const LOWEST_ODDS = 1.001;
const LONGEST_DELAY = 3600;
const MOST_EXCLUSIONS = 50;

/** An event in one of these states is over. */
export const FINISHED_FIXTURE_STATUSES: readonly string[] = [
  'ended',
  'closed',
  'cancelled',
  'canceled',
  'finished',
];

/** Reads rules that were typed or stored. If one is invalid, fails with a text for the player. */
export function normalizeConfig(settings: unknown): SportsCopySettings {
  const given = fieldsOf(settings);
  const number = (key: keyof SportsCopySettings, name: string, lowest: number, highest = Infinity) => {
    const value = own(given, key) ?? DEFAULTS[key];
    const read = typeof value === 'string' && value.trim() ? Number(value) : value;
    if (typeof read === 'number' && read >= lowest && read <= highest && Number.isFinite(read)) return read;
    const range = highest === Infinity ? `${lowest} or more` : `${lowest} to ${highest}`;
    throw new Error(`${name} must be ${range}.`);
  };
  const count = (key: 'minOutcomes' | 'maxOutcomes', name: string) => {
    const value = number(key, name, 2, MAX_OUTCOMES);
    if (!Number.isInteger(value)) throw new Error(`${name} must be a whole number.`);
    return value;
  };
  const choice = (key: 'liveOnly' | 'multiOutcome') => {
    const value = own(given, key) ?? DEFAULTS[key];
    if (typeof value !== 'boolean') throw new Error(`The rule ${key} must be on or off.`);
    return value;
  };

  const minOdds = number('minOdds', 'The minimum odds', LOWEST_ODDS);
  const maxOdds = number('maxOdds', 'The maximum odds', LOWEST_ODDS);
  const minOutcomes = count('minOutcomes', 'Minimum selections');
  const maxOutcomes = count('maxOutcomes', 'Maximum selections');
  if (maxOdds < minOdds) throw new Error('The maximum odds are below the minimum.');
  if (maxOutcomes < minOutcomes) throw new Error('The maximum number of selections is below the minimum.');
  const excluded = own(given, 'excludedSports');
  if (excluded !== undefined && !Array.isArray(excluded)) throw new Error('Sports exclusions are invalid.');
  return {
    minOdds,
    maxOdds,
    delaySeconds: number('delaySeconds', 'The delay', 0, LONGEST_DELAY),
    liveOnly: choice('liveOnly'),
    multiOutcome: choice('multiOutcome'),
    minOutcomes,
    maxOutcomes,
    excludedSports: [...new Set((excluded ?? []).slice(0, MOST_EXCLUSIONS).map(sportName))].filter((sport) =>
      Object.hasOwn(SPORTS, sport),
    ),
  };
}

/** The reasons why a bet isn't copied, as the player reads them in the list. */
export const REASONS = {
  odds_range: 'Outside your odds',
  outcome_count: 'Not your number of selections',
  excluded_sport: 'Excluded sport',
  market_unavailable: 'Market closed',
  event_finished: 'Event over',
  event_unclear: 'Event unclear',
  not_live: 'Not live',
  sport_unclear: 'Sport unclear',
  total_odds: 'Odds have changed',
  refused: 'Refused by the casino',
} as const;

export type Reason = keyof typeof REASONS;

/**
 * Returns the first reason against a bet, or null. In the feed, a bet has the odds that its player got. After
 * a look-up it has the current odds, and the state of its selections is checked too.
 */
export function ruleAgainst(bet: SportBetRecord, rules: SportsCopySettings): Reason | null {
  const { odds, outcomes } = bet;
  if (odds < rules.minOdds || odds > rules.maxOdds) return bet.verified ? 'total_odds' : 'odds_range';
  const [least, most] = rules.multiOutcome ? [rules.minOutcomes, rules.maxOutcomes] : [1, 1];
  if (outcomes.length < least || outcomes.length > most) return 'outcome_count';
  if (outcomes.some(({ sport }) => rules.excludedSports.includes(sport))) return 'excluded_sport';
  if (!bet.verified) return null;

  if (outcomes.some((one) => !one.active || one.odds === null || one.marketStatus !== 'active')) {
    return 'market_unavailable';
  }
  const events = outcomes.map(({ fixtureStatus }) => fixtureStatus);
  if (events.some((status) => FINISHED_FIXTURE_STATUSES.includes(status))) return 'event_finished';
  if (events.includes('')) return 'event_unclear';
  if (rules.liveOnly && events.some((status) => status !== 'live')) return 'not_live';
  return rules.excludedSports.length > 0 && outcomes.some(({ sport }) => !sport) ? 'sport_unclear' : null;
}

/**
 * Like `ruleAgainst`, but for the list of the feed: also excludes events that have not begun yet. The copier
 * doesn't use this, because an event may begin before the look-up.
 */
export function ruleAgainstSeen(bet: SportBetRecord, rules: SportsCopySettings): Reason | null {
  const isEarly = bet.outcomes.some(({ fixtureStatus }) => fixtureStatus && fixtureStatus !== 'live');
  return ruleAgainst(bet, rules) ?? (rules.liveOnly && isEarly ? 'not_live' : null);
}
