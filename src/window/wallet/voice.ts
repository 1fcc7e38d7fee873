/** How a page hears of the wallet. What listens in the home page and in game pages expects different forms. */
export interface WalletVoice {
  readonly currencyDetail: (code: string) => unknown;
  /** A click on the currency that is selected already is told too. */
  readonly repeatsCurrency: boolean;
  readonly ratesEvent: string;
  readonly tellsBalances: boolean;
}

export const HOME_VOICE: WalletVoice = {
  currencyDetail: (selectedCurrency) => ({ selectedCurrency }),
  repeatsCurrency: false,
  ratesEvent: 'vorn-currency-config-update',
  tellsBalances: false,
};

export const GAME_VOICE: WalletVoice = {
  currencyDetail: (selectedCurrency) => selectedCurrency,
  repeatsCurrency: true,
  ratesEvent: 'vorn-rate-refresh',
  tellsBalances: true,
};
