/*
 * Checks how announcement texts become rules, counts and times, from a single phrase up to a whole
 * message. The table of announcements feeds two tests: one parses each row by itself, the other
 * puts unrelated lines before and after the rows that yield a config and expects the same meaning.
 * The remaining tests use texts of their own for messages with several games, unrevealed games,
 * minimum bets, countdowns, endings, lines of names and parsing time. A text that is not fully
 * understood must give a null config and named reasons, so most tables hold near misses next to
 * the accepted wordings.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isChallengeEnded, readCountdownMs, readMinimumBet } from './announcement.ts';
import { parseGameRules } from './rules/parse.ts';
import { cleanRulesText, parseGameSections } from './sections.ts';
import { stripTrailingHandleLine } from './text.ts';

/** Each announcement with its rules, or with the reason why a person must read it. */
const ANNOUNCEMENTS: readonly (readonly [title: string, rules: string, expected: object | string])[] = [
  ['Earn 3x or more in Plinko', '', { stop: { multiplier: { mode: 'atLeast', value: 3, scope: 'total' } } }],
  ['Plinko', 'Hit at least 2x', { stop: { multiplier: { mode: 'atLeast', value: 2, scope: 'total' } } }],
  ['Plinko', 'Hit at least 2x\nGood luck to everyone!', 'unsupported-rules'],
  [
    'Plinko',
    'Hit a 555x multiplier on high risk with 16 rows\nMinimum bet: $0.10 USD or equivalent in any currency',
    { risk: 'high', rows: 16, stop: { multiplier: { mode: 'exact', value: 555, scope: 'total' } } },
  ],
  [
    'Plinko',
    'Risk: High\nRows: 16\nMultiplier: 26x',
    { risk: 'high', rows: 16, stop: { multiplier: { mode: 'exact', value: 26, scope: 'total' } } },
  ],
  ['Plinko', 'Hit 10.000x', 'unsupported-rules'],
  [
    'Plinko',
    'Min bet $1, 100x or more',
    { stop: { multiplier: { mode: 'atLeast', value: 100, scope: 'total' } } },
  ],
  [
    'Plinko',
    'Hit a 100x multiplier\n16 rows',
    { rows: 16, stop: { multiplier: { mode: 'exact', value: 100, scope: 'total' } } },
  ],
  ['Plinko', 'x100 or more', { stop: { multiplier: { mode: 'atLeast', value: 100, scope: 'total' } } }],
  [
    'Plinko 🔴',
    'Land on 10x or more. Your Bet ID must end with 05, 15, 25, etc.',
    {
      stop: { multiplier: { mode: 'atLeast', value: 10, scope: 'total' } },
      betId: { endsWithAny: ['05', '15', '25', '35', '45', '55', '65', '75', '85', '95'] },
    },
  ],
  [
    'Plinko',
    'Hit 5x. The last 3 digits of your bet ID must be between 100-199 or 300-399',
    {
      stop: { multiplier: { mode: 'exact', value: 5, scope: 'total' } },
      betId: {
        endsWithRanges: [
          { min: '100', max: '199' },
          { min: '300', max: '399' },
        ],
      },
    },
  ],
  [
    'Plinko',
    'Hit between 2x and 5x on expert risk',
    { risk: 'expert', stop: { multiplier: { mode: 'range', min: 2, max: 5, scope: 'total' } } },
  ],
  ['Dice', 'Roll 50.5 or 49.5 and win the bet', { stop: { resultsAny: [50.5, 49.5], requireWin: true } }],
  [
    'Dice',
    'Win the bet. The last digit of the Bet ID must be even',
    { betIdParity: 'even', stop: { result: 'win' } },
  ],
  ['Dice', 'Win the bet. Your bet ID must be odd and must end with 4', 'conflicting-rules'],
  ['Dice', 'Win the bet\nYour Bet ID must end with 1\nYour Bet ID must end with 2 or 3', 'conflicting-rules'],
  [
    'Dice',
    'Win the bet\nYour Bet ID must end with 17\nYour Bet ID must end with 7 or 8',
    { stop: { result: 'win' }, betId: { endsWith: '17', endsWithAny: ['7', '8'] } },
  ],
  [
    'Dice',
    'Win the bet. The last 3 digits must be 100-105. Your Bet ID must end with 7',
    'conflicting-rules',
  ],
  ['Dice', 'Win the bet. The last 3 digits must be 100-199. Bet ID must end with 1250', 'conflicting-rules'],
  ['Dice', 'Win the bet. The last 3 digits must be 100-100. Your Bet ID must be odd', 'conflicting-rules'],
  [
    'Dice',
    'Win the bet. The last 3 digits must be 098-105. Your Bet ID must end with 02',
    { stop: { result: 'win' }, betId: { endsWith: '02', endsWithRanges: [{ min: '098', max: '105' }] } },
  ],
  ['Dice', 'Win the bet, but never roll 50', 'unsupported-rules'],
  ['Dice', 'Win the bet\n🚫 Bet ID ending in 5', 'unsupported-rules'],
  ['Hilo', 'Sequence: 7, 7, 7\n🚫 No skips', { stop: { sequence: ['7', '7', '7'], noSkips: true } }],
  ['Dice', 'Roll 50.5 and 49.5', 'unsupported-rules'],
  ['Dice', 'Roll 5 times', 'unsupported-rules'],
  ['Dice', 'Roll 12,34', 'unsupported-rules'],
  ['Dice', 'Roll number 77.77. Your bet ID ends in 7', { stop: { result: 77.77 }, betId: { endsWith: '7' } }],
  ['Primedice', 'Hit 33.33', { stop: { result: 33.33 } }],
  [
    'Limbo',
    'Hit 10k multiplier or higher',
    { stop: { multiplier: { mode: 'atLeast', value: 10000, scope: 'total' } } },
  ],
  [
    'Limbo',
    'Set the target to 2x. Hit at least 1,000x in the result and win the bet',
    {
      betTarget: 2,
      stop: { resultMultiplier: { mode: 'atLeast', value: 1000, scope: 'total' }, requireWin: true },
    },
  ],
  ['Limbo', 'Set the target to 1x', 'unsupported-bet-target unsupported-rules'],
  [
    'Drill',
    'Choose the yellow circle and hit at least 5x',
    { picks: [2], stop: { multiplier: { mode: 'atLeast', value: 5, scope: 'total' } } },
  ],
  [
    'Drill',
    'Set the target to 1x and hit between 3x and 4x on the result',
    { betTarget: 1, stop: { resultMultiplier: { mode: 'range', min: 3, max: 4, scope: 'total' } } },
  ],
  ['Keno', 'Hit the next numbers: 5, 12 and 40', { numbers: [5, 12, 40], stop: { hits: 3 } }],
  ['Keno', 'Match the next numbers 7, 18 or 33', 'unsupported-rules'],
  ['Keno', 'Select numbers 7, 18 or 33. Hit 2 numbers', 'unsupported-rules'],
  ['Keno', 'Hit 8 Keno numbers', { stop: { hits: 8 } }],
  ['Keno', 'Hit 8 numbers on high difficulty', { risk: 'high', stop: { hits: 8 } }],
  ['Keno', 'Match the next numbers 5, 12 and 41', 'unsupported-keno-number unsupported-rules'],
  [
    'Bars',
    'You can choose 2-4 bars. Hit at least 20x on hard difficulty',
    {
      pickCount: { min: 2, max: 4 },
      difficulty: 'hard',
      stop: { multiplier: { mode: 'atLeast', value: 20, scope: 'total' } },
    },
  ],
  ['Bars', 'Choose 6 bars and hit 10x', 'unsupported-bars-count'],
  ['Roulette', 'Hit a red number from 1 to 10', { numbers: [1, 3, 5, 7, 9], stop: { result: 'win' } }],
  ['Roulette', 'Hit a black number from 0 to 10', 'unsupported-roulette-number-range unsupported-rules'],
  ['Roulette', 'Land on green', { stop: { result: 'green' } }],
  [
    'Diamonds',
    '2 red then 3 blue in that exact order',
    { stop: { sequence: ['red', 'red', 'blue', 'blue', 'blue'] } },
  ],
  ['Diamonds', 'Get 2 red and 3 blue diamonds', { stop: { colorCounts: { red: 2, blue: 3 } } }],
  [
    'Diamonds',
    'Hit the following pattern: 🔴🔴🔵🔵🟢',
    { stop: { sequence: ['red', 'red', 'blue', 'blue', 'green'] } },
  ],
  ['Diamonds', 'All diamonds in the same color', { stop: { sameColor: true } }],
  ['Diamonds', '4 pink and 2 light blue', 'conflicting-rules unsupported-rules'],
  [
    'Rock Paper Scissors',
    'Win with 3 rocks and 2 papers in any order',
    { stop: { handCounts: { rock: 3, paper: 2 }, onlyWins: true } },
  ],
  ['RPS', 'Win in the following sequence: 🪨 📜 ✂️', { stop: { sequence: ['rock', 'paper', 'scissors'] } }],
  ['RPS', 'Win at least 3 or 5 hands of your choice', { stop: { hits: 3, onlyWins: true } }],
  ['RPS', '15 rocks and 10 papers', 'unsupported-rps-hand-count'],
  ['RPS', 'Win with rock, paper and scissors in any order', 'unsupported-rules'],
  [
    'RPS',
    'Win at least 7x with Rock, Paper, Scissors',
    { stop: { multiplier: { mode: 'atLeast', value: 7, scope: 'total' } } },
  ],
  ['Coin Flip', 'Hit the following pattern: 🟡🔷🟡', { stop: { sequence: ['heads', 'tails', 'heads'] } }],
  [
    'Flip',
    'Hit 15.68x with the pattern of your choice',
    { stop: { multiplier: { mode: 'exact', value: 15.68, scope: 'total' } } },
  ],
  ['Flip', 'Hit at least 2x 3 times in a row', 'unsupported-rules'],
  ['Mines', 'Mines: 3. Collect five diamonds', { diamonds: 5, mines: 3, stop: { hits: 5 } }],
  [
    'Mines',
    'Select 3 mines and hit 10x+',
    { mines: 3, stop: { multiplier: { mode: 'atLeast', value: 10, scope: 'total' } } },
  ],
  ['Moles', 'Hit 4 moles in a row with 5 moles', { moles: 5, rounds: 4, stop: { hits: 4, moles: 5 } }],
  [
    'Dragon Tower',
    'Collect 5 eggs in a row on expert mode',
    { difficulty: 'expert', rounds: 5, stop: { hits: 5 } },
  ],
  ['Dragon Tower', 'Climb to the top', 'unsupported-rules'],
  [
    'Chicken',
    'Hit more than 24.5x on hard difficulty',
    { difficulty: 'hard', stop: { multiplier: { mode: 'moreThan', value: 24.5, scope: 'total' } } },
  ],
  [
    'Pump',
    'Pump over 10x on easy difficulty',
    { difficulty: 'easy', stop: { multiplier: { mode: 'moreThan', value: 10, scope: 'total' } } },
  ],
  ['Snakes', 'Hit 2,5x', { stop: { multiplier: { mode: 'exact', value: 2.5, scope: 'total' } } }],
  [
    'Darts',
    'Hit the center of the target on expert difficulty',
    { difficulty: 'expert', stop: { multiplier: { mode: 'exact', value: 500, scope: 'total' } } },
  ],
  [
    'Tarot',
    'Hit a card multiplier of at least 3x',
    { stop: { multiplier: { mode: 'atLeast', value: 3, scope: 'card' } } },
  ],
  ['Packs', 'Steak card #12', { stop: { result: 12 } }],
  [
    'Packs',
    'Unpack a card with 10x or more',
    { stop: { multiplier: { mode: 'atLeast', value: 10, scope: 'card' } } },
  ],
  [
    'Cases',
    'Get 3x or higher, play on medium difficulty',
    { difficulty: 'medium', stop: { multiplier: { mode: 'atLeast', value: 3, scope: 'total' } } },
  ],
  [
    'Wheel',
    'Hit 49.5x. Segments: 50, risk: high',
    { risk: 'high', segments: 50, stop: { multiplier: { mode: 'exact', value: 49.5, scope: 'total' } } },
  ],
  [
    'Video Poker',
    'Two pairs with two Ks and two 7s',
    { stop: { hand: 'twoPair', pairRank: 'K', secondPairRank: '7' } },
  ],
  ['Video Poker', 'Full house with Ks and 7s', { stop: { hand: 'fullHouse', fullHouseRanks: ['K', '7'] } }],
  [
    'Video Poker',
    'Full house with Kings and 7s in any order',
    { stop: { hand: 'fullHouse', fullHouseRanks: ['K', '7'] } },
  ],
  ['Video Poker', 'Full house: Ks over 7s', { stop: { hand: 'fullHouse', tripleRank: 'K', pairRank: '7' } }],
  ['Video Poker', 'Four of a kind with A', { stop: { hand: 'fourOfAKind', rank: 'A' } }],
  ['Video Poker', 'Four of a kind with A.', { stop: { hand: 'fourOfAKind', rank: 'A' } }],
  [
    'Hilo',
    'Higher or Same 5 times in a row',
    {
      stop: {
        directionGoal: { direction: 'higherEqual', count: 5, consecutive: true, maxCards: 6 },
        noSkips: true,
      },
    },
  ],
  ['Hilo', 'Lower or Same 5 times', 'unsupported-hilo-card-budget unsupported-rules'],
  [
    'Hilo',
    'Open at least 10 cards, all in red. The first card counts',
    { stop: { openedCards: { mode: 'atLeast', count: 10, color: 'red' }, noSkips: true } },
  ],
  ['Hilo', 'Sequence: A K Q in any order', 'unsupported-rules'],
  ['Hilo', 'Sequence: A K Q J without skips', { stop: { sequence: ['A', 'K', 'Q', 'J'], noSkips: true } }],
  ['Blackjack', 'Win with Blackjack', { stop: { hand: 'blackjack' } }],
  [
    'Baccarat',
    'Win on Tie, with a bet ID ending in 7',
    { stop: { result: 'tie' }, betId: { endsWith: '7' } },
  ],
  [
    'Blue Samurai',
    'Win at least 5x',
    { stop: { multiplier: { mode: 'atLeast', value: 5, scope: 'total' } } },
  ],
  ['Scarab Spin', 'Win 20x+ total', { stop: { multiplier: { mode: 'atLeast', value: 20, scope: 'total' } } }],
  ['Tome of Life', 'Hit 10× or 20×', 'conflicting-rules unsupported-rules'],
  ['Crash', 'Hit 2x', 'unknown-game'],
  [
    'Plinko',
    'Hit 2x. Bet ID must contain 77 and end with a number between 300 and 350',
    {
      stop: { multiplier: { mode: 'exact', value: 2, scope: 'total' } },
      betId: { endsWithRanges: [{ min: '300', max: '350' }], contains: '77' },
    },
  ],
  [
    'Plinko',
    'Your bet ID must be even and end with 4 or 7. Hit 2x',
    {
      betIdParity: 'even',
      stop: { multiplier: { mode: 'exact', value: 2, scope: 'total' } },
      betId: { endsWithAny: ['4', '7'] },
    },
  ],
];

