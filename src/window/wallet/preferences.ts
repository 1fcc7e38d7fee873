import { recall, remember } from '../remember.ts';

/** The player's choices about money. Every window keeps them under the same keys, so a choice holds for all. */
export interface BalanceState {
  /** In lower case. */
  readonly selectedCurrency: string;
  readonly displayFiat: boolean;
  /** In upper case. */
  readonly fiatCurrency: string;
  readonly hideLowBalances: boolean;
}

export const BALANCE_KEYS = {
  selectedCurrency: 'vornBalanceCurrency',
  displayFiat: 'vornDisplayFiat',
  fiatCurrency: 'vornFiatCurrency',
  hideLowBalances: 'vornHideLowBalances',
} as const satisfies Record<keyof BalanceState, string>;

export const DEFAULT_BALANCE_STATE: BalanceState = {
  selectedCurrency: 'usdt',
  displayFiat: false,
  fiatCurrency: 'USD',
  hideLowBalances: false,
};

/** What is not stored, or can't be read, stays as it is. */
export function loadBalanceState(storage: Pick<Storage, 'getItem'>, present: BalanceState): BalanceState {
  const read = (field: keyof BalanceState) => recall(BALANCE_KEYS[field], storage);
  const flag = (field: 'displayFiat' | 'hideLowBalances') => {
    const stored = read(field);
    return stored === null ? present[field] : stored === 'true';
  };
  return {
    selectedCurrency: (read('selectedCurrency') || present.selectedCurrency).toLowerCase(),
    displayFiat: flag('displayFiat'),
    fiatCurrency: (read('fiatCurrency') || present.fiatCurrency).toUpperCase(),
    hideLowBalances: flag('hideLowBalances'),
  };
}

export function saveBalanceState(storage: Pick<Storage, 'setItem'>, state: BalanceState): void {
  for (const [field, key] of Object.entries(BALANCE_KEYS)) {
    remember(key, String(state[field as keyof BalanceState]), storage);
  }
}
