import { own } from '../../common/json.ts';
import { outcomeOf } from '../../common/outcome.ts';
import type { OwnSportBet } from '../../common/sports/copies.ts';
import { element } from '../dom.ts';
import type { SportBetRecord } from './bets.ts';
import type { Standing } from './copier.ts';
import { isSettled, type OwnBetLists, UNCONFIRMED } from './own-bets.ts';
import { REASONS, type Reason, SPORTS } from './rules.ts';
import { amountText } from './stake.ts';

/** A bet of the feed, and where it stands by the player's rules and books. */
export type FeedRow = SportBetRecord & { readonly standing: NonNullable<Standing> | 'eligible' };

type ActivityTab = 'monitor' | 'active' | 'history';

interface TabTexts {
  readonly title: string;
  readonly columns: readonly [string, string, string, string];
  readonly label: string;
  readonly empty: readonly [title: string, text: string];
}

const TABS: Readonly<Record<ActivityTab, TabTexts>> = {
  monitor: {
    title: 'Monitor',
    columns: ['Event', 'Player', 'Odds', 'Amount'],
    label: 'Sports activity',
    empty: ['Waiting for bets', 'The bets of others appear here as they are placed.'],
  },
  active: {
    title: 'Open',
    columns: ['Event', 'Time', 'Odds', 'Bet / Return'],
    label: 'Your open sports bets',
    empty: ['No open bets', 'Your sports bets that are still in progress will appear here.'],
  },
  history: {
    title: 'Settled',
    columns: ['Event', 'Time', 'Odds', 'Bet / Return'],
    label: 'Your settled sports bets',
    empty: ['No settled bets', 'Results from your sports bets will appear here once they settle.'],
  },
};

const STANDINGS = {
  own: ['open', 'Your bet'],
  eligible: ['eligible', 'Matches your rules'],
  next: ['next', 'Being copied'],
  copied: ['copied', 'Copied'],
  uncertain: ['pending', 'Not confirmed'],
  reserved: ['observed', 'Copied before'],
} as const;

const MOST_OWN_BETS = 200;