// Each row becomes a test named after its title and rules, so a failure points at the wording.
// Some rows state values that the text only implies: 'Higher or Same 5 times in a row' needs
// `maxCards: 6`, because five comparisons take six cards, and red from 1 to 10 becomes the numbers
// 1, 3, 5, 7 and 9.
for (const [title, rules, expected] of ANNOUNCEMENTS) {
  test(`${title}: ${rules}`, () => {
    // The row is parsed as a section of a message, as in real use. The 0.1 is the minimum bet
    // already known from elsewhere. Without it, each game would also carry the doubt
    // 'minimum-bet-unconfirmed'. It wins over a minimum in the rules: the row with 'Min bet $1,
    // 100x or more' still expects `minUSD: 0.1`.
    const { games, reasons } = parseGameSections(`Game 1: ${title}\n${rules}`, 0.1);
    // The heading yields a game even if its title is not recognised: 'Crash' gives one with the
    // reason 'unknown-game'.
    const { game, config, reviewReasons } = games[0]!;
    // Doubts about the division into sections are kept apart from doubts about a game. One heading
    // gives no cause for the former.
    assert.deepEqual(reasons, []);
    if (typeof expected === 'string') {
      // The reasons are joined in the order in which they arise, so a row with two of them fixes
      // that order too. An example of a conflict: the last 3 digits in 100-105 and the ending 7.
      // The lowest number from 100 on that ends with 7 is 107, which is above 105.
      assert.deepEqual([config, reviewReasons.join(' ')], [null, expected]);
    } else {
      // The comparison is strict, so a surplus key in the config fails as well as a missing one. A
      // row therefore lists everything its text means apart from the game and the minimum bet,
      // which are filled in here. Conditions that can hold together are both kept: with 098-105
      // and the ending 02, the number 102 fulfils both.
      assert.deepEqual(config, { ...expected, game, minUSD: 0.1 });
      // A config and a reason exclude each other here: rules that are understood leave nothing for
      // a person to check.
      assert.deepEqual(reviewReasons, []);
    }
  });
}

