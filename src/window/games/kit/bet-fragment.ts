/** What the games that bet by GraphQL ask of every settled bet, as `...CasinoBet`. */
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
