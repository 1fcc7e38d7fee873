import { CASINO_BET_FRAGMENT } from '../kit/bet-fragment.ts';
import { lineSlot } from './line-slot.ts';

const TOME_OF_LIFE_BET = `mutation TomeOfLifeBet(
  $amount: Float!
  $lines: Int!
  $currency: CurrencyEnum!
  $identifier: String!
) {
  slotsTomeOfLifeBet(amount: $amount, currency: $currency, lines: $lines, identifier: $identifier) {
    ...CasinoBet
    state { ...TomeOfLifeStateFragment }
  }
}
${CASINO_BET_FRAGMENT}
fragment TomeOfLifeStateFragment on CasinoGameSlotsTomeOfLife {
  lines
  rounds {
    amount
    offsets
    paylines { payline hits multiplier symbol }
    scatterMultiplier
    roundMultiplier
    totalMultiplier
    bonusRemaining
    bonusTotal
  }
}`;

export const game = lineSlot({
  id: 'tomeoflife',
  symbols: {
    regular: ['leaf', 'feather', 'candle', 'potion', 'key', 'crystal'],
    wild: 'phoenix',
    scatter: 'tome',
  },
  request: ({ lines }, { amount, currency, identifier }) => ({
    operationName: 'TomeOfLifeBet',
    query: TOME_OF_LIFE_BET,
    variables: { amount, lines, currency, identifier },
  }),
});
