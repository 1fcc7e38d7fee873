import { recall, remember } from '../remember.ts';

/** The player's choices about money. All windows store them under the same keys, so they apply everywhere. */
export interface BalanceState {
  /** In lower case. */
  readonly selectedCurrency: string;
  readonly displayFiat: boolean;
  /** In upper case. */
  readonly fiatCurrency: string;
  readonly hideLowBalances: boolean;
}

const KEYS = {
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

type Field = keyof BalanceState;
const FIELDS = Object.keys(KEYS) as readonly Field[];

/** `account`: the result of `accountOf`. Values without one are for players who have not chosen yet. */
const keyOf = (field: Field, account: string) => (account ? `${KEYS[field]}:${account}` : KEYS[field]);

export function recallChoice(
  field: Field,
  account: string,
  storage: Pick<Storage, 'getItem'>,
): string | null {
  return recall(keyOf(field, account), storage) ?? recall(KEYS[field], storage);
}

/** Whether this key of the storage belongs to the player's choices. */
export function isChoice(key: string, account: string): boolean {
  return FIELDS.some((field) => key === keyOf(field, account) || key === KEYS[field]);
}

/** Values that are not stored, or can't be read, are taken from `present`. */
export function loadBalanceState(
  storage: Pick<Storage, 'getItem'>,
  present: BalanceState,
  account = '',
): BalanceState {
  const read = (field: Field) => recallChoice(field, account, storage);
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

export function saveBalanceState(storage: Pick<Storage, 'setItem'>, state: BalanceState, account = ''): void {
  for (const field of FIELDS) {
    remember(keyOf(field, account), String(state[field]), storage);
  }
}
