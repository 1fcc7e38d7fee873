import { formatAmount } from '../../common/money/wallet.ts';
import { actionButton, element, setText } from '../dom.ts';
import { findBalance } from './balances.ts';
import { currencyIcon } from './currency-icons.ts';
import type { PlayerWallet } from './player-wallet.ts';

export interface BalanceRows {
  readonly elements: readonly HTMLElement[];
  /** Draws the balances that match the search. `isSettled`: the menu is open, so no row may disappear. */
  draw(isSettled?: boolean): void;
  /** Clears the search field and focuses it. */
  begin(): void;
}

interface Row {
  readonly element: HTMLButtonElement;
  readonly amount: HTMLElement;
}

/** Lists the account's balances below a search field. Arrow keys move from row to row. */
export function createBalanceRows(
  wallet: PlayerWallet,
  { growsWhileOpen }: { readonly growsWhileOpen: boolean },
  choose: (currency: string) => void,
): BalanceRows {
  const search = element('input', {
    class: 'balance-search input',
    type: 'search',
    placeholder: 'Search',
    'aria-label': 'Search currencies',
    autocomplete: 'off',
  });
  const list = element('div', { class: 'balance-list' });
  const none = element('p', { class: 'balance-none muted', hidden: true });
  const rows = new Map<string, Row>();
  let shown: ReadonlySet<string> = new Set();

  const addRow = (currency: string): Row => {
    const amount = element('span', { class: 'balance-item-amount number' });
    const item = actionButton(
      () => choose(currency),
      { class: 'balance-item', 'data-currency': currency },
      element('span', { class: 'balance-item-icon' }, currencyIcon(currency)),
      element('span', { class: 'balance-item-currency' }, currency.toUpperCase()),
      amount,
    );
    list.append(item);
    const row = { element: item, amount };
    rows.set(currency, row);
    return row;
  };

  const drawRow = (currency: string) => {
    const row = rows.get(currency) ?? addRow(currency);
    const isSelected = currency === wallet.state.selectedCurrency;
    const held = findBalance(wallet.balances, currency) ?? 0;
    row.element.classList.toggle('active', isSelected);
    row.element.classList.toggle('empty', held === 0);
    row.element.setAttribute('aria-pressed', String(isSelected));
    setText(row.amount, formatAmount(held, wallet.view, currency));
  };

  const draw = (isSettled = false) => {
    const wanted = search.value.trim().toLowerCase();
    const found = wallet.rows.map(({ currency }) => currency).filter((code) => code.includes(wanted));
    if (!isSettled) shown = new Set(found);
    else if (growsWhileOpen) shown = new Set([...shown, ...found]);

    for (const currency of shown) drawRow(currency);
    for (const [currency, row] of rows) row.element.hidden = !shown.has(currency);
    none.hidden = shown.size > 0;
    setText(none, wanted ? `No currency matches "${search.value.trim()}".` : 'No balances yet.');
  };

  const moveFocus = (event: KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step === undefined) return;
    const stops = [search, ...list.querySelectorAll<HTMLElement>('.balance-item:not([hidden])')];
    const at = stops.indexOf(event.target as HTMLElement);
    stops[at + step]?.focus();
    event.preventDefault();
  };
  search.addEventListener('input', () => draw());
  search.addEventListener('keydown', moveFocus);
  list.addEventListener('keydown', moveFocus);

  return {
    elements: [search, list, none],
    draw,
    begin() {
      search.value = '';
      draw();
      search.focus();
    },
  };
}
