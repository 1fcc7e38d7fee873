import type { Warn } from '../kit/loops/hand-game.ts';
import type { LiveGame } from './live-game.ts';
import { isUnclear, type LiveBet } from './records.ts';

/** A bet that the player wants to place. The amount is in the bet currency. */
export interface Wager {
  readonly amount: number;
  readonly cashoutAt: number;
}

/** A wager and the casino's bet for it. Null: the bet is not known yet. */
export interface Slot extends Wager {
  readonly bet: LiveBet | null;
}

/** A batch that was sent and has not ended yet. */
export interface Flight {
  readonly roundId: string;
  readonly currency: string;
  slots: (Wager & { betId: string })[];
  /**
   * The round in which the request ended, with or without an answer. Null: it is still in flight, and the
   * feed's bets are matched with this batch by currency, amount and target.
   */
  answeredIn: string | null;
  /** Whether all pages of the player's bets were read once for this batch. */
  isSearched: boolean;
  /** What the player must do on the casino's site before it answers again. Empty: nothing is known. */
  advice: string;
  land(): void;
  readonly doubt: Warn;
  /** All that `doubt` has told last. */
  doubted: string | null;
}

/** Finds the bets for the slots that have none yet. It doesn't matter which of two equal slots gets a bet. */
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

/** Returns a warning about bets whose end the casino reports in unknown words. Empty: there are none. */
function tellUnclear(slots: readonly Slot[]): string {
  const words = slots.flatMap(({ bet }) => (bet && isUnclear(bet) ? bet.result : []));
  const which = nameBets(words.length, slots);
  return words.length > 0
    ? `The casino reports "${words[0]}" for ${which}. This window does not know what that means.`
    : '';
}

/** Returns a warning while bets of a batch are uncertain. Empty: all are known. */
export function doubtOf({ title, unit }: LiveGame, slots: readonly Slot[]): string {
  const unclear = tellUnclear(slots);
  if (unclear) return unclear;
  const missing = countMissing(slots);
  if (missing === 0) return '';
  return missing === slots.length
    ? `${title} could not confirm the ${unit}. Checking the submitted round before allowing another ${unit}.`
    : `${title} confirmed only part of the ${unit}. Checking every submitted bet before allowing another ${unit}.`;
}

/** Returns the warning about bets that stay uncertain after the end of the batch. Empty: there are none. */
export function finalDoubtOf({ title }: LiveGame, slots: readonly Slot[]): string {
  const missing = countMissing(slots);
  const lost = missing > 0 && `This window could not find ${nameBets(missing, slots)} on the casino’s site.`;
  const told = [tellUnclear(slots), lost].filter(Boolean).join(' ');
  const advice = 'Check the submitted bets before restarting.';
  return told && `The final ${title} result could not be verified. ${advice} ${told}`;
}