// Announcements mix rules with remarks about bets and prizes. This guards against a pattern that
// reads across a line break or takes a number from the neighbouring line.
test('other lines around a rule do not change its meaning', () => {
  for (const [title, rules, expected] of ANNOUNCEMENTS) {
    // Rows that expect reasons have no config to extend. A row without rules has its goal in the
    // title, so there is no text to put lines around.
    if (typeof expected === 'string' || rules === '') continue;
    // Each line comes with what it adds to the config. The bet and the prize add nothing, although
    // 'Earn $50' resembles the goal 'Earn 3x'. The ending is left out where the row has a `betId`,
    // because the two conditions would have to be merged or could conflict. The digit 8 also suits
    // the row that wants an even last digit, where an odd one would make the rule impossible.
    const others: readonly (readonly [line: string, meaning: object])[] = [
      ['Min bet $1', {}],
      ['Earn $50', {}],
      ...('betId' in expected
        ? []
        : [['Your Bet ID must end with 8', { betId: { endsWith: '8' } }] as const]),
    ];
    for (const [line, meaning] of others) {
      // Both orders are tried, since a rule may be misread because of what precedes it or what
      // follows it.
      for (const whole of [`${line}\n${rules}`, `${rules}\n${line}`]) {
        const { game, config, reviewReasons } = parseGameSections(`Game 1: ${title}\n${whole}`, 0.1)
          .games[0]!;
        // All combinations run in one test, so the text is passed as the message to show which of
        // them failed. The added meaning is spread after the row's own, which is harmless because
        // their keys don't overlap.
        assert.deepEqual(
          [config, reviewReasons],
          [{ ...expected, ...meaning, game, minUSD: 0.1 }, []],
          whole,
        );
      }
    }
  }
});

