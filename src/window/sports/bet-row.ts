import { own } from '../../common/json.ts';
import { outcomeOf } from '../../common/outcome.ts';
import { plural } from '../../common/plural.ts';
import type { OwnSportBet } from '../../common/sports/copies.ts';
import { element, setText } from '../dom.ts';
import type { SportBetRecord } from './bets.ts';
import type { CopyStanding } from './copier.ts';
import { isSettled, UNCONFIRMED } from './own-bets.ts';
import { REASONS, SPORTS } from './rules.ts';
import { amountText } from './stake.ts';

/** A bet from the feed. `standing` says whether it was copied, and whether it matches the player's rules. */
export type FeedRow = SportBetRecord & { readonly standing: NonNullable<CopyStanding> | 'eligible' };

export interface SportsRow {
  readonly key: string;
  readonly event: string;
  readonly about: string;
  readonly isLive: boolean;
  readonly state: readonly [kind: string, text: string];
  readonly who: string;
  readonly createdAt: string;
  readonly odds: number | null;
  readonly amount: string;
  readonly payout: readonly [verb: string, amount: string];
}

const STANDINGS: Readonly<Record<FeedRow['standing'], string>> = {
  ...REASONS,
  own: 'Your bet',
  eligible: 'Matches your rules',
  next: 'Being copied',
  copied: 'Copied',
  uncertain: 'Not confirmed',
  reserved: 'Copied before',
};

export function readFeedRow(bet: FeedRow): SportsRow {
  return {
    ...describe(bet),
    state: [bet.standing, STANDINGS[bet.standing]],
    who: bet.user,
    odds: bet.odds,
    amount: bet.amount === null ? '—' : inOwnCurrency(bet.amount, bet.currency),
    payout: ['', ''],
  };
}

export function readOwnRow(bet: OwnSportBet): SportsRow {
  const { amount, currency, payout, potentialMultiplier, payoutMultiplier } = bet;
  const row = {
    ...describe(bet),
    who: STANDINGS.own,
    odds: potentialMultiplier ?? payoutMultiplier,
    amount: inOwnCurrency(amount, currency),
  };
  if (bet.status === UNCONFIRMED) {
    return { ...row, state: ['uncertain', 'Needs confirmation'], payout: ['', 'Check account activity'] };
  }
  if (!isSettled(bet)) {
    const isKnown = potentialMultiplier !== null && potentialMultiplier > 0;
    return {
      ...row,
      state: ['open', KNOWN_OPEN.includes(bet.status) ? 'Open' : titleCase(bet.status)],
      payout: isKnown
        ? ['Potential', inOwnCurrency(amount * potentialMultiplier, currency)]
        : ['', 'Not known yet'],
    };
  }
  const outcome = outcomeOf(amount, payout ?? 0);
  return {
    ...row,
    isLive: false,
    state: [outcome, bet.status.startsWith('settled') ? OUTCOMES[outcome] : titleCase(bet.status)],
    payout: ['Returned', inOwnCurrency(payout ?? 0, currency)],
  };
}

const OUTCOMES = { win: 'Won', loss: 'Lost', tie: 'Stake back' } as const;

/** The casino's words for a bet that only waits for the end of its event. */
const KNOWN_OPEN: readonly string[] = ['', 'pending', 'confirmed', 'active', 'open'];

function describe(bet: FeedRow | OwnSportBet) {
  const { outcomes } = bet;
  const names = outcomes.map(({ sport }) => own(SPORTS as Readonly<Record<string, string>>, sport) ?? sport);
  const { length } = outcomes;
  const count = length > 0 && `${length} ${plural(length, 'selection')}`;
  const name = length === 1 && outcomes[0]!.name;
  return {
    key: bet.id || bet.iid || '',
    event: bet.event,
    // In a narrow window, the end of this text is cut.
    about: [...new Set(names), name, count].filter(Boolean).join(' · '),
    isLive: outcomes.some(({ fixtureStatus }) => LIVE.includes(fixtureStatus)),
    createdAt: bet.createdAt,
  };
}

const LIVE: readonly string[] = ['live', 'inplay', 'in_play', 'started'];

/** Formats an amount in the currency of its bet, which may not be the player's. */
function inOwnCurrency(amount: number, currency: string): string {
  const wallet = { selectedCurrency: currency, displayFiat: false, fiatCurrency: '', currencyConfig: null };
  return amountText(amount, wallet);
}

function titleCase(words: string): string {
  return words.replace(/(^|\s)\S/g, (first) => first.toUpperCase());
}

/** The styles use these names too. */
export type BetColumn = 'event' | 'player' | 'odds' | 'money';

export interface BetRow {
  readonly element: HTMLElement;
  show(content: SportsRow): void;
}

export function createRow(): BetRow {
  const cell = (column: BetColumn, ...content: readonly HTMLElement[]) =>
    element('td', { 'data-column': column }, ...content);
  const event = element('b', { class: 'sports-event' });
  const about = element('span', { class: 'muted' });
  const live = element('span', { class: 'sports-live-badge' }, 'Live');
  const state = element('span', { class: 'sports-state' });
  const who = element('span', { class: 'sports-user' });
  const time = element('span', { class: 'muted number' });
  const odds = cell('odds');
  const amount = element('span', { class: 'sports-amount' });
  const verb = element('span', { class: 'sports-payout-verb' });
  const payout = element('span');
  const row = element(
    'tr',
    { class: 'originals-results-row' },
    cell('event', event, element('span', { class: 'sports-row-extra' }, live, state, about)),
    cell('player', who, time),
    odds,
    cell('money', amount, element('span', { class: 'muted sports-event-description' }, verb, ' ', payout)),
  );
  return {
    element: row,
    show(content) {
      const [kind, text] = content.state;
      row.dataset.bet = content.key;
      if (row.dataset.kind !== kind) row.dataset.kind = kind;
      live.hidden = !content.isLive;
      setText(event, content.event);
      setText(about, content.about);
      setText(state, text);
      setText(who, content.who);
      setText(time, timeText(content.createdAt));
      if (time.title !== content.createdAt) time.title = content.createdAt;
      setText(odds, content.odds !== null && content.odds > 0 ? content.odds.toFixed(3) : '—');
      setText(amount, content.amount);
      setText(verb, content.payout[0]);
      setText(payout, content.payout[1]);
    },
  };
}

const clockFace = new Intl.DateTimeFormat('en-GB', { timeStyle: 'medium' });

function timeText(date: string): string {
  const time = Date.parse(date);
  return Number.isNaN(time) ? '—' : clockFace.format(time);
}
