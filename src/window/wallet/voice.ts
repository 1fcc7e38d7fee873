/** How a page hears of the wallet. What listens in the home page and in game pages expects different forms. */
export interface WalletVoice {
  readonly currencyDetail: (code: string) => unknown;
  /** A click on the currency that is selected already is told too. */
  readonly repeatsCurrency: boolean;
  readonly ratesEvent: string;
  /** Also told when a refresh has brought no new rates. */
  readonly tellsEveryRefresh: boolean;
  readonly tellsBalances: boolean;
}

export const HOME_VOICE: WalletVoice = {
  currencyDetail: (selectedCurrency) => ({ selectedCurrency }),
  repeatsCurrency: false,
  ratesEvent: 'vorn-currency-config-update',
  tellsEveryRefresh: true,
  tellsBalances: false,
};

export const GAME_VOICE: WalletVoice = {
  currencyDetail: (selectedCurrency) => selectedCurrency,
  repeatsCurrency: true,
  ratesEvent: 'vorn-rate-refresh',
  tellsEveryRefresh: false,
  tellsBalances: true,
};