test('one message can announce several games, their winners and which are finished', () => {
  // The message mixes the forms that the parser must accept: '»' in place of the colon, a title on
  // the line after 'Game 3:', a counter with a list of names, and a line about winners above the
  // rules. The last two headings are there to be refused, one for its repeated index and one for
  // its index above 3.
  const text = `Let the Stake Originals Challenge begin!

🎲 Game 1: Dice
Win the bet
Status: Finished!
Winners (5/5): ada, bob
1. ada
2) bob - casino:12345

Game 2 » Mines
Winners: cleo
Select 3 mines and collect 2 diamonds
Winners (3/10)

Game 3:
Plinko
Hit at least 2x
Winners & Prizes HERE: https://example.com/x

Game 3: Keno
Game 4: Dice`;
  // No minimum bet is passed and the text names none, so each game must carry that doubt.
  const { games, reasons } = parseGameSections(text, null);
  // The parser reports the same reason once for each refused heading. The list is not reduced to
  // distinct reasons here; the reader of the whole channel does that by collecting them in a set.
  assert.deepEqual(reasons, ['ambiguous-game-sections', 'ambiguous-game-sections']);
  const told = games.map(({ game, winners, finished, rules, reviewReasons }) => [
    game,
    winners,
    finished,
    rules,
    reviewReasons.join(' '),
  ]);
  const noMinimum = 'minimum-bet-unconfirmed';
  // Statuses, counters and names must be gone from the rules, or they would be read as conditions.
  // Mines keeps the 3 from '3/10' although the counter is doubted. The line 'Winners & Prizes'
  // gives Plinko no count, so its winners stay unknown, which is not the same as zero. Plinko also
  // shows that the later 'Game 3: Keno' does not replace the first section with that index.
  assert.deepEqual(told, [
    ['dice', 5, true, 'Win the bet', noMinimum],
    ['mines', 3, false, 'Select 3 mines and collect 2 diamonds', `invalid-winner-count ${noMinimum}`],
    ['plinko', null, false, 'Hit at least 2x', noMinimum],
  ]);
  // A line of names goes, but a following line of words with commas stays, because colours like
  // these can be a rule.
  assert.equal(cleanRulesText('Hit 2x\nWinners: ada\nred, blue'), 'Hit 2x\nred, blue');
});

