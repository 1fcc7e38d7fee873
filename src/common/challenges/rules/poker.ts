/*
 * Turns poker wording into a goal: the hand, its ranks, its suit and its high card. The steps
 * share one `RuleReading`, whose text shrinks as phrases are taken and whose goal fills up, so
 * their order matters. Hand names go first, then counted ranks such as 'three 8s', because the
 * later steps look at `goal.hand` and at the ranks stored so far. Contradictions and unclear ranks
 * end as doubts instead of a guess.
 */
import type { ChallengeGoal, PokerHand } from '../rule.ts';
import type { RuleReading } from './reading.ts';

/** A longer name comes before the names that it contains. */
const HANDS: readonly (readonly [name: string, hand: PokerHand])[] = [
  ['royal flush', 'royalFlush'],
  ['straight flush', 'straightFlush'],
  ['(5 | five) of a kind', 'fiveOfAKind'],
  ['(4 | four) of a kind', 'fourOfAKind'],
  ['full house', 'fullHouse'],
  ['(3 | three) of a kind', 'threeOfAKind'],
  ['two (pairs | pair)', 'twoPair'],
  ['one pair', 'onePair'],
  ['jacks or better', 'jacksOrBetter'],
  ['flush', 'flush'],
  ['straight', 'straight'],
  ['blackjack', 'blackjack'],
];

const NAMES: Readonly<Record<string, string>> = { ACE: 'A', KING: 'K', QUEEN: 'Q', JACK: 'J' };
const COUNTS: Readonly<Record<string, 2 | 3 | 4>> = {
  2: 2,
  3: 3,
  4: 4,
  two: 2,
  three: 3,
  four: 4,
  pair: 2,
  trio: 3,
};

