/*
 * Holds the text and the pieces of code from which the example script of each game is written. The
 * prose becomes comments in the script, the constants become declarations, and until decides after
 * each bet whether the goal is reached. These pieces are strings, so the compiler checks neither
 * the names in them nor their syntax. Three builders make the common kinds: a payout of a given
 * size, a first win and a spin of a slot. Other games spell out their own condition, with an
 * action or helpers where a round needs decisions or a result needs counting.
 */
import type { GameId } from '../../games.ts';

/** What the example of a game plays for. */
export interface Example {
  /**
   * The templates put this, the explanation and each tip behind `//` on a line of its own. The
   * text must therefore stay on one line, because the part after a line break would land in the
   * script as code. It is also fixed when the example is made: a player who edits a constant in
   * the script still sees the old goal in the heading, so the tips name the constant to change.
   */
  readonly goal: string;
  /** How the settings and the goal belong together. */
  readonly explanation: string;
  /** What to change for what. */
  readonly editTips: readonly string[];
  /**
   * Each member becomes a `const` line above the settings, after BET_USD, and a member with that
   * name would replace the stake. The names must match those used in until, action and helpers
   * exactly. Diamonds shows the path: for a hand of colours a, a, b, a, c the helper counts 3, 3,
   * 1, 3, 1 and returns the largest, 3, which until compares with SAME_COLOR_COUNT. Values may be
   * nested, as BEATS is: it is written out as an object that the helper of rock paper scissors
   * looks hands up in.
   */
  readonly constants?: Readonly<Record<string, unknown>>;
  /** What it tells of each bet. */
  readonly report?: string;
  /**
   * The goal is reached when this holds for a bet. `$win` is a won bet and `$name` the setting of that name, each as
   * the form of the script writes it.
   */
  readonly until: string;
  /** The next action in an open round of `bet`. */
  readonly action?: string;
  /** Functions that the lines above use. */
  readonly helpers?: string;
}

/**
 * The multiplier goes into both the goal and the constant, so the heading and the condition start
 * out equal. For bars, 3 and 'Open two tiles' give the goal "Open two tiles until a bet pays 3x or
 * more." and the line `const TARGET_MULTIPLIER = 3;`. The second argument must therefore read well
 * before "until". A payout of exactly 3x ends the script, but a smaller one does not, even if it
 * is more than the stake. The tip about the constant comes ahead of the tips that a game adds.
 */
const atLeast = (
  multiplier: number,
  what: string,
  explanation: string,
  ...tips: readonly string[]
): Example => ({
  goal: `${what} until a bet pays ${multiplier}x or more.`,
  explanation,
  editTips: ['Change TARGET_MULTIPLIER for another goal.', ...tips],
  constants: { TARGET_MULTIPLIER: multiplier },
  until: 'bet.payoutMultiplier >= TARGET_MULTIPLIER',
});

/**
 * For games where a win is the whole goal, whatever it pays. `$win` becomes `bet.win` in the form
 * with variables and `bet.outcome === 'win'` in the form with hooks, so it must not be written out
 * here in either form. No constants are given, and the script then declares just BET_USD. The
 * multiplier of a payout is not looked at, which matters in baccarat: its explanation says that a
 * tie returns the stake and that the script goes on.
 */
const firstWin = (goal: string, explanation: string, ...editTips: readonly string[]): Example => ({
  goal,
  explanation,
  editTips,
  until: '$win',
});

/**
 * The slots share a goal of 5x, measured on the payout of the whole bet. The title is placed after
 * "Spin", so 'Blue Samurai' gives "Spin Blue Samurai until a bet pays 5x or more." Tips are
 * optional: that game passes none and shows just the one about TARGET_MULTIPLIER, while the other
 * two add a tip about their lines.
 */
const spin = (title: string, ...tips: readonly string[]) =>
  atLeast(5, `Spin ${title}`, 'Bonus rounds belong to the bet that brought them.', ...tips);

/**
 * The type demands an entry for each GameId. `$` names work in until alone, as the templates copy
 * action, report and helpers unchanged. Two helpers need care. For a full house, countRanks gives
 * counts such as 3 and 2, and sorting makes them '2,3' in either order; four of a kind gives
 * '1,4'. In hilo the start card counts, so with a target of 3 the hand is collected after two
 * rounds. Ace and king are handled before Number(rank), which is NaN for letters; a jack or queen
 * thus fails the test for 7 and gets the low guess.
 */