test('a game that is not revealed yet needs no rules', () => {
  // Both titles are placeholders, but the second is followed by a rule. That difference decides
  // whether the game counts as pending.
  const [soon, told] = parseGameSections('Game 1: To be revealed!\nGame 2: TBA\nHit 2x', 1).games;
  // A pending game must raise no doubt. Otherwise a challenge that is merely between two games
  // would be sent to a person.
  assert.deepEqual([soon?.pending, soon?.reviewReasons], [true, []]);
  // Once there are rules, the title has to name a game. 'TBA' does not, so the section is doubted
  // and not passed over as pending.
  assert.deepEqual([told?.pending, told?.reviewReasons], [false, ['unknown-game']]);
});

test('the minimum bet is read exactly, and an unclear one is a conflict', () => {
  // A separator must be followed by exactly three digits, so '$1,000' is 1000 but '$0,10' and '$1
  // 00' are conflicts. '$1.000' could mean 1 or 1000 and is refused too. '$0.1' and '$0.10' are
  // the same number, so naming both is no conflict. In '$1 100x' the 100 belongs to the
  // multiplier, which leaves 1. '$0' counts as no minimum, without a conflict.
  const cases: readonly [text: string, value: number | null, conflict?: boolean][] = [
    ['Min bet: $0.10', 0.1],
    ['minimum bet of USD $0.1. Min. bet $0.10', 0.1],
    ['Minimum bet amount: $1,000', 1000],
    ['Min bet $1,000.50 USD', 1000.5],
    ['Min bet $1 000 each', 1000],
    ["Min bet $1'000'000.50", 1_000_000.5],
    ['Min bet $1 100x or more', 1],
    ['Min bet $1\n100x or more', 1],
    ['Min bet $0', null],
    ['No limits', null],
    ['Min bet $1 and later Min bet $2', null, true],
    ['Min bet $0,10', null, true],
    ['Min bet $1.000', null, true],
    ['Min bet $0,100', null, true],
    ['Min bet $1k', null, true],
    ['Min bet $1 k', null, true],
    ['Min bet $1 00', null, true],
    ['Min bet 0,10$', null, true],
    ['Min bet $1`000', null, true],
    ['Min bet $0.10-$5', null, true],
    ['Min bet €5', null, true],
    ['Min bet: 1000 USD', null, true],
  ];
  // Rows leave out the third value where no conflict is expected.
  for (const [text, value, conflict = false] of cases) {
    // The whole reading is compared, so a conflict must also come with a null value. A caller can
    // then not pick up one of several amounts by mistake.
    assert.deepEqual(readMinimumBet(text), { value, conflict }, text);
  }
});

