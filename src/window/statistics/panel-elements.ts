import { drawing, element, setText } from '../dom.ts';
import { currencyIcon } from '../wallet/currency-icons.ts';
import { amountText, type LiveStatsFormat } from './amounts.ts';

type Icon = 'bars' | 'minimize' | 'expand' | 'close' | 'reset';

const ICONS: Readonly<Record<Icon, string>> = {
  bars: 'M3 13V8M8 13V3M13 13V6',
  minimize: 'M3 8h10',
  expand: 'M4 6l4 4 4-4',
  close: 'M4 4l8 8M12 4l-8 8',
  reset: 'M13 7a5 5 0 0 0-9-2M3 2v3h3M3 9a5 5 0 0 0 9 2M13 14v-3h-3',
};

export function icon(name: Icon): SVGSVGElement {
  return drawing(
    'svg',
    { class: 'vorn-live-stats-icon', viewBox: '0 0 16 16', 'aria-hidden': 'true' },
    drawing('path', { d: ICONS[name] }),
  );
}

export function setIconButton(button: HTMLButtonElement, name: Icon, label: string): void {
  button.replaceChildren(icon(name));
  button.title = label;
  button.setAttribute('aria-label', label);
}

function iconButton(name: Icon, label: string): HTMLButtonElement {
  const button = element('button', { type: 'button', class: 'icon-button' });
  setIconButton(button, name, label);
  return button;
}

/** An amount with the icon of its currency. */
export interface StatsMetric {
  readonly value: HTMLElement;
  readonly text: HTMLElement;
  readonly currency: HTMLElement;
}

function metric(tag: 'span' | 'strong'): StatsMetric {
  const text = element('span', { class: 'vorn-live-stats-amount' }, '0');
  const currency = element('span', { class: 'vorn-live-stats-currency', role: 'img' });
  return { value: element(tag, { class: 'vorn-live-stats-value' }, text, currency), text, currency };
}

export function renderMetricValue(metric: StatsMetric, amount: number, format: LiveStatsFormat): void {
  const text = amountText(amount, format);
  const code = format.currency.toUpperCase();
  setText(metric.text, text);
  metric.value.title = `${text} · ${code}`;
  if (metric.currency.ariaLabel === code) return;
  metric.currency.ariaLabel = code;
  metric.currency.replaceChildren(currencyIcon(code));
}

/** Makes an amount green or red. The style sheet adds a mark for players who can't tell the colours apart. */
export function setSide(node: Element, profit: number): void {
  node.classList.toggle('vorn-live-stats-positive', profit > 0);
  node.classList.toggle('vorn-live-stats-negative', profit < 0);
}

function labelled(label: string, ...nodes: readonly Node[]): HTMLElement {
  return element('div', {}, element('span', { class: 'vorn-live-stats-label' }, label), ...nodes);
}

export function buildPanel(chart: Node) {
  const minimize = iconButton('minimize', 'Minimize Stats');
  const close = iconButton('close', 'Close Stats');
  const header = element(
    'header',
    { class: 'vorn-live-stats-header' },
    element('h2', {}, icon('bars'), 'Live Stats'),
    minimize,
    close,
  );

  const filter = element(
    'select',
    { class: 'select vorn-live-stats-select', 'aria-label': 'Game' },
    element('option', { value: 'all' }, 'All'),
  );
  const reset = iconButton('reset', 'Reset all Stats');
  const profit = metric('strong');
  const wagered = metric('span');
  const summary = element(
    'div',
    { class: 'vorn-live-stats-summary' },
    labelled('Profit', profit.value),
    labelled('Wagered', wagered.value),
  );

  const trendTitle = element('span', { class: 'vorn-live-stats-label' }, 'Session trend');
  const readout = metric('span');
  const range = element(
    'select',
    { class: 'select vorn-live-stats-select', 'aria-label': 'Chart history' },
    element('option', { value: 'all' }, 'All bets'),
    element('option', { value: '50' }, 'Last 50'),
    element('option', { value: '100' }, 'Last 100'),
  );
  const firstBet = element('span', {}, '0');
  const badge = element('span', { class: 'vorn-live-stats-badge' }, '0 bets');
  const trend = element(
    'div',
    { class: 'vorn-live-stats-trend' },
    element('div', { class: 'vorn-live-stats-row' }, trendTitle, readout.value, range),
    chart,
    element('div', { class: 'vorn-live-stats-row vorn-live-stats-axis' }, firstBet, badge, 'now'),
  );

  const wins = element('strong', { class: 'vorn-live-stats-positive' }, '0');
  const losses = element('strong', { class: 'vorn-live-stats-negative' }, '0');
  const unknown = element('strong', {}, '0');
  const unknownRow = labelled('Outcome unknown', unknown);
  unknownRow.title =
    'The answers to these bets were lost, or their window was closed. Check your bets on the casino’s site to see how they ended.';
  unknownRow.hidden = true;
  const outcomes = element(
    'div',
    { class: 'vorn-live-stats-outcomes' },
    labelled('Wins', wins),
    labelled('Losses', losses),
    unknownRow,
  );

  const body = element(
    'div',
    { class: 'vorn-live-stats-body' },
    element('div', { class: 'vorn-live-stats-row' }, filter, reset),
    summary,
    trend,
    outcomes,
  );
  const root = element('section', { class: 'vorn-live-stats', 'aria-label': 'Live Stats' }, header, body);
  return {
    root,
    header,
    minimize,
    close,
    body,
    filter,
    reset,
    profit,
    wagered,
    trendTitle,
    readout,
    range,
    firstBet,
    badge,
    wins,
    losses,
    unknown,
    unknownRow,
  };
}
