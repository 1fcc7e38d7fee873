import { BACCARAT_CHOICES, RANKS, ROULETTE_CHOICES, type RouletteGroup, SUITS } from '../../choices.ts';
import { fieldsOf } from '../../json.ts';
import { ScriptError } from '../fault.ts';
import { integer, listOf, oneOf } from '../schema.ts';
import { type ControlStake, entry, type RoundChoice } from './entry.ts';
import { allocate } from './stakes.ts';

const weight = integer(1, Number.MAX_SAFE_INTEGER, {
  description: 'The share of the total amount that this placement gets; 1 without one.',
});

function findRepeated(bets: readonly { readonly group?: string; readonly value: string }[]): string[] {
  const places = new Set(bets.map(({ group, value }) => `${group}:${value}`));
  return places.size < bets.length ? ['Table placements cannot be duplicated.'] : [];
}

/** What the slip of a table can hold, in dollars. */
const SMALLEST_CHIP = 0.00011;
const MOST_ON_TABLE = 10_000_000;

/** A table's own slip counts in dollars. */
function layChips<P extends { readonly weight?: number }>(
  bets: readonly P[],
  { amount, precision, usdRate }: ControlStake,
) {
  const refuse = (why: string) => {
    throw new ScriptError('invalid-stake', why);
  };
  if (!(usdRate > 0)) refuse('No USD rate tells what the chips are worth.');
  const chips = allocate(amount, bets, precision).map((share) => Number((share * usdRate).toFixed(8)));
  if (Math.min(...chips) < SMALLEST_CHIP) refuse(`A placement must be worth ${SMALLEST_CHIP} USD or more.`);
  if (Math.max(...chips) > MOST_ON_TABLE) refuse('A script placement exceeds the supported USD amount.');
  const total = chips.reduce((sum, usd) => sum + usd, 0);
  if (total > MOST_ON_TABLE) refuse('The total script stake exceeds the supported USD amount.');
  return bets.map(({ weight: _, ...place }, i) => ({ ...place, usd: chips[i]! }));
}

const GROUPS = Object.keys(ROULETTE_CHOICES) as RouletteGroup[];

export const roulette = entry({
  description: 'Spreads one stake over the places of a table with 37 pockets.',
  fields: {
    bets: listOf(
      {
        type: 'object',
        required: ['group', 'value'],
        properties: {
          group: oneOf(GROUPS),
          value: oneOf(Object.values<readonly string[]>(ROULETTE_CHOICES).flat()),
          weight,
        },
      },
      1,
      49,
    ),
  },
  starter: { bets: [{ group: 'colors', value: 'colorRed', weight: 1 }] },
  resultFields: ['state.result'],
  isSequential: true,
  controls: ({ bets }, stake) => ({ chips: layChips(bets, stake) }),
  notes: ['Zero is neither red nor black, neither odd nor even.'],
  check: ({ bets }) => [
    ...findRepeated(bets),
    ...(bets.some(({ group, value }) => !(ROULETTE_CHOICES[group] as readonly string[]).includes(value))
      ? ['A Roulette value does not belong to its group.']
      : []),
  ],
  request({ bets }, { amount, ...body }, stake) {
    const shares = allocate(stake.amount ?? amount, bets, stake.precision);
    const groups: Partial<Record<RouletteGroup, object[]>> = {};
    bets.forEach(({ group, value }, place) => {
      groups[group] = [...(groups[group] ?? []), { value, amount: shares[place] }];
    });
    const rest = Object.entries(body).filter(([name]) => !GROUPS.some((group) => group === name));
    return { ...Object.fromEntries(rest), ...groups };
  },
});

export const baccarat = entry({
  description: 'Spreads one stake over player, tie and banker.',
  fields: {
    bets: listOf(
      { type: 'object', required: ['value'], properties: { value: oneOf(BACCARAT_CHOICES), weight } },
      1,
      3,
    ),
  },
  starter: { bets: [{ value: 'player', weight: 1 }] },
  resultFields: ['state.result'],
  isSequential: true,
  controls: ({ bets }, stake) => ({ chips: layChips(bets, stake) }),
  check: ({ bets }) => findRepeated(bets),
  request({ bets }, { amount, ...body }, stake) {
    const shares = allocate(stake.amount ?? amount, bets, stake.precision);
    const placed = bets.map(({ value }, place) => [value, shares[place]]);
    return { ...body, player: 0, tie: 0, banker: 0, ...Object.fromEntries(placed) };
  },
});

const choices = (texts: Readonly<Record<string, string>>): Readonly<Record<string, RoundChoice>> =>
  Object.fromEntries(Object.entries(texts).map(([name, description]) => [name, { description }]));

export const blackjack = entry({
  description: 'Draws cards up to 21 against the dealer.',
  actions: choices({
    hit: 'Draw another card.',
    stand: 'Finish the current hand.',
    double: 'Double the stake and draw one last card.',
    split: 'Split a pair when the server permits it; may add one base stake.',
    noInsurance: 'Decline an offered insurance decision.',
  }),
  isSequential: true,
  resultFields: ['state.player', 'state.dealer'],
  notes: ["Choose among the round's available actions. The casino sets the stakes of double and split."],
  next: (body, { action }) => ({ ...body, action }),
});

const HAND_SIZE = 5;

export const videopoker = entry({
  description: 'Deals five cards, keeps those held and draws the others anew.',
  actions: {
    draw: {
      description: 'Replace the cards that are not held.',
      fields: {
        hold: listOf(integer(1, HAND_SIZE, { description: 'Card position.' }), 0, HAND_SIZE, {
          unique: true,
        }),
      },
    },
  },
  isSequential: true,
  resultFields: ['state.initialHand', 'state.playerHand'],
  notes: ['A held position names the card that was dealt there.'],
  next(body, { hold }, round) {
    const state = fieldsOf(round.state);
    const cards = round.cards ?? state.initialHand ?? round.initialHand;
    if (!Array.isArray(cards) || cards.length !== HAND_SIZE) {
      throw new ScriptError('invalid-decision', 'The initial five cards are unavailable.');
    }
    return { ...body, held: (hold as readonly number[]).map((position) => cards[position - 1]) };
  },
});

export const hilo = entry({
  description: 'Guesses whether the next card is higher or lower, and collects in time.',
  fields: {
    startCard: {
      type: 'object',
      required: ['rank', 'suit'],
      properties: { rank: oneOf(RANKS), suit: oneOf(SUITS) },
    },
  },
  starter: { startCard: { rank: 'A', suit: 'S' } },
  actions: choices({
    higher: 'Next rank must be higher.',
    lower: 'Next rank must be lower.',
    higherEqual: 'Next rank must be higher or the same.',
    lowerEqual: 'Next rank must be lower or the same.',
    equal: 'Next rank must be the same.',
    skip: 'Take another card without a guess.',
    cashout: 'Collect.',
  }),
  isSequential: true,
  resultFields: ['state.startCard', 'state.rounds'],
  notes: ["The start card counts as the first opened card. Choose among the round's available actions."],
  controls: ({ startCard: { rank, suit } }) => ({ startRank: rank, startSuit: suit }),
  request: ({ startCard }, body) => ({ ...body, startCard }),
  next: (body, { action }) => (action === 'cashout' ? body : { ...body, guess: action }),
});