/** 'king', 'k' and "Ks" are all "K". */
export function toCardRank(word = ''): string {
  const rank = word.toUpperCase().replace(/['’]?S$/, '');
  // A rank without an entry stays as it is: '8s' gives '8', and a missing word gives ''.
  return NAMES[rank] ?? rank;
}

export function readHands(reading: RuleReading): void {
  // Each name that is found leaves the text, so 'straight flush' can't be read again as 'flush'.
  // Two different hands in one text are a conflict, and the first one stays.
  for (const [name, hand] of HANDS) reading.take(name, () => reading.aim('hand', hand));
  const setRanks = ([count = '', rank]: readonly (string | undefined)[]) =>
    setRankRule(reading, COUNTS[count.toLowerCase()] ?? 2, toCardRank(rank));
  reading.take('[exactly] {2 | 3 | 4 | two | three | four} {RANKS}', setRanks);
  reading.take('[a] {pair | trio} of {RANKS}', setRanks);

  if (reading.game === 'videopoker' && reading.goal.hand === 'fullHouse') readFullHouse(reading);
  deriveHand(reading);
  // Words like 'diamonds' are a suit only beside a hand. Without one, they stay in the text.
  if (!reading.goal.hand) return;
  if (reading.game === 'videopoker') readAces(reading);
  reading.take('[all] [of] {hearts | spades | diamonds | clubs}', ([suit = '']) =>
    reading.aim('suit', suit.charAt(0).toUpperCase() as ChallengeGoal['suit']),
  );
  reading.take('{RANK} [-] high', ([rank]) => reading.aim('straightHigh', toCardRank(rank)));
}

function setRankRule(reading: RuleReading, count: 2 | 3 | 4, rank: string): void {
  const { goal } = reading;
  if (count === 4) reading.aim('hand', 'fourOfAKind');
  // With 'two pair', 'two kings and two 8s' stores K as `pairRank` and 8 as `secondPairRank`. This
  // needs the name of the hand to be read already. For other hands, a second, different pair lands
  // in `pairRank` and is a conflict.
  const isSecondPair = count === 2 && goal.hand === 'twoPair' && goal.pairRank && goal.pairRank !== rank;
  const field =
    count === 4 ? 'rank' : count === 3 ? 'tripleRank' : isSecondPair ? 'secondPairRank' : 'pairRank';
  reading.aim(field, rank);
}

/** Reads the two ranks of a full house. The triple comes first, unless the rules allow any order. */
function readFullHouse(reading: RuleReading): void {
  const setRanks =
    (field: 'tripleRanksAny' | 'fullHouseRanks') =>
    ([one, other]: readonly (string | undefined)[]) => {
      const ranks = [toCardRank(one), toCardRank(other)];
      // The same rank can't be both the triple and the pair. A second phrase for the same field is
      // a doubt even if it repeats the first.
      if (ranks[0] === ranks[1] || reading.goal[field]) reading.doubt('unsupported-poker-ranks');
      else reading.aim(field, ranks);
    };
  const anyOrder = '(in any [particular] (order | combination) | either way)';
  reading.take(`with {RANKS} or {RANKS} ${anyOrder}`, setRanks('tripleRanksAny'));
  reading.take(`(with | of | :) {RANKS} and {RANKS} [${anyOrder}]`, setRanks('fullHouseRanks'));
  // In 'Kings over sevens', the kings are the triple.
  reading.take('(with | of | :) {RANKS} (over | full of) {RANKS}', ([triple, pair]) => {
    reading.aim('tripleRank', toCardRank(triple));
    reading.aim('pairRank', toCardRank(pair));
  });
  const { fullHouseRanks, tripleRanksAny, rank, pairRank, tripleRank, secondPairRank } = reading.goal;
  // The ranks may be given as one list or as separate fields, not both, even if they agree.
  const isSaidTwice = (fullHouseRanks && tripleRanksAny) || rank || pairRank || tripleRank || secondPairRank;
  if ((fullHouseRanks || tripleRanksAny) && isSaidTwice) reading.doubt('conflicting-poker-ranks');
}

/** Derives the hand from phrases like 'three 8s' and 'a pair of queens'. */
function deriveHand(reading: RuleReading): void {
  const { goal } = reading;
  const { pairRank, tripleRank } = goal;
  // A hand that the text names is kept. The triple is checked before the pair, so 'three 8s and
  // two kings' becomes a full house and not a pair.
  if (tripleRank) goal.hand ??= pairRank ? 'fullHouse' : 'threeOfAKind';
  if (pairRank) goal.hand ??= 'JQKA'.includes(pairRank) ? 'jacksOrBetter' : 'onePair';
  // These hands have only one rank, so it is stored as `rank`.
  if (goal.hand === 'threeOfAKind' && tripleRank) {
    reading.aim('rank', tripleRank);
    delete goal.tripleRank;
  }
  if (goal.hand === 'jacksOrBetter' && pairRank) {
    reading.aim('rank', pairRank);
    delete goal.pairRank;
  }
  if (goal.hand === 'fullHouse' && pairRank && pairRank === tripleRank) reading.doubt('conflicting-rules');
}

/**
 * The lookahead wants 'and', 'or', punctuation or the end of a line after the 'a', so 'with a
 * king' is not an ace.
 */
const WITH_ACES = "with a(?:['’]?s)?(?=\\s*(?:and\\b|or\\b|[,!.]|$))";
const HAND_WITH_ACES = new RegExp(
  '\\b(?:full house|four of a kind|4 of a kind|three of a kind|3 of a kind|two pairs?|jacks or better|one pair|' +
    `flush|straight)\\b[^]*\\b${WITH_ACES}`,
  'im',
);

/** After the name of a hand, "with A" means an ace. */
function readAces(reading: RuleReading): void {
  const { goal } = reading;
  // Tests the announced rules, because the name of the hand is already gone from `reading.text`.
  if (!HAND_WITH_ACES.test(reading.rules)) return;
  if (goal.hand === 'fourOfAKind' || goal.hand === 'threeOfAKind' || goal.hand === 'jacksOrBetter') {
    reading.aim('rank', 'A');
    reading.take(new RegExp(`\\b${WITH_ACES}`, 'gim'));
    return;
  }
  const { rank, pairRank, tripleRank, secondPairRank, fullHouseRanks = [], tripleRanksAny = [] } = goal;
  const named = [rank, pairRank, tripleRank, secondPairRank, ...fullHouseRanks, ...tripleRanksAny];
  // For the other hands, it is unclear which rank the ace is. It must be among the ranks read
  // before: ['A', 'K'] passes, ['K', '7'] is a doubt.
  if (!named.includes('A')) reading.doubt('unsupported-poker-ranks');
}
