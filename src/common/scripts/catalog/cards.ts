/*
 * Describes three card games in which a hand goes on after the first request: what a script may
 * set, which actions it may choose and how a choice is sent. Each definition passes through
 * `entry`, which fills the parts left out. During a hand, the chosen action goes to `next`, which
 * returns the body for the step's request and leaves the given body unchanged. Hilo also has a
 * setting, the start card, which goes both into the game's controls and into the bet request.
 */
import { RANKS, SUITS } from '../../choices.ts';
import { fieldsOf } from '../../json.ts';
import { ScriptError } from '../fault.ts';
import { integer, listOf, oneOf } from '../schema.ts';
import { entry } from './entry.ts';
import { firstWin } from './example.ts';
import { notOffered, readChoice, readRecord, readYesOrNo } from './variables.ts';

export const blackjack = entry({
  description: 'Draws cards up to 21 against the dealer.',
  variables: {
    first: { sideBetPerfectPairs: 0, sideBet213: 0, blackjackInsurance: false },
    // Only a guard: what `readYesOrNo` returns is dropped, and the entry has no `request` that
    // would write these variables into the bet.
    refuse(values) {
      notOffered(values, 'sideBetPerfectPairs', 'sideBet213');
      readYesOrNo('blackjackInsurance', values.blackjackInsurance);
    },
  },
  actions: {
    hit: { constant: 'BLACKJACK_HIT', description: 'Draw another card.' },
    stand: { constant: 'BLACKJACK_STAND', description: 'Finish the current hand.' },
    double: { constant: 'BLACKJACK_DOUBLE', description: 'Double the stake and draw one last card.' },
    split: {
      constant: 'BLACKJACK_SPLIT',
      description: 'Split a pair when the server permits it; may add one base stake.',
    },
    noInsurance: { description: 'Decline an offered insurance decision.' },
  },
  isSequential: true,
  resultFields: ['state.player', 'state.dealer'],
  notes: ['Choose one of the actions that the hand offers. The casino sets the stakes of double and split.'],
  // `action` comes after the spread, so it replaces one that the body already has: `{ id: 1 }` and
  // `hit` give `{ id: 1, action: 'hit' }`.
  next: (body, { action }) => ({ ...body, action }),
  example: {
    ...firstWin(
      'Play hands until the first win.',
      'It draws below 17 and stands from there on: easy to follow, but not the best play.',
      'Change DRAW_BELOW for another limit.',
      'blackJackPerfectNextAction(bet, playerHandIndex) plays by basic strategy.',
    ),
    constants: { DRAW_BELOW: 17 },
    action: "bet.state.player[playerHandIndex].value < DRAW_BELOW ? 'hit' : 'stand'",
  },
});

/**
 * Limits the positions, the length of `hold` and the dealt hand that `next` accepts. The texts
 * below spell out the five themselves, so they do not follow a change here.
 */
const HAND_SIZE = 5;

export const videopoker = entry({
  description: 'Deals five cards, keeps those that you hold and replaces the others.',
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
  notes: [
    '`bot.onRound` returns the cards to hold, taken from `bet.state.initialHand`.',
    'In hook functions, `hold` lists the positions of these cards, from 1 to 5.',
  ],
  // The request wants the held cards themselves, while `hold` has their positions from 1. With
  // `hold: [1, 3]`, `held` becomes `cards[0]` and `cards[2]`; an empty `hold` gives an empty list,
  // which replaces all five cards.
  next(body, { hold }, round) {
    const state = fieldsOf(round.state);
    // `??` moves on only from null or undefined. An empty `round.cards` therefore does not fall
    // back to `initialHand`, but fails the length check below.
    const cards = round.cards ?? state.initialHand ?? round.initialHand;
    // Checked even if nothing is held. With a shorter hand, a valid position such as 5 would put
    // undefined into `held`.
    if (!Array.isArray(cards) || cards.length !== HAND_SIZE) {
      throw new ScriptError('invalid-decision', 'The initial five cards are unavailable.');
    }
    // The cast relies on the schema of `draw`, which allows only distinct integers from 1 to 5, so
    // `position - 1` stays within the hand.
    return { ...body, held: (hold as readonly number[]).map((position) => cards[position - 1]) };
  },
  example: {
    goal: 'Play until a full house.',
    explanation: 'It keeps the dealt cards whose rank occurs at least twice, and draws the others.',
    editTips: [
      'Keep other cards: return any of those that were dealt.',
      'Change the counts that make the goal.',
      'videoPokerGetOptimalHold(bet.state.initialHand) keeps what pays most on average, which is another goal.',
    ],
    until: "Object.values(countRanks(bet.state.playerHand)).sort().join() === '2,3'",
    action: 'bet.state.initialHand.filter((card) => countRanks(bet.state.initialHand)[card.rank] >= 2)',
    helpers: `function countRanks(cards) {
  const counts = {};
  for (const { rank } of cards) counts[rank] = (counts[rank] || 0) + 1;
  return counts;
}`,
  },
});

