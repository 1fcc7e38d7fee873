import { type Fields, fieldsOf, isRecord, readJson } from '../../../common/json.ts';
import type { Side } from '../../../common/outcome.ts';
import type { LocalRule } from '../kit/bet.ts';
import { capitalize } from '../kit/controls/fields.ts';
import { HANDS, type Hand, isHand, type Round } from './hands.ts';

const MOST_WINS = 20;

/** How many rounds each hand must win in one bet. */
export interface WinCountGoal {
  readonly counts: Readonly<Partial<Record<Hand, number>>>;
  /** The hands must win in this order, each as often as it counts. */
  readonly order: readonly Hand[] | null;
  /** Draws may stand between the wins. */
  readonly allowDraws: boolean;
}

const hasKeys = (record: Fields, keys: readonly string[]) =>
  Object.keys(record).sort().join() === [...keys].sort().join();

/** The goal in a text of JSON; null when it is none. */
export function parseGoal(text: string): WinCountGoal | null {
  const goal = readJson(text);
  if (!isRecord(goal) || !hasKeys(goal, ['counts', 'order', 'allowDraws'])) return null;
  const { counts, order, allowDraws } = goal;
  if (!isRecord(counts) || typeof allowDraws !== 'boolean') return null;
  const hands = Object.keys(counts);
  const wins = Object.values(counts).map(Number);
  const isCounted =
    hands.length > 0 &&
    hands.every(isHand) &&
    Object.values(counts).every((count) => Number.isInteger(count) && Number(count) >= 1) &&
    wins.reduce((sum, count) => sum + count, 0) <= MOST_WINS;
  const isOrdered =
    order === null ||
    (Array.isArray(order) && order.length === hands.length && hands.every((hand) => order.includes(hand)));
  return isCounted && isOrdered ? (goal as unknown as WinCountGoal) : null;
}

/** "2 Rock → 1 Paper", or with "+" where any order will do. */
export function describeGoal({ counts, order }: WinCountGoal): string {
  const hands = order ?? (Object.keys(counts) as Hand[]);
  const parts = hands.map((hand) => `${counts[hand]} ${capitalize(hand)}`);
  return parts.join(order ? ' → ' : ' + ');
}

/** Whether the rounds of a won bet, all of them, meet the goal. */
function meetsGoal(rounds: readonly Round[], { counts, order, allowDraws }: WinCountGoal): boolean {
  const wins = rounds.filter(({ kind }) => kind === 'win').map(({ player }) => player);
  const wanted = (hand: Hand) => counts[hand] ?? 0;
  return (
    rounds.every(({ kind }) => kind === 'win' || (kind === 'draw' && allowDraws)) &&
    HANDS.every((hand) => wins.filter((one) => one === hand).length === wanted(hand)) &&
    (!order || wins.join() === order.flatMap((hand) => Array(wanted(hand)).fill(hand)).join())
  );
}

/** What ends a run, as the boxes stood when the bet was sent. */
export interface StopOptions {
  readonly win: boolean;
  readonly onlyWins: boolean;
  readonly winCounts: WinCountGoal | null;
}

/** Draws alone give the stake back, or a little less: nothing is won, and the bet is not lost. */
export function sideOf(multiplier: number): Side {
  if (multiplier > 1) return 'win';
  return multiplier > 0 ? 'tie' : 'loss';
}

/** Holds a settled bet against them; `rounds` are those that could be read of it. */
export function judgeBet(
  bet: Fields,
  guesses: readonly Hand[],
  rounds: readonly Round[],
  { win, onlyWins, winCounts }: StopOptions,
): LocalRule {
  const enabled = Boolean(winCounts || win || onlyWins);
  const won = sideOf(Number(bet.payoutMultiplier)) === 'win';
  const state = fieldsOf(bet.state);
  if (winCounts) {
    const isSettled = bet.active === false && typeof bet.id === 'string' && bet.id.trim() !== '';
    const isWhole =
      isList(
        state.rounds,
        rounds.map(({ opponent }) => opponent),
      ) && isList(state.playerRounds, guesses);
    const matched =
      won && isSettled && isWhole && rounds.length === guesses.length && meetsGoal(rounds, winCounts);
    return { enabled, matched };
  }
  const told = Array.isArray(state.playerRounds) ? state.playerRounds.length : 0;
  const allWon =
    rounds.length === guesses.length &&
    (told === 0 || told === guesses.length) &&
    rounds.every(({ kind, player }, i) => kind === 'win' && player === guesses[i]);
  return { enabled, matched: won && (win || (onlyWins && allWon)) };
}

/** A goal counts only what the casino has told in full and in the very words. */
const isList = (value: unknown, wanted: readonly string[]) =>
  Array.isArray(value) && value.length === wanted.length && value.every((word, i) => word === wanted[i]);
