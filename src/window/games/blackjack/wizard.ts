import { handInfo } from './hand.ts';
import type { Move, Situation } from './moves.ts';

const isWeak = (dealer: number) => dealer >= 2 && dealer <= 6;

/** Plays by a few rules that are easy to remember. */
export function decideWizard({ cards, dealer, legal }: Situation): Move | null {
  const { total, soft, pair } = handInfo(cards);
  const isSplit = pair === 1 || pair === 8 || (isWeak(dealer) && [2, 3, 6, 7, 9].includes(pair ?? 0));
  if (isSplit && legal.includes('split')) return 'split';

  const wanted = soft ? softMove(total, dealer) : hardMove(total, dealer);
  const instead = wanted === 'double' && !(soft && total === 18) ? 'hit' : 'stand';
  const order: readonly Move[] = [wanted, instead, 'stand', 'hit'];
  return order.find((move) => legal.includes(move)) ?? null;
}

function softMove(total: number, dealer: number): Move {
  if (total >= 19) return 'stand';
  return total >= 16 && isWeak(dealer) ? 'double' : 'hit';
}

function hardMove(total: number, dealer: number): Move {
  if (total >= 17) return 'stand';
  if (total >= 12) return isWeak(dealer) ? 'stand' : 'hit';
  if (total >= 10) return total > (dealer === 1 ? 11 : dealer) ? 'double' : 'hit';
  return total === 9 && isWeak(dealer) ? 'double' : 'hit';
}
