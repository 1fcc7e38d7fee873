/*
 * Describes games that are over after one draw, so none of them has actions or `next`. Three of
 * them differ only in their texts and examples and share `drawAt`, which gives them a difficulty
 * and writes it into the request. The others call `entry` directly: two have no settings at all,
 * and the wheel has two. The examples name the result fields as scripts read them, after
 * `publicState` has changed the state.
 */
import { LEVELS, WHEEL_RISKS, WHEEL_SEGMENTS } from '../../choices.ts';
import { oneOf } from '../schema.ts';
import { entry } from './entry.ts';
import { atLeast, type Example } from './example.ts';

/** In these games, the player only chooses the difficulty. */
const drawAt = (description: string, resultFields: readonly string[], example: Example) =>
  entry({
    description,
    fields: { difficulty: oneOf(LEVELS) },
    starter: { difficulty: 'easy' },
    variables: { first: { difficulty: 'easy' } },
    resultFields,
    // Copies just the difficulty and puts it after the body, so it replaces one that is already
    // there.
    request: ({ difficulty }, body) => ({ ...body, difficulty }),
    example,
  });

/**
 * The example stops on the middle card alone, not on the payout. With 3x in the middle and 0.5x on
 * both sides, the goal is reached although the product is only 0.75.
 */
export const tarot = drawAt(
  'Draws three cards. The payout is the product of their multipliers.',
  ['state.leftMultiplier', 'state.middleMultiplier', 'state.rightMultiplier'],
  {
    goal: 'Draw cards until the one in the middle shows 3x or more.',
    explanation:
      'The bet pays the product of the three cards. This script only looks at the one in the middle.',
    editTips: [
      'Change CARD_MULTIPLIER for another goal.',
      'Look at leftMultiplier or rightMultiplier for a card at the side.',
    ],
    constants: { CARD_MULTIPLIER: 3 },
    until: 'bet.state.middleMultiplier.multiplier >= CARD_MULTIPLIER',
  },
);

export const cases = drawAt(
  'Opens a case with a multiplier in it.',
  ['payoutMultiplier'],
  atLeast(
    3,
    'Open cases',
    'Each case holds one multiplier.',
    'A harder difficulty has rarer and larger ones.',
  ),
);

/**
 * The target 8.5 stands both in the number and in the text of the example, so the two have to
 * change together.
 */
export const darts = drawAt(
  'Throws a dart at a board of multipliers.',
  ['payoutMultiplier'],
  atLeast(
    8.5,
    'Throw darts',
    '8.5x is the middle of the easy board.',
    'A harder difficulty needs a higher target.',
  ),
);

/**
 * The example compares gem names exactly, so it depends on `publicState` giving each color one
 * name. Every gem also counts itself: five different gems give 1, and three red ones among five
 * give 3.
 */
export const diamonds = entry({
  description: 'Draws five gems. The more of them are equal, the more it pays.',
  resultFields: ['state.hand'],
  // The casino calls the pink gem orange.
  publicState: (state) =>
    Array.isArray(state.hand)
      ? { ...state, hand: state.hand.map((gem) => (/^orange$/i.test(String(gem)) ? 'pink' : gem)) }
      : state,
  example: {
    goal: 'Draw until three gems of one color come together.',
    explanation: 'Each bet draws five gems. The script counts how often the color of each occurs.',
    editTips: [
      'Change SAME_COLOR_COUNT for four or five of a kind.',
      'The colors are called as on the screen: the pink one is "pink".',
    ],
    constants: { SAME_COLOR_COUNT: 3 },
    until: 'countMostAlike(bet.state.hand) >= SAME_COLOR_COUNT',
    helpers: `function countMostAlike(gems) {
  return Math.max(...gems.map((gem) => gems.filter((other) => other === gem).length));
}`,
  },
});

/**
 * The example looks for a card by its `id` and ignores `payoutMultiplier`, so the bet that ends it
 * can pay any amount.
 */
export const packs = entry({
  description: 'Opens a pack of five cards.',
  resultFields: ['state.cards', 'payoutMultiplier'],
  example: {
    goal: 'Open packs until one holds the card number 3.',
    explanation: 'Each pack has five cards, and each card a number of its own.',
    editTips: ['Change CARD_ID for another card.', 'Test the multiplier of the bet for a payout instead.'],
    constants: { CARD_ID: 3 },
    until: 'bet.state.cards.some((card) => card.id === CARD_ID)',
  },
});

/**
 * The initial values stand twice, in `starter` for hook functions and in `first` for variables. If
 * only one is changed, the two kinds of script start with different wheels. `segments` must be a
 * number: the text `'10'` is refused.
 */
export const wheel = entry({
  description: 'Spins a wheel of multipliers.',
  fields: { risk: oneOf(WHEEL_RISKS), segments: oneOf(WHEEL_SEGMENTS) },
  starter: { risk: 'low', segments: 10 },
  variables: { first: { risk: 'low', segments: 10 } },
  resultFields: ['state.result', 'payoutMultiplier'],
  // Both settings have the same names in the request, so they are copied as they are. A new field
  // would be sent along as well.
  request: (settings, body) => ({ ...body, ...settings }),
  example: atLeast(
    1.5,
    'Spin the wheel',
    'Each segment has a multiplier of its own.',
    'Change risk and segments for another wheel.',
  ),
});