test('the countdown of another challenge is ignored, and a finished game does not end the challenge', () => {
  // Two hours are 2 * 60 * 60,000 = 7,200,000 ms, which is 120 minutes. Twenty-five hours exceed
  // the limit of one day and count as no countdown. The last row names both kinds of challenge: it
  // is enough that ours is mentioned, even if the other one stands closer to the time.
  const cases: readonly [text: string, minutes: number | null][] = [
    ['Stake Vizirivar Challenge starts in 30 minutes', 30],
    ['The Originals Challenge begins in just 2hrs!', 120],
    ['Originals Challenge starts in 25 hours', null],
    ['Slots challenge starts in 30 minutes', null],
    ['Originals Challenge, and a slots challenge: starts in 5 min', 5],
  ];
  for (const [text, minutes] of cases) {
    // The `&&` keeps null as it is. Multiplied, it would become 0, and the rows without a
    // countdown would expect the wrong value.
    assert.equal(readCountdownMs(text), minutes && minutes * 60_000, text);
  }
  // A status counts for the challenge if it stands before the first game heading; after it, the
  // status belongs to that game. In a start message, words about the last challenge are removed
  // before the search for an ending, so 'The last challenge was cancelled' ends nothing. The final
  // row has no such word before 'challenge', so its cancellation counts despite the start phrase.
  const ends: readonly (readonly [text: string, isEnded: boolean])[] = [
    ['Game 1: Dice\nStatus: Finished', false],
    ['Status: Finished\nGame 1: Dice', true],
    ['The Originals Challenge has been cancelled', true],
    ['Originals Challenge cancelled', true],
    ['Status: Cancelled\nGame 1: Dice', true],
    ['The last challenge was cancelled, so let the Originals Challenge begin!', false],
    ['Let the Originals Challenge begin!\nThe challenge is now cancelled', true],
  ];
  for (const [text, isEnded] of ends) assert.equal(isChallengeEnded(text), isEnded, text);
});

