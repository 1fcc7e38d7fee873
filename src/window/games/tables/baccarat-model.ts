import { BACCARAT_CHOICES } from '../../../common/choices.ts';
import { type PlayingCard, readCard } from '../kit/cards/card.ts';
import { freezeAll } from '../kit/freeze.ts';
import { type Allocation, chipValues, minimumUsd, quoteSlip, type SlipQuote } from './quote.ts';
import { createSlip, type Place, type SlipEntry, type UsdBetSlip } from './slip.ts';
import { formatUsd, MAX_USD, MIN_USD, parseUsd, USD_SCALE } from './usd.ts';

export type BaccaratChoice = (typeof BACCARAT_CHOICES)[number];

export interface BaccaratPlace extends Place {
  readonly value: BaccaratChoice;
}
export type BaccaratSlipEntry = SlipEntry<BaccaratPlace>;

/** The stake on each place, in the form of the casino's bet request. */
export type BaccaratStakes = Readonly<Record<BaccaratChoice, number>>;

export interface BaccaratHand {
  readonly cards: readonly PlayingCard[];
  /** The points, 0 to 9. */
  readonly score: number;
}

/** `payoutMultiplier` includes the stake, `odds` don't. */
export const choices = [
  { value: 'player', label: 'Player', odds: '1:1', payoutMultiplier: 2 },
  { value: 'tie', label: 'Tie', odds: '8:1', payoutMultiplier: 9 },
  { value: 'banker', label: 'Banker', odds: '0.95:1', payoutMultiplier: 1.95 },
] as const satisfies readonly { readonly value: BaccaratChoice; readonly [key: string]: unknown }[];

const places = new Map<string, BaccaratPlace>(BACCARAT_CHOICES.map((value) => [value, { value }]));

export function labelOf(value: string): string {
  return choices.find((choice) => choice.value === value)?.label ?? value;
}

const normalizeCard = (card: unknown) => readCard(card, { T: '10' });

/** Reads two or three cards and counts their points. Null: the value is something else. */
export function readHand(cards: unknown): BaccaratHand | null {
  if (!Array.isArray(cards) || cards.length < 2 || cards.length > 3) return null;
  const hand = cards.map(normalizeCard).filter((card) => card !== null);
  const score = hand.reduce((sum, { rank }) => sum + (rank === 'A' ? 1 : Number(rank) || 0), 0) % 10;
  return hand.length === cards.length ? { cards: hand, score } : null;
}

export function winnerOf(player: BaccaratHand, banker: BaccaratHand): BaccaratChoice {
  if (player.score === banker.score) return 'tie';
  return player.score > banker.score ? 'player' : 'banker';
}

function winnerForHands(playerCards: unknown, bankerCards: unknown): BaccaratChoice | null {
  const [player, banker] = [readHand(playerCards), readHand(bankerCards)];
  return player && banker && winnerOf(player, banker);
}

export function isWinningSelection(selection: unknown, result: unknown): boolean {
  return selection === result && places.has(selection as string);
}

export function listStakes(allocations: readonly Allocation<BaccaratPlace>[]): BaccaratStakes {
  const placed = allocations.map(({ value, amount }) => [value, amount]);
  return { tie: 0, player: 0, banker: 0, ...Object.fromEntries(placed) };
}

export function quoteBaccarat(
  entries: unknown,
  rate: unknown,
): SlipQuote<BaccaratPlace> & { readonly stakes: BaccaratStakes } {
  const quote = quoteSlip(places, entries, rate);
  return { ...quote, stakes: listStakes(quote.allocations) };
}

export const createBaccaratSlip = (): UsdBetSlip<readonly [value: string], BaccaratPlace> =>
  createSlip(places);

/** For the console of the page. */
export const baccaratModel = freezeAll({
  USD_SCALE,
  MIN_USD,
  MAX_USD,
  parseUsd,
  formatUsd,
  createSlip: createBaccaratSlip,
  quote: quoteBaccarat,
  minimumUsd,
  chipValues,
  choices,
  normalizeCard,
  readHand,
  winnerForHands,
  isWinningSelection,
});
