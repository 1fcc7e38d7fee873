import { own } from '../../common/json.ts';
import { plural } from '../../common/plural.ts';
import { actionButton, element, setText } from '../dom.ts';
import {
  type BetColumn,
  type BetRow,
  createRow,
  type FeedRow,
  readFeedRow,
  readOwnRow,
  type SportsRow,
} from './bet-row.ts';
import type { OwnBetLists } from './own-bets.ts';

type ActivityTab = 'monitor' | 'active' | 'history';

interface TabTexts {
  readonly title: string;
  readonly columns: Readonly<Record<BetColumn, string>>;
  readonly label: string;
  readonly empty: readonly [title: string, text: string];
}

const TABS: Readonly<Record<ActivityTab, TabTexts>> = {
  monitor: {
    title: 'Monitor',
    columns: { event: 'Event', player: 'Player', odds: 'Odds', money: 'Amount' },
    label: 'Sports activity',
    empty: ['Waiting for bets', 'Bets of other players appear here as they are placed.'],
  },
  active: {
    title: 'Open',
    columns: { event: 'Event', player: 'Player', odds: 'Odds', money: 'Bet / Return' },
    label: 'Your open sports bets',
    empty: ['No open bets', 'Your sports bets that are still in progress will appear here.'],
  },
  history: {
    title: 'Settled',
    columns: { event: 'Event', player: 'Player', odds: 'Odds', money: 'Bet / Return' },
    label: 'Your settled sports bets',
    empty: ['No settled bets', 'Results from your sports bets will appear here once they settle.'],
  },
};

const MOST_OWN_BETS = 200;

/** Creates the lists of the sports window: all players' bets, and the player's own open and settled bets. */
export function createActivity(onRefresh: () => void) {
  const tabs = Object.keys(TABS) as ActivityTab[];
  let lists: Readonly<Record<ActivityTab, readonly SportsRow[]>> = { monitor: [], active: [], history: [] };
  const rows = new Map<string, BetRow>();
  let shown: ActivityTab = 'monitor';
  /** The tab whose rows are in the table. Null: the table has no rows. */
  let drawn: ActivityTab | null = null;

  const buttons = tabs.map((tab) => {
    const count = element('span', { class: 'sports-tab-count number' }, '0');
    const button = actionButton(
      () => select(tab),
      { class: 'originals-tab', role: 'tab' },
      TABS[tab].title,
      count,
    );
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
  const refresh = actionButton(
    onRefresh,
    {
      class: 'button sports-refresh',
      title: 'Refresh sports activity',
      'aria-label': 'Refresh sports activity',
    },
    '↻',
  );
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
    table.dataset.list = tab;
    head.replaceChildren(
      ...Object.entries(TABS[tab].columns).map(([column, title]) =>
        element('th', { scope: 'col', 'data-column': column }, title),
      ),
    );
    render();
    wrap.scrollTop = 0;
    if (tab !== 'monitor') onRefresh();
  }

  function render(): void {
    for (const { tab, count } of buttons) setText(count, String(lists[tab].length));
    const list = lists[shown];
    // The list must not move while the player reads it.
    const isHeld = shown === 'monitor' && drawn === shown && wrap.matches(':hover, :focus-visible');
    setText(news, isHeld ? 'Paused while you point at it' : 'New activity appears automatically');
    if (isHeld) return;
    drawn = list.length > 0 ? shown : null;
    const gone = new Set(rows.keys());
    for (const [place, content] of list.entries()) {
      const key = `${shown}:${content.key}`;
      const row = rows.get(key) ?? createRow();
      rows.set(key, row);
      gone.delete(key);
      row.show(content);
      // A row that is already in its place is not touched. This keeps the list smooth at fifty bets a second.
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
    const count = `${list.length} ${plural(list.length, 'bet')}`;
    if (shown === 'monitor') footer.replaceChildren('Latest 50 observed bets', news);
    else footer.replaceChildren(TABS[shown].label, element('span', {}, count));
  }
  select('monitor');

  const distinct = (list: readonly SportsRow[]) => [...new Map(list.map((row) => [row.key, row])).values()];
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