test('the names of five winners at the end are removed from the rules', () => {
  // Five names of four characters each, two of them with digits.
  const names = 'ab12 cd34 efgh ijkl mnop';
  // The empty lines before the names and the line break after them must go as well, so that the
  // rules end with their own last character.
  assert.equal(stripTrailingHandleLine(`Hit 2x\n\n\n${names}\n`), 'Hit 2x');
  // These texts come close but must be kept, since a last line of plain words may be a rule. The
  // first has one empty line before the names, not two. The second has a name of three letters. In
  // the third, one name has digits, not two.
  for (const text of [
    `Hit 2x\n\n${names}`,
    'Hit 2x\n\n\nab12 cd34 odd ijkl mnop',
    'Hit 2x\n\n\nab12 cdef efgh ijkl mnop',
  ]) {
    // A text that does not qualify comes back unchanged, with its inner line breaks.
    assert.equal(stripTrailingHandleLine(text), text);
  }
});

test('a long text that repeats itself is parsed within two seconds', () => {
  // Each piece can begin or continue something that the patterns look for: an amount, a list, a
  // range, a colour, an ending, a gap or a decimal point. Repeated, such pieces can make a regular
  // expression try very many ways to split the text before it gives up.
  for (const piece of ['1 ', '1 and ', '🟡', 'your bet ID must end ', '1-1 or ', 'red, ', ' \n', '.']) {
    const started = performance.now();
    // Dividing by the length keeps all texts at about 65,000 characters, whatever the piece.
    // `repeat` drops the fraction: a piece of 6 characters is repeated 10,833 times.
    readMinimumBet(`Min bet $1${piece.repeat(65_000 / piece.length)}`);
    // Diamonds has rules for lists and patterns of colours, so the pieces with a colour get past
    // the general patterns.
    parseGameSections(`Game 1: Diamonds\n${piece.repeat(65_000 / piece.length)}`, 1);
    // The rules parser is also called directly, without the division into sections, as is done
    // when a game is completed.
    parseGameRules({ game: 'plinko', name: '', rules: piece.repeat(4000 / piece.length), minUSD: 1 });
    // The limit holds for the three calls together, and anew for each piece. The message names the
    // piece that was too slow.
    assert.ok(performance.now() - started < 2000, piece);
  }
});
