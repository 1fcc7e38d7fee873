/** The events that the wallet sends on its page. The home page and the game pages expect different ones. */
export interface WalletVoice {
  readonly currencyDetail: (code: string) => unknown;
  /** Selecting the current currency again also sends an event. */
  readonly repeatsCurrency: boolean;
  readonly ratesEvent: string;
  /** `ratesEvent` is also sent if a refresh has brought no new rates. */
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
