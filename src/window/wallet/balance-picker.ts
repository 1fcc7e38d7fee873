import { type Clock, systemClock } from '../../common/clock.ts';
import { getFiatCurrencies } from '../../common/money/currencies.ts';
import { formatAmount } from '../../common/money/wallet.ts';
import { element, setText } from '../dom.ts';
import { redrawPause } from '../redraw-pause.ts';
import { createBalanceRows } from './balance-rows.ts';
import { findBalance } from './balances.ts';
import { currencyIcon } from './currency-icons.ts';
import type { PlayerWallet } from './player-wallet.ts';

/** The differences between the pickers of the home window and of game windows. */
export interface PickerOptions {
  /** Shown on the button if the account has no balance in the selected currency. */
  readonly withoutBalance: 'first row' | 'zero';
  /** Whether new rows may appear while the menu is open. No row disappears then. */
  readonly growsWhileOpen: boolean;
  readonly clock?: Clock;
}

export const HOME_PICKER: PickerOptions = { withoutBalance: 'first row', growsWhileOpen: true };
export const GAME_PICKER: PickerOptions = { withoutBalance: 'zero', growsWhileOpen: false };

export interface BalancePicker {
  readonly element: HTMLElement;
  /** During a run, the player sees the balance but can't open the menu. */
  setLocked(isLocked: boolean): void;
  close(): void;
}

let pickers = 0;

/** Creates the button with the balance. Its menu sets the currency and how amounts are shown. */
export function createBalancePicker(wallet: PlayerWallet, options: PickerOptions): BalancePicker {
  const { clock = systemClock } = options;
  pickers += 1;
  const menuId = `balance-menu-${pickers}`;

  const icon = element('span', { class: 'balance-button-icon' });
  const amount = element('span', { class: 'balance-amount number' });
  const button = element(
    'button',
    { class: 'balance-button', type: 'button', 'aria-expanded': 'false', 'aria-controls': menuId },
    icon,
    amount,
    element('span', { class: 'balance-caret', 'aria-hidden': 'true' }, 'v'),
  );
  const rows = createBalanceRows(wallet, options, (selectedCurrency) => {
    setOpen(false);
    wallet.choose({ selectedCurrency });
  });
  const choices = createChoices(wallet);
  const menu = element('div', { class: 'balance-menu', id: menuId }, ...rows.elements, choices.element);
  const widget = element('div', { class: 'balance-widget' }, button, menu);

  let isOpen = false;
  const setOpen = (open: boolean) => {
    if (open === isOpen) return;
    isOpen = open;
    const hadFocus = menu.contains(document.activeElement);
    menu.classList.toggle('open', open);
    button.setAttribute('aria-expanded', String(open));
    if (open) rows.begin();
    else if (hadFocus) button.focus();
  };

  let drawnIcon = '';
  const drawButton = () => {
    const { selectedCurrency } = wallet.state;
    const isListed = wallet.rows.some((row) => row.currency === selectedCurrency);
    const first = options.withoutBalance === 'first row' && !isListed ? wallet.rows[0] : undefined;
    const currency = first?.currency ?? selectedCurrency;
    const held = findBalance(wallet.balances, currency) ?? 0;
    if (drawnIcon !== currency) icon.replaceChildren(currencyIcon(currency));
    drawnIcon = currency;
    setText(amount, wallet.isKnown ? formatAmount(held, wallet.view, currency) : 'Balance unknown');
    button.setAttribute('aria-label', `Balance: ${amount.textContent}. Choose the currency`);
  };

  let drawn = wallet.state;
  let cancelRedraw: (() => void) | null = null;
  const draw = () => {
    cancelRedraw = null;
    const isOtherFilter = drawn.hideLowBalances !== wallet.state.hideLowBalances;
    drawn = wallet.state;
    drawButton();
    choices.draw();
    rows.draw(isOpen && !isOtherFilter);
  };
  const stopListening = wallet.changed.listen(() => {
    // The player's choice shows at once. Balances may change many times a second, so they are drawn together.
    if (drawn !== wallet.state) draw();
    else cancelRedraw ??= clock.after(redrawPause(), draw);
  });

  button.addEventListener('click', () => setOpen(!isOpen));
  widget.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || !isOpen) return;
    event.stopPropagation();
    setOpen(false);
  });
  const ended = new AbortController();
  const closeFromOutside = ({ target }: Event) => {
    if (!(target instanceof Node && widget.contains(target))) setOpen(false);
  };
  // The open menu would cover the controls that Tab reaches next.
  for (const type of ['click', 'focusin']) {
    document.addEventListener(type, closeFromOutside, { signal: ended.signal });
  }

  draw();
  return {
    element: widget,
    setLocked(isLocked) {
      setOpen(false);
      button.disabled = isLocked;
    },
    close() {
      stopListening();
      cancelRedraw?.();
      ended.abort();
      widget.remove();
    },
  };
}

/** Creates the controls below the balances, which set how amounts are shown and hide small balances. */
function createChoices(wallet: PlayerWallet) {
  const displayFiat = createSwitch('Display in Fiat', (isOn) => wallet.choose({ displayFiat: isOn }));
  const hideLow = createSwitch('Hide small balances', (isOn) => wallet.choose({ hideLowBalances: isOn }));
  const fiat = element('select', { class: 'select' });
  const fiatRow = element('label', { class: 'balance-fiat-row' }, 'Fiat currency', fiat);
  const scope = element('p', { class: 'balance-scope' }, 'Applies to all windows, even during a run.');
  fiat.addEventListener('change', () => wallet.choose({ fiatCurrency: fiat.value }));

  return {
    element: element(
      'div',
      { class: 'balance-footer' },
      displayFiat.element,
      hideLow.element,
      fiatRow,
      scope,
    ),
    draw() {
      displayFiat.input.checked = wallet.state.displayFiat;
      hideLow.input.checked = wallet.state.hideLowBalances;
      fiatRow.hidden = !wallet.state.displayFiat;
      const codes = getFiatCurrencies(wallet.view.currencyConfig);
      const isDrawn = codes.join() === Array.from(fiat.options, ({ value }) => value).join();
      if (!isDrawn) fiat.replaceChildren(...codes.map((code) => element('option', { value: code }, code)));
      fiat.value = wallet.state.fiatCurrency;
    },
  };
}

function createSwitch(label: string, change: (isOn: boolean) => void) {
  const input = element('input', { type: 'checkbox', class: 'switch' });
  input.addEventListener('change', () => change(input.checked));
  return { element: element('label', { class: 'balance-toggle' }, label, input), input };
}