export const EXAMPLES: Readonly<Record<GameId, Example>> = {
  dice: firstWin(
    'Roll until the first win at 2x.',
    'A win pays twice the stake and comes about every second roll.',
    'Raise the multiplier for rarer and larger wins.',
    'Bet below the target instead of above it.',
  ),
  primedice: firstWin(
    'Roll until a number falls between two boundaries.',
    'The number must lie strictly between the two; one on a boundary does not win.',
    'Move target1 and target2 apart for more wins, together for larger ones.',
    'The condition "rollOutside" wins on both sides of them.',
  ),
  diamonds: {
    goal: 'Draw until three gems of one colour come together.',
    explanation: 'Each bet draws five gems. The script counts how often the colour of each occurs.',
    editTips: [
      'Change SAME_COLOR_COUNT for four or five of a kind.',
      'The colours are called as on the screen: the pink one is "pink".',
    ],
    constants: { SAME_COLOR_COUNT: 3 },
    until: 'countMostAlike(bet.state.hand) >= SAME_COLOR_COUNT',
    helpers: `function countMostAlike(gems) {
  return Math.max(...gems.map((gem) => gems.filter((other) => other === gem).length));
}`,
  },
  keno: {
    goal: 'Draw until all chosen numbers are hit.',
    explanation: 'The numbers are those of the board, 1 to 40, and so are the drawn ones.',
    editTips: [
      'Choose up to ten numbers; the more, the rarer a full hit.',
      'Change the risk for another payout table.',
    ],
    until: '$numbers.every((number) => bet.state.drawnNumbers.includes(number))',
  },
  bars: atLeast(
    3,
    'Open two tiles',
    'The payout is that of all opened tiles together.',
    'Choose one to five tiles from 1 to 30.',
  ),
  tarot: {
    goal: 'Draw cards until the one in the middle shows 3x or more.',
    explanation: 'The bet pays the three cards multiplied; here only the one in the middle counts.',
    editTips: [
      'Change CARD_MULTIPLIER for another goal.',
      'Look at leftMultiplier or rightMultiplier for a card at the side.',
    ],
    constants: { CARD_MULTIPLIER: 3 },
    until: 'bet.state.middleMultiplier.multiplier >= CARD_MULTIPLIER',
  },
  cases: atLeast(
    3,
    'Open cases',
    'Each case holds one multiplier.',
    'A harder difficulty has rarer and larger ones.',
  ),
  wheel: atLeast(
    1.5,
    'Spin the wheel',
    'Each segment has a multiplier of its own.',
    'Change risk and segments for another wheel.',
  ),
  roulette: firstWin(
    'Bet on red until it wins.',
    'Red pays twice the stake. Zero is no red number.',
    'Name another place of the table.',
    'Name several places, each with an amount of its own.',
  ),
  baccarat: firstWin(
    'Bet on the player until he wins.',
    'A tie gives the stake back, and the script goes on.',
    'Bet on the banker or the tie instead.',
    'Bet on several at once.',
  ),
  blackjack: {
    goal: 'Play hands until the first win.',
    explanation: 'It draws below 17 and stands from there on: easy to follow, but not the best play.',
    editTips: [
      'Change DRAW_BELOW for another limit.',
      'blackJackPerfectNextAction(bet, playerHandIndex) plays by basic strategy.',
    ],
    constants: { DRAW_BELOW: 17 },
    until: '$win',
    action: "bet.state.player[playerHandIndex].value < DRAW_BELOW ? 'hit' : 'stand'",
  },
  flip: {
    goal: 'Flip until the whole pattern comes true.',
    explanation: 'Heads is the yellow circle, tails the blue diamond. One wrong guess loses the bet.',
    editTips: ['Guess one to twenty flips; each doubles the payout.', 'Change the order of the guesses.'],
    until: 'bet.payoutMultiplier > 0',
  },
  rockpaperscissors: {
    goal: 'Play until every hand of the pattern wins.',
    explanation: 'A draw goes on to the next hand but is no win, so each pair of hands is compared.',
    editTips: ['Play one to twenty hands.', 'Let it stop at the first payout: test the multiplier alone.'],
    constants: { BEATS: { rock: 'scissors', paper: 'rock', scissors: 'paper' } },
    until: 'countWins(bet.state) === $pattern.length',
    helpers: `function countWins({ playerRounds, rounds }) {
  return playerRounds.filter((hand, round) => BEATS[hand] === rounds[round]).length;
}`,
  },
  limbo: {
    goal: 'Play until a winning result lies between 3 and 10.',
    explanation: 'The target decides the payout; the result that is drawn can be much higher.',
    editTips: [
      'Change RESULT_MIN and RESULT_MAX for another range.',
      'An extra bet stakes the amount a second time, on a target of its own.',
      'A payout of 1x gives the stake back and is no win.',
    ],
    constants: { RESULT_MIN: 3, RESULT_MAX: 10 },
    until: '$win && bet.state.result >= RESULT_MIN && bet.state.result <= RESULT_MAX',
  },
  crash: firstWin(
    'Bet on each round until one is collected at 2x.',
    'The bet is collected by itself when the multiplier gets there before the crash.',
    'Change cashoutAt for rarer and larger wins.',
    'The script waits for the next round by itself.',
  ),
  slide: {
    goal: 'Place two bets in each round until one of them wins.',
    explanation: 'Each placement has an amount and a target of its own, and the script hears of each.',
    editTips: [
      'Change the targets or add placements, up to a hundred.',
      'What a result changes holds from the next round on.',
    ],
    report: 'log(bet.slotId, bet.payoutMultiplier);',
    until: '$win',
  },
  drill: {
    goal: 'Drill until the green triangle comes to 5x or more.',
    explanation:
      'Drill 1 is the blue diamond, 2 the yellow circle, 3 the green triangle. The payout is the target.',
    editTips: ['Change RESULT_MIN for another goal.', 'Pick another drill, or another target.'],
    constants: { RESULT_MIN: 5 },
    until:
      'bet.state.drillResults.some((drill) => drill.drillNumber === $pick && drill.multiplier >= RESULT_MIN)',
  },
  snake: firstWin(
    'Roll twice in each bet until the first win.',
    'A loss starts another attempt with the same settings.',
    'Roll one to five times.',
    'A harder difficulty has more snakes and larger payouts.',
  ),
  packs: {
    goal: 'Open packs until one holds the card number 3.',
    explanation: 'Each pack has five cards, and each card a number of its own.',
    editTips: ['Change CARD_ID for another card.', 'Test the multiplier of the bet for a payout instead.'],
    constants: { CARD_ID: 3 },
    until: 'bet.state.cards.some((card) => card.id === CARD_ID)',
  },
  darts: atLeast(
    8.5,
    'Throw darts',
    '8.5x is the middle of the easy board.',
    'A harder difficulty needs a higher target.',
  ),
  videopoker: {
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
  hilo: {
    goal: 'Collect a hand after three opened cards.',
    explanation: 'The start card is the first of them. A low card is followed by a higher one more often.',
    editTips: ['Change CARD_TARGET for longer hands.', 'Start with another card.'],
    constants: { CARD_TARGET: 3 },
    until: '$win',
    action: 'chooseGuess(bet.state)',
    helpers: `function chooseGuess({ startCard, rounds }) {
  if (rounds.length + 1 >= CARD_TARGET) return HILO_CASHOUT;
  const { rank } = rounds.length ? rounds[rounds.length - 1].card : startCard;
  if (rank === 'A') return HILO_BET_HIGH;
  if (rank === 'K') return HILO_BET_LOW;
  return Number(rank) <= 7 ? HILO_BET_HIGH_EQUAL : HILO_BET_LOW_EQUAL;
}`,
  },
  mines: {
    goal: 'Open three tiles until none of them hides a mine.',
    explanation: 'The tiles are numbered 1 to 25, from left to right and from top to bottom.',
    editTips: ['Choose other tiles, at most as many as are safe.', 'More mines pay more.'],
    until: '$tiles.every((tile) => !bet.state.mines.includes(tile))',
  },
  plinko: atLeast(
    2,
    'Drop balls',
    'The bins at the sides pay most and are hit least.',
    'Change risk and rows for another payout table.',
  ),
  pump: firstWin(
    'Pump three times in each bet until the balloon holds.',
    'A popped balloon repeats the bet with the same stake.',
    'More rounds pay more and fail more often.',
    'The hardest difficulty ends at 15 rounds.',
  ),
  chicken: firstWin(
    'Cross three lanes in each bet until the chicken arrives.',
    'An accident repeats the bet with the same stake.',
    'More rounds pay more and fail more often.',
    'The hardest difficulty ends at 10 rounds.',
  ),
  moles: firstWin(
    'Pick a hole in each of two rounds until no mole is there.',
    'The holes are numbered 1 to 7, and each entry is one round.',
    'A hole may be picked again.',
    'More moles pay more.',
  ),
  dragontower: firstWin(
    'Climb three floors in each bet until all of them are safe.',
    'The columns are numbered from 1, and the first entry is the lowest floor.',
    'Add columns to climb higher, up to nine floors.',
    'A floor has 4 columns at easy and master, 3 at medium and expert, 2 at hard.',
  ),
  tomeoflife: spin('Tome of Life', 'Change lines from 1 to 20.'),
  scarab: spin('Scarab Spin', 'Change lines from 1 to 20.'),
  samurai: spin('Blue Samurai'),
};
