/** The fields of a settled bet that all GraphQL games ask for. A query includes them as `...CasinoBet`. */
export const CASINO_BET_FRAGMENT = `fragment CasinoBet on CasinoBet {
  id
  active
  payoutMultiplier
  amountMultiplier
  amount
  payout
  updatedAt
  currency
  game
  user { id name }
}`;