/** What a row of the table says. */
interface RowContent {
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

/** The three lists of the sports window: everybody's bets, and the player's own. */
export function createActivity(onRefresh: () => void) {
  const tabs = Object.keys(TABS) as ActivityTab[];
  let lists: Readonly<Record<ActivityTab, readonly RowContent[]>> = { monitor: [], active: [], history: [] };
  const rows = new Map<string, BetRow>();
  let shown: ActivityTab = 'monitor';

  const buttons = tabs.map((tab) => {
    const count = element('span', { class: 'sports-tab-count number' }, '0');
    const button = element(
      'button',
      { class: 'originals-tab', type: 'button', role: 'tab' },
      TABS[tab].title,
      count,
    );
    button.addEventListener('click', () => select(tab));
    return { tab, button, count };
  });
  const bar = element(
    'div',
    { class: 'originals-tabs sports-tabs', role: 'tablist', 'aria-label': 'Sports activity' },
    ...buttons.map(({ button }) => button),
  );
  bar.addEventListener('keydown', (event) => {
    const at = tabs.indexOf(shown);
    const places = { ArrowLeft: at - 1, ArrowRight: at + 1, Home: 0, End: tabs.length - 1 };
    const place = own(places, event.key);
    if (place === undefined) return;
    event.preventDefault();
    const { tab, button } = buttons.at(place % tabs.length)!;
    select(tab);
    button.focus();
  });

  const head = element('tr', { class: 'originals-results-header' });
  const body = element('tbody');
  const table = element('table', { class: 'sports-table' }, element('thead', {}, head), body);
  const wrap = element('div', { class: 'sports-table-wrap', tabindex: 0 }, table);
  const refresh = element(
    'button',
    {
      class: 'button sports-refresh',
      type: 'button',
      title: 'Refresh sports activity',
      'aria-label': 'Refresh sports activity',
    },
    '↻',
  );
  refresh.addEventListener('click', onRefresh);
  const footer = element('footer', { class: 'muted' });
  const news = element('span');

  function select(tab: ActivityTab): void {
    shown = tab;
    for (const { tab: other, button } of buttons) {
      const isShown = other === tab;
      button.classList.toggle('active', isShown);
      button.setAttribute('aria-selected', String(isShown));
      button.tabIndex = isShown ? 0 : -1;
    }
    table.setAttribute('aria-label', TABS[tab].label);
    head.replaceChildren(...TABS[tab].columns.map((title) => element('th', { scope: 'col' }, title)));
    render();
    wrap.scrollTop = 0;
    if (tab !== 'monitor') onRefresh();
  }

  function render(): void {
    for (const { tab, count } of buttons) write(count, String(lists[tab].length));
    const list = lists[shown];
    const isHeld =
      shown === 'monitor' && body.childElementCount > 1 && wrap.matches(':hover, :focus-visible');
    write(news, isHeld ? 'Held while you point at it' : 'New activity appears automatically');
    if (isHeld) return;
    const gone = new Set(rows.keys());
    for (const [place, content] of list.entries()) {
      const key = `${shown}:${content.key}`;
      const row = rows.get(key) ?? createRow();
      rows.set(key, row);
      gone.delete(key);
      row.show(content);
      // A row that is in its place already is not touched: the list stays smooth at fifty bets a second.
      const present = body.children[place] ?? null;
      if (present !== row.element) body.insertBefore(row.element, present);
    }
    for (const key of gone) {
      rows.get(key)?.element.remove();
      rows.delete(key);
    }
    while (body.childElementCount > list.length) body.lastElementChild!.remove();
    if (list.length === 0) {
      const [title, text] = TABS[shown].empty;
      const cell = element('td', { colspan: 4 }, element('b', {}, title), text);
      body.append(element('tr', { class: 'sports-empty' }, cell));
    }
    const count = `${list.length} ${list.length === 1 ? 'bet' : 'bets'}`;
    if (shown === 'monitor') footer.replaceChildren('Latest 50 observed bets', news);
    else footer.replaceChildren(TABS[shown].label, element('span', {}, count));
  }
  select('monitor');

  const distinct = (list: readonly RowContent[]) => [...new Map(list.map((row) => [row.key, row])).values()];
  return {
    element: element(
      'section',
      { class: 'originals-card originals-results sports-activity' },
      element('div', { class: 'sports-activity-head' }, bar, refresh),
      wrap,
      footer,
    ),
    show(feed: readonly FeedRow[], { active, history }: OwnBetLists) {
      lists = {
        monitor: distinct(feed.map(readFeedRow)),
        active: distinct(active.slice(0, MOST_OWN_BETS).map(readOwnRow)),
        history: distinct(history.slice(0, MOST_OWN_BETS).map(readOwnRow)),
      };
      render();
    },
  };
}

function readFeedRow(bet: FeedRow): RowContent {
  return {
    ...describe(bet),
    state:
      bet.standing in REASONS
        ? ['observed', REASONS[bet.standing as Reason]]
        : STANDINGS[bet.standing as keyof typeof STANDINGS],
    who: bet.user,
    odds: bet.odds,
    amount: bet.amount === null ? '—' : inOwnCurrency(bet.amount, bet.currency),
    payout: ['', ''],
  };
}

function readOwnRow(bet: OwnSportBet): RowContent {
  const { amount, currency, payout, potentialMultiplier, payoutMultiplier } = bet;
  const row = {
    ...describe(bet),
    who: '',
    odds: potentialMultiplier ?? payoutMultiplier,
    amount: inOwnCurrency(amount, currency),
  };
  if (bet.status === UNCONFIRMED) {
    return { ...row, state: ['pending', 'Needs confirmation'], payout: ['', 'Check account activity'] };
  }
  if (!isSettled(bet)) {
    const isKnown = potentialMultiplier !== null && potentialMultiplier > 0;
    return {
      ...row,
      state: ['open', KNOWN_OPEN.includes(bet.status) ? 'Open' : capitalize(bet.status)],
      payout: isKnown
        ? ['Potential', inOwnCurrency(amount * potentialMultiplier, currency)]
        : ['', 'Not known yet'],
    };
  }
  const outcome = outcomeOf(amount, payout ?? 0);
  return {
    ...row,
    isLive: false,
    state: [outcome, bet.status.startsWith('settled') ? OUTCOMES[outcome] : capitalize(bet.status)],
    payout: ['Returned', inOwnCurrency(payout ?? 0, currency)],
  };
}

/** The casino's words for a bet that simply waits for its event. */
const OUTCOMES = { win: 'Won', loss: 'Lost', tie: 'Stake back' } as const;
const KNOWN_OPEN: readonly string[] = ['', 'pending', 'confirmed', 'active', 'open'];

function describe(bet: FeedRow | OwnSportBet) {
  const { outcomes } = bet;
  const names = outcomes.map(({ sport }) => own(SPORTS as Readonly<Record<string, string>>, sport) ?? sport);
  const [only] = outcomes;
  const selections = outcomes.length > 1 ? `${outcomes.length} selections` : (only?.name ?? '');
  return {
    key: bet.id || bet.iid || '',
    event: bet.event,
    about: [...new Set(names), selections].filter(Boolean).join(' · '),
    isLive: outcomes.some(({ fixtureStatus }) => LIVE.includes(fixtureStatus)),
    createdAt: bet.createdAt,
  };
}

const LIVE: readonly string[] = ['live', 'inplay', 'in_play', 'started'];

/** Bets of others are in the currency that they bet in. */
function inOwnCurrency(amount: number, currency: string): string {
  const wallet = { selectedCurrency: currency, displayFiat: false, fiatCurrency: '', currencyConfig: null };
  return amountText(amount, wallet);
}

function capitalize(words: string): string {
  return words.replace(/(^|\s)\S/g, (first) => first.toUpperCase());
}

interface BetRow {
  readonly element: HTMLElement;
  show(content: RowContent): void;
}

function createRow(): BetRow {
  const event = element('b', { class: 'sports-event' });
  const about = element('span', { class: 'muted' });
  const live = element('span', { class: 'sports-live-badge' }, 'Live');
  const state = element('span', { class: 'sports-state' });
  const who = element('span', { class: 'sports-user' });
  const time = element('span', { class: 'muted number' });
  const odds = element('td', { class: 'number' });
  const amount = element('span', { class: 'sports-amount' });
  const verb = element('span', { class: 'sports-payout-verb' });
  const payout = element('span');
  const row = element(
    'tr',
    { class: 'originals-results-row' },
    element('td', {}, event, element('span', { class: 'sports-row-extra' }, live, state, about)),
    element('td', {}, who, time),
    odds,
    element(
      'td',
      { class: 'number' },
      amount,
      element('span', { class: 'muted sports-event-description' }, verb, ' ', payout),
    ),
  );
  return {
    element: row,
    show(content) {
      const [kind, text] = content.state;
      row.dataset.bet = content.key;
      if (row.dataset.kind !== kind) row.dataset.kind = kind;
      live.hidden = !content.isLive;
      write(event, content.event);
      write(about, content.about);
      write(state, text);
      write(who, content.who);
      write(time, timeText(content.createdAt));
      write(odds, content.odds !== null && content.odds > 0 ? content.odds.toFixed(3) : '—');
      write(amount, content.amount);
      write(verb, content.payout[0]);
      write(payout, content.payout[1]);
    },
  };
}

const clockFace = new Intl.DateTimeFormat('en-GB', { timeStyle: 'medium' });

function timeText(date: string): string {
  const time = Date.parse(date);
  return Number.isNaN(time) ? '—' : clockFace.format(time);
}

/** A text that stays is not written: the page would lay the list out anew. */
function write(node: HTMLElement, text: string): void {
  if (node.textContent !== text) node.textContent = text;
}
