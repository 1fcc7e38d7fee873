import { softTotal } from './hand.ts';

/** The chance of each card value for the next card. Index 1 is the ace, and index 0 is not used. */
export type CardChances = readonly number[];

/**
 * The expected profit of each move, in multiples of the hand's first stake, if the player then plays
 * perfectly. `low` is the hand's total with every ace as 1.
 */
export interface HandValues {
  stand(low: number, hasAce: boolean): number;
  hit(low: number, hasAce: boolean): number;
  double(low: number, hasAce: boolean): number;
  /** The value of both hands, which are not split again. `mayDouble`: whether a total may be doubled. */
  split(pair: number, mayDouble: (total: number) => boolean): number;
}

/** In an endless deck, the dealt cards don't change the chances. */
export const ENDLESS_DECK: CardChances = [0, ...Array<number>(9).fill(1 / 13), 4 / 13];

const BUST = 0;
const STANDS_FROM = 17;
/** The chances of the dealer's final results: bust, 17, 18, 19, 20, 21. */
type Ends = readonly number[];

/**
 * Returns the exact value of every hand against one dealer card. The dealer has already checked for a
 * blackjack and has none, so a ten or an ace is less dangerous than it looks.
 */
export function dealerOutcomeTable(upCard: number, hitSoft17: boolean, chances = ENDLESS_DECK): HandValues {
  const dealerEnds = remember((low, hasAce): Ends => {
    const total = softTotal(low, hasAce);
    const draws = total < STANDS_FROM || (hitSoft17 && total === STANDS_FROM && total !== low);
    if (!draws) return endAt(total > 21 ? BUST : total - STANDS_FROM + 1);
    return blend(chances, (card) => dealerEnds(low + card, hasAce || card === 1));
  });
  const ends = blend(withoutBlackjack(upCard, chances), (card) =>
    dealerEnds(upCard + card, upCard === 1 || card === 1),
  );

  const stand: HandValues['stand'] = (low, hasAce) => {
    const total = softTotal(low, hasAce);
    if (total > 21) return -1;
    return ends.reduce((sum, chance, end) => {
      const dealerTotal = end === BUST ? 0 : end + STANDS_FROM - 1;
      return sum + chance * Math.sign(total - dealerTotal);
    }, 0);
  };
  const best = remember((low, hasAce) => {
    if (low > 21) return -1;
    const standing = stand(low, hasAce);
    return softTotal(low, hasAce) === 21 ? standing : Math.max(standing, hit(low, hasAce));
  });
  const hit: HandValues['hit'] = (low, hasAce) =>
    average(chances, (card) => best(low + card, hasAce || card === 1));
  const double: HandValues['double'] = (low, hasAce) =>
    2 * average(chances, (card) => stand(low + card, hasAce || card === 1));

  return {
    stand,
    hit,
    double,
    split(pair, mayDouble) {
      const hand = (card: number) => {
        const [low, hasAce] = [pair + card, pair === 1 || card === 1] as const;
        // Split aces get one card each and stand.
        if (pair === 1) return stand(low, hasAce);
        const plain = best(low, hasAce);
        return mayDouble(softTotal(low, hasAce)) ? Math.max(plain, double(low, hasAce)) : plain;
      };
      return 2 * average(chances, hand);
    },
  };
}

function withoutBlackjack(upCard: number, chances: CardChances): CardChances {
  const missing = upCard === 1 ? 10 : upCard === 10 ? 1 : 0;
  return chances.map((chance, card) => (card === missing ? 0 : chance / (1 - chances[missing]!)));
}

function average(chances: CardChances, worth: (card: number) => number): number {
  return chances.reduce((sum, chance, card) => (chance ? sum + chance * worth(card) : sum), 0);
}

function endAt(end: number): Ends {
  return Array.from({ length: 6 }, (_, index) => (index === end ? 1 : 0));
}

function blend(chances: CardChances, endsOf: (card: number) => Ends): Ends {
  return endAt(-1).map((_, end) => average(chances, (card) => endsOf(card)[end]!));
}

/** Calculates each hand only once. */
function remember<T>(work: (low: number, hasAce: boolean) => T): (low: number, hasAce: boolean) => T {
  const known = new Map<number, T>();
  return (low, hasAce) => {
    const key = low * 2 + Number(hasAce);
    const value = known.get(key) ?? work(low, hasAce);
    known.set(key, value);
    return value;
  };
}
