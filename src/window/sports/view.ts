import { messageOf } from '../../common/errors.ts';
import { createSiteButton } from '../casino/open-site.ts';
import { actionButton, element, isStopKey, setDisabled, setText } from '../dom.ts';
import { setBegins } from '../start-button.ts';
import { createActivity } from './activity.ts';
import type { FeedRow } from './bet-row.ts';
import type { Say, SportsSettings, Tone } from './copier.ts';
import type { Connection } from './live-bets.ts';
import { createOddsScale } from './odds-scale.ts';
import type { OwnBetLists, SportsSessionSummary } from './own-bets.ts';
import { createRulesPanel } from './rules-panel.ts';
import { amountText, type SportsWallet } from './stake.ts';

export interface SportsViewOptions {
  readonly root: HTMLElement;
  readonly apiUrl: string;
  readonly settings: SportsSettings;
  /** If a callback fails, the status line shows the error. */
  readonly onStart: (settings: SportsSettings) => Promise<void>;
  readonly onStop: () => Promise<void>;
  readonly onSettings: (settings: SportsSettings) => Promise<void>;
  readonly onRefresh: () => void;
  readonly onConnect: () => void;
}

export interface SportsView {
  setBets(feed: readonly FeedRow[], own: OwnBetLists): void;
  setSummary(summary: SportsSessionSummary): void;
  setWallet(wallet: SportsWallet): void;
  /** Changes the Bet Amount without a call of `onSettings`. */
  setAmount(amount: number): void;
  setRunning(isRunning: boolean, options: { readonly finishing: boolean }): void;
  setConnection(connection: Connection): void;
  readonly setStatus: Say;
  /** The tone of the message that the player reads now. */
  readonly tone: Tone;
  dispose(): void;
}

const CONNECTIONS: Readonly<Record<Connection, string>> = {
  connecting: 'Connecting',
  connected: 'Live',
  reconnecting: 'Reconnecting',
  offline: 'Offline',
};

const FIRST_STATUS = 'Set your rules, then start copying.';
const LONGEST_STATUS = 2048;