export const hilo = entry({
  description: 'Guesses whether the next card is higher or lower, and collects in time.',
  fields: {
    startCard: {
      type: 'object',
      description: 'The ranks are A, 2 to 10, J, Q and K, the suits S, H, D and C.',
      required: ['rank', 'suit'],
      properties: { rank: oneOf(RANKS), suit: oneOf(SUITS) },
    },
  },
  starter: { startCard: { rank: 'A', suit: 'S' } },
  variables: {
    first: { startCard: { rank: 'A', suit: 'S' } },
    // The record is read first because the next two lines need its `rank` and `suit`. The result
    // has the same shape as `starter`, so both ways of writing a script lead to one form of the
    // setting.
    settings({ startCard }) {
      const card = readRecord(startCard, 'startCard must contain rank and suit.');
      readChoice('startCard.rank', card.rank, RANKS);
      // Sorts a copy, since `sort` works in place and would reorder the shared `SUITS`.
      readChoice('startCard.suit', card.suit, [...SUITS].sort());
      return { startCard: card };
    },
  },
  actions: {
    higher: { constant: 'HILO_BET_HIGH', description: 'Next rank must be higher.' },
    higherEqual: { constant: 'HILO_BET_HIGH_EQUAL', description: 'Next rank must be higher or the same.' },
    lower: { constant: 'HILO_BET_LOW', description: 'Next rank must be lower.' },
    lowerEqual: { constant: 'HILO_BET_LOW_EQUAL', description: 'Next rank must be lower or the same.' },
    equal: { constant: 'HILO_BET_EQUAL', description: 'Next rank must be the same.' },
    skip: { constant: 'HILO_SKIP', description: 'Take another card without a guess.' },
    cashout: { constant: 'HILO_CASHOUT', description: 'Collect.' },
  },
  isSequential: true,
  resultFields: ['state.startCard', 'state.rounds'],
  notes: ['The start card counts as the first opened card. Choose one of the actions that the hand offers.'],
  // The controls take rank and suit as two separate values, while the request below sends the card
  // as one object.
  controls: ({ startCard: { rank, suit } }) => ({ startRank: rank, startSuit: suit }),
  request: ({ startCard }, body) => ({ ...body, startCard }),
  // Collecting is not a guess, so the body stays as it is. `skip` does count as one and is sent as
  // `guess: 'skip'`.
  next: (body, { action }) => (action === 'cashout' ? body : { ...body, guess: action }),
  example: {
    ...firstWin(
      'Collect a hand after three opened cards.',
      'The start card is the first of them. A low card is followed by a higher one more often.',
      'Change CARD_TARGET for longer hands.',
      'Start with another card.',
    ),
    constants: { CARD_TARGET: 3 },
    action: 'chooseGuess(bet.state)',
    helpers: `function chooseGuess({ startCard, rounds }) {
  if (rounds.length + 1 >= CARD_TARGET) return HILO_CASHOUT;
  const { rank } = rounds.length ? rounds[rounds.length - 1].card : startCard;
  if (rank === 'A') return HILO_BET_HIGH;
  if (rank === 'K') return HILO_BET_LOW;
  return Number(rank) <= 7 ? HILO_BET_HIGH_EQUAL : HILO_BET_LOW_EQUAL;
}`,
  },
});
