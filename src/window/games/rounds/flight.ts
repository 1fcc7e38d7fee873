import type { LiveGame } from './live-game.ts';
import { isUnclear, type LiveBet } from './records.ts';

/** One bet as the player wants it, in the bet currency. */
export interface Wager {
  readonly amount: number;
  readonly cashoutAt: number;
}

/** A wager, and the casino's bet for it once that is known. */
export interface Slot extends Wager {
  readonly bet: LiveBet | null;
}

/** A batch on its way. */
export interface Flight {
  readonly roundId: string;
  readonly currency: string;
  slots: (Wager & { betId: string })[];
  /** Before the answer, the bets of this request are those that look like them. */
  isAnswered: boolean;
  land(): void;
  doubt(why: string): void;
  /** What `doubt` has heard last. */
  doubted: string | null;
}

/** Gives bets to the slots that have none yet. Equal slots are interchangeable. */
export function claimBets(
  flight: Flight,
  bets: Iterable<LiveBet>,
  isCandidate: (bet: LiveBet, flight: Flight) => boolean,
): void {
  const taken = new Set(flight.slots.map(({ betId }) => betId));
  for (const bet of bets) {
    if (taken.has(bet.id) || !isCandidate(bet, flight)) continue;
    const slot = flight.slots.find((one) => !one.betId && fits(bet, one, flight.currency));
    if (slot) slot.betId = bet.id;
  }
}

const isNearly = (a: number, b: number) =>
  Math.abs(a - b) <= 4 * Number.EPSILON * Math.max(1, Math.abs(a), Math.abs(b));

function fits({ currency, amount, cashoutAt }: LiveBet, wager: Wager, expected: string): boolean {
  return currency === expected && isNearly(amount, wager.amount) && isNearly(cashoutAt, wager.cashoutAt);
}

const countMissing = (slots: readonly Slot[]) => slots.filter(({ bet }) => !bet).length;

const nameBets = (count: number, { length }: readonly Slot[]) =>
  length === 1 ? 'the last bet' : `${count} of ${length} bets`;

/** What the casino says of bets that have ended in words that we don't know. */
function tellUnclear(slots: readonly Slot[]): string {
  const words = slots.flatMap(({ bet }) => (bet && isUnclear(bet) ? bet.result : []));
  const which = nameBets(words.length, slots);
  return words.length > 0 ? `The casino says "${words[0]}" of ${which}, which can't be understood here.` : '';
}

/** What nobody knows of a batch, in words; '' when all of it is known. */
export function doubtOf({ title, unit }: LiveGame, slots: readonly Slot[]): string {
  const unclear = tellUnclear(slots);
  if (unclear) return unclear;
  const missing = countMissing(slots);
  if (missing === 0) return '';
  return missing === slots.length
    ? `${title} could not confirm the ${unit}. Checking the submitted round before allowing another ${unit}.`
    : `${title} confirmed only part of the ${unit}. Checking every submitted bet before allowing another ${unit}.`;
}

/** The same once nothing more will be heard of it. */
export function lossOf(slots: readonly Slot[]): string {
  const missing = countMissing(slots);
  const lost = missing > 0 && `The casino has no record of ${nameBets(missing, slots)}.`;
  const told = [tellUnclear(slots), lost].filter(Boolean).join(' ');
  return told && `${told} Check your bets there before you start again.`;
}
