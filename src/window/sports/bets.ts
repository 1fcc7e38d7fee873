import { fieldsOf, isRecord } from '../../common/json.ts';
import { dataOf } from '../../common/replies.ts';
import type { OwnOutcome, OwnSportBet } from '../../common/sports/copies.ts';
import { firstText, flag, numeric, positive, text, word } from './reading.ts';

/** One selection of a bet. */
export interface SportOutcome extends OwnOutcome {
  readonly marketStatus: string;
  readonly active: boolean | null;
}

/** A bet of any player, from the casino's feed or from a look-up. */
export interface SportBetRecord {
  readonly id: string;
  /** The public number. */
  readonly iid: string;
  readonly event: string;
  readonly user: string;
  readonly odds: number;
  readonly amount: number | null;
  readonly currency: string;
  readonly createdAt: string;
  readonly outcomes: readonly SportOutcome[];
  /** Whether the bet comes from a look-up. Then the selections are in their current state. */
  readonly verified: boolean;
}

export const MAX_OUTCOMES = 20;
const LONGEST_ID = 160;
const HIDDEN_PLAYER = 'Hidden';

const ALIASES: Readonly<Record<string, string>> = {
  soccer: 'football',
  'ping-pong': 'table-tennis',
  'ice-hockey': 'hockey',
  'e-sports': 'esports',
  'counter-strike': 'esports',
  cs2: 'esports',
  dota2: 'esports',
  'dota-2': 'esports',
  'league-of-legends': 'esports',
  valorant: 'esports',
};

/** Returns one name for all the names that the casino uses for a sport. */
export function sportName(name: unknown): string {
  const slug = text(name, 80).toLowerCase();
  return Object.hasOwn(ALIASES, slug) ? ALIASES[slug]! : slug;
}

/** Reads the event of a selection. The casino's answers have it in different places. */
function readEvent(selection: unknown) {
  const { fixture, outcome } = fieldsOf(selection);
  const event = fieldsOf(fixture ?? fieldsOf(fieldsOf(fieldsOf(outcome).market).game).fixture);
  const { slug } = fieldsOf(fieldsOf(fieldsOf(event.tournament).category).sport);
  const plain = fieldsOf(fieldsOf(selection).sport);
  return {
    sport: sportName(firstText(80, slug, plain.slug, plain.name)),
    fixtureName: firstText(240, event.name, fieldsOf(selection).fixtureName),
    fixtureStatus: word(event.status),
  };
}

function readOutcome(selection: unknown, verified: boolean): SportOutcome | null {
  if (!isRecord(selection)) return null;
  const nested = fieldsOf(selection.outcome);
  const source = verified && isRecord(selection.outcome) ? nested : selection;
  const id = text(source.id, LONGEST_ID);
  if (!id) return null;
  return {
    id,
    odds: positive(source.odds),
    name: firstText(240, nested.name, selection.name),
    ...readEvent(selection),
    marketStatus: word(fieldsOf(selection.market ?? nested.market).status),
    active: flag(source.active),
  };
}

/**
 * Returns null if the entry is no complete sports bet: the feed also contains bets on races. `seen`: the same
 * bet as the feed showed it.
 */
function readBet(entry: unknown, verified: boolean, seen?: SportBetRecord): SportBetRecord | null {
  if (!isRecord(entry)) return null;
  const bet = isRecord(entry.bet) ? entry.bet : entry;
  const list = Array.isArray(bet.outcomes) ? bet.outcomes : [];
  if (bet.__typename !== 'SportBet' || list.length === 0 || list.length > MAX_OUTCOMES) return null;
  const outcomes = list.flatMap((selection) => readOutcome(selection, verified) ?? []);
  if (new Set(outcomes.map(({ id }) => id)).size !== list.length) return null;

  const id = firstText(LONGEST_ID, bet.id, seen?.id, entry.id);
  const iid = firstText(LONGEST_ID, entry.iid, fieldsOf(bet.bet).iid, seen?.iid);
  const product = outcomes.reduce((total, { odds }) => total * (odds ?? Number.NaN), 1);
  const told = verified ? null : positive(bet.potentialMultiplier ?? bet.payoutMultiplier);
  const odds = told ?? product;
  if (!(id || iid) || !Number.isFinite(odds) || odds <= 1) return null;
  return {
    id,
    iid,
    event: eventOf(outcomes, seen?.event),
    user: firstText(80, fieldsOf(bet.user).name, seen?.user) || HIDDEN_PLAYER,
    odds,
    amount: positive(bet.amount),
    currency: firstText(20, bet.currency, seen?.currency).toLowerCase(),
    createdAt: firstText(60, bet.createdAt, seen?.createdAt),
    outcomes,
    verified,
  };
}

function eventOf(outcomes: readonly { readonly fixtureName: string }[], seen = ''): string {
  if (outcomes.length > 1) return `Multi (${outcomes.length})`;
  return outcomes[0]?.fixtureName || seen || 'Sports event';
}

export function normalizeFeedBet(entry: unknown): SportBetRecord | null {
  return readBet(entry, false);
}

/** Reads the answer to a look-up. `seen`: the same bet as the feed showed it. */
export function normalizeLookupBet(reply: unknown, seen: SportBetRecord): SportBetRecord | null {
  return readBet(dataOf(reply).bet, true, seen);
}

/** Reads one of the player's own bets. `wrapper`: the entry of the casino's list that contains the bet. */
export function normalizeOwnBet(bet: unknown, wrapper?: unknown): OwnSportBet | null {
  if (!isRecord(bet) || (bet.__typename ?? 'SportBet') !== 'SportBet') return null;
  const id = text(bet.id, LONGEST_ID);
  const amount = numeric(bet.amount);
  const currency = text(bet.currency, 20).toLowerCase();
  const list = bet.outcomes ?? [];
  const isList = Array.isArray(list) && list.length <= MAX_OUTCOMES && list.every(isRecord);
  if (!id || amount === null || amount < 0 || !currency || !isList) return null;
  const outcomes = list.map(readOwnOutcome);
  const payout = numeric(bet.payout);
  return {
    id,
    iid: firstText(LONGEST_ID, fieldsOf(wrapper).iid, fieldsOf(bet.bet).iid) || null,
    amount,
    currency,
    status: word(bet.status),
    active: flag(bet.active),
    payout: payout !== null && payout >= 0 ? payout : null,
    payoutMultiplier: numeric(bet.payoutMultiplier),
    potentialMultiplier: numeric(bet.potentialMultiplier),
    createdAt: text(bet.createdAt, 60),
    updatedAt: text(bet.updatedAt, 60),
    event: eventOf(outcomes),
    outcomes,
  };
}

function readOwnOutcome(selection: unknown): OwnOutcome {
  const { outcome, id, odds, name } = fieldsOf(selection);
  return {
    id: firstText(LONGEST_ID, fieldsOf(outcome).id, id),
    odds: numeric(odds),
    name: firstText(240, fieldsOf(outcome).name, name),
    ...readEvent(selection),
  };
}

/**
 * Returns the keys of a bet. The bet is not copied if one of them is reserved. So nothing is copied twice,
 * not even when another player bets on the same selections.
 */
export function reservationKeys({ id, iid, outcomes }: SportBetRecord): readonly string[] {
  const ids = outcomes.map((outcome) => outcome.id).sort();
  return [
    ...(id ? [`id:${id}`] : []),
    ...(iid ? [`iid:${iid}`] : []),
    ...(ids.length ? [`selections:${JSON.stringify(ids)}`] : []),
  ];
}