/** Creates the screen of the sports window. It only shows data and reports clicks. The controller decides. */
export function createSportsView(options: SportsViewOptions): SportsView {
  const { root, onStart, onStop, onSettings, onRefresh, onConnect } = options;
  const ending = new AbortController();
  let run: 'idle' | 'running' | 'finishing' = 'idle';
  let isBusy = false;
  const { title } = document;
  let wallet: SportsWallet | null = null;

  const status = element('div', { class: 'originals-status sports-status', role: 'status' }, FIRST_STATUS);
  const site = createSiteButton(options.apiUrl);
  site.hidden = true;
  /** The status says why the player's last action has failed. */
  let isComplaint = false;
  let shownTone: Tone = 'info';
  const setStatus: Say = (text, tone, needsPlayer = false) => {
    isComplaint = false;
    shownTone = tone;
    setText(status, text.slice(0, LONGEST_STATUS));
    site.hidden = !needsPlayer;
    status.dataset.kind = tone;
  };
  const attempt = async (act: () => Promise<void>) => {
    try {
      await act();
      // The player has corrected the error.
      if (isComplaint) setStatus(FIRST_STATUS, 'info');
    } catch (error) {
      setStatus(messageOf(error), 'error');
      isComplaint = true;
    }
  };

  const connection = element('span', { class: 'sports-connection-text', role: 'status' });
  const connect = actionButton(onConnect, { class: 'button', hidden: true }, 'Connect');
  const badge = element(
    'div',
    { class: 'originals-run-state sports-connection', 'data-state': 'connecting' },
    connection,
  );

  const metric = (caption: string, name: string) => {
    const value = element('dd', { class: `number sports-${name}` }, '—');
    return { value, row: element('div', {}, element('dt', {}, caption), value) };
  };
  const staked = metric('Staked', 'staked');
  const returned = metric('Returned', 'returned');
  const profit = metric('Settled profit', 'profit');
  const session = element('p', { class: 'sports-session-meta' });

  const scale = createOddsScale();
  const activity = createActivity(onRefresh);
  const rules = createRulesPanel(options.settings, () => {
    scale.setRange(rules.read());
    void attempt(() => onSettings(rules.read()));
  });

  const live = element(
    'section',
    { class: 'originals-card originals-stage sports-live' },
    element(
      'header',
      {},
      element(
        'div',
        {},
        element('p', { class: 'label' }, 'Live activity'),
        element('h2', {}, 'Copy sports bets'),
      ),
      connect,
      badge,
    ),
    scale.element,
    element('dl', { class: 'sports-summary' }, staked.row, returned.row, profit.row),
    session,
  );
  const layout = element(
    'section',
    { class: 'originals-layout', 'aria-label': 'Sports', 'data-run': 'idle' },
    element('div', { class: 'originals-left' }, live, activity.element),
    element('div', { class: 'originals-right' }, rules.element),
  );
  activity.element.prepend(element('div', { class: 'sports-status-line' }, status, site));
  root.append(layout);

  const refreshControls = () => {
    const label = run === 'running' ? 'Stop' : 'Start copying';
    const busy = run === 'running' ? 'Stopping…' : 'Starting…';
    rules.start.textContent = run === 'finishing' ? 'Finishing…' : isBusy ? busy : label;
    setBegins(rules.start, run === 'idle');
    setDisabled(rules.start, run === 'finishing' || isBusy);
    // Copying starts with the rules that were set when the player pressed Start, so they are locked now.
    rules.lock(run === 'finishing' || (isBusy && run === 'idle'));
    layout.dataset.run = run;
  };
  const press = async () => {
    if (isBusy || run === 'finishing') return;
    isBusy = true;
    refreshControls();
    await attempt(() => (run === 'running' ? onStop() : onStart(rules.read())));
    isBusy = false;
    refreshControls();
  };
  rules.start.addEventListener('click', press);
  document.addEventListener(
    'keydown',
    (event) => {
      if (!isStopKey(event)) return;
      if (run === 'running') void press();
      // Copying is about to start, and this cancels the start.
      else if (isBusy && run === 'idle') void attempt(onStop);
    },
    { signal: ending.signal },
  );
  refreshControls();
  scale.setRange(options.settings);

  return {
    setBets(feed, own) {
      activity.show(feed, own);
      scale.show(feed);
    },
    setSummary(summary) {
      const money = (amount: number) => (wallet ? amountText(amount, wallet) : '—');
      staked.value.textContent = money(summary.staked);
      returned.value.textContent = money(summary.returned);
      profit.value.textContent = `${summary.profit > 0 ? '+' : ''}${money(summary.profit)}`;
      profit.value.dataset.sign =
        summary.profit > 0 ? 'positive' : summary.profit < 0 ? 'negative' : 'neutral';
      session.replaceChildren(...describeSession(summary, wallet?.selectedCurrency ?? ''));
      document.title = run === 'running' ? `${profit.value.textContent} – ${title}` : title;
    },
    setWallet(next) {
      wallet = next;
      rules.setWallet(next);
    },
    setAmount: rules.setAmount,
    setRunning(isRunning, { finishing }) {
      run = finishing ? 'finishing' : isRunning ? 'running' : 'idle';
      refreshControls();
    },
    setConnection(state) {
      badge.dataset.state = state;
      connection.textContent = CONNECTIONS[state];
      connect.hidden = state !== 'offline';
    },
    setStatus,
    get tone() {
      return shownTone;
    },
    dispose() {
      ending.abort();
      document.title = title;
      layout.remove();
    },
  };
}

/** Counts only the copies in one currency, like the sums. */
function describeSession(
  { copies, wins, losses, uncertain }: SportsSessionSummary,
  currency: string,
): Node[] {
  const count = (name: string, value: number, caption: string, before = '') =>
    element('span', { class: name }, before, element('b', { class: 'number' }, String(value)), ` ${caption}`);
  return [
    count('sports-copies', copies, `in ${currency.toUpperCase()}`, 'Copied this session: '),
    count('sports-wins', wins, 'won'),
    count('sports-losses', losses, 'lost'),
    ...(uncertain > 0 ? [count('sports-uncertain', uncertain, 'not confirmed')] : []),
  ];
}
