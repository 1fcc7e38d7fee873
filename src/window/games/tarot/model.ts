import type { Level } from '../../../common/choices.ts';
import { type Fields, isRecord } from '../../../common/json.ts';
import { isSameMultiplier, reaches } from '../kit/multipliers.ts';

export const POSITIONS = { left: 'Left', middle: 'Middle', right: 'Right' } as const;
export type Position = keyof typeof POSITIONS;
export const positions = Object.keys(POSITIONS) as readonly Position[];

/** The multipliers that a card can show. */
const VALUES: Readonly<
  Record<Level, { readonly sides: readonly number[]; readonly middle: readonly number[] }>
> = {
  easy: { sides: [0, 0.4, 1.1, 1.5, 2], middle: [1, 2, 3, 4, 5] },
  medium: { sides: [0, 0.3, 0.6, 2, 4], middle: [1, 2, 3, 5, 10] },
  hard: { sides: [0, 0.15, 0.55, 2, 7], middle: [1, 2, 4, 8, 24] },
  expert: { sides: [0, 0.15, 0.35, 3, 10], middle: [1, 2, 5, 10, 50] },
};

export function cardValues(level: Level, position: Position): readonly number[] {
  return VALUES[level][position === 'middle' ? 'middle' : 'sides'];
}

/** Returns the highest multiplier that three cards can have together. */
export function mostTotal(level: Level): number {
  return positions.reduce((total, position) => total * cardValues(level, position).at(-1)!, 1);
}

export interface TarotCard {
  readonly id: number;
  readonly multiplier: number;
}

export type Spread = Readonly<Record<Position, TarotCard>>;

/** A run can stop at a total multiplier or at a certain card. '': it does neither. */
export interface TarotStop {
  readonly mode: 'total' | 'card' | '';
  /** NaN: the player has entered none. `cardTarget` works the same way. */
  readonly totalTarget: number;
  readonly position: Position;
  readonly cardTarget: number;
}

/** Whether a bet on this level can meet the rule. */
export function isSoundStop({ mode, totalTarget, position, cardTarget }: TarotStop, level: Level): boolean {
  if (mode === 'total') return Number.isFinite(totalTarget) && totalTarget >= 0;
  return mode === '' || cardValues(level, position).includes(cardTarget);
}

export function meetsStop(stop: TarotStop, total: number, spread: Spread): boolean {
  if (stop.mode === 'total') return reaches(total, stop.totalTarget);
  return stop.mode === 'card' && isSameMultiplier(spread[stop.position].multiplier, stop.cardTarget);
}

/** Returns the three cards of an answer. Null: one of them is missing or incomplete. */
export function readSpread(state: Fields): Spread | null {
  const { leftMultiplier: left, middleMultiplier: middle, rightMultiplier: right } = state;
  return isCard(left) && isCard(middle) && isCard(right) ? { left, middle, right } : null;
}

function isCard(card: unknown): card is TarotCard {
  if (!isRecord(card)) return false;
  const { id, multiplier } = card;
  return (
    Number.isInteger(id) && (id as number) >= 0 && Number.isFinite(multiplier) && (multiplier as number) >= 0
  );
}
