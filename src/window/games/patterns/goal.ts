import { type Fields, fieldsOf, isRecord, readJson } from '../../../common/json.ts';
import type { Side } from '../../../common/outcome.ts';
import type { LocalRule } from '../kit/bet.ts';
import { capitalize } from '../kit/controls/fields.ts';
import { HANDS, type Hand, isHand, type Round } from './hands.ts';

const MOST_WINS = 20;

/** How many rounds rock, paper and scissors must each win in one bet. */
export interface WinCountGoal {
  readonly counts: Readonly<Partial<Record<Hand, number>>>;
  /** The hands must win in this order. Null: any order is fine. */
  readonly order: readonly Hand[] | null;
  /** Whether draws are allowed between the wins. */
  readonly allowDraws: boolean;
}

const hasKeys = (record: Fields, keys: readonly string[]) =>
  Object.keys(record).sort().join() === [...keys].sort().join();

/** Reads a goal from a JSON text. Null: the text is no valid goal. */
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

/** For example "2 Rock → 1 Paper", or "2 Rock + 1 Paper" if any order is fine. */
export function describeGoal({ counts, order }: WinCountGoal): string {
  const hands = order ?? (Object.keys(counts) as Hand[]);
  const parts = hands.map((hand) => `${counts[hand]} ${capitalize(hand)}`);
  return parts.join(order ? ' → ' : ' + ');
}

/** `rounds`: all rounds of a bet that was won. */
function meetsGoal(rounds: readonly Round[], { counts, order, allowDraws }: WinCountGoal): boolean {
  const wins = rounds.filter(({ kind }) => kind === 'win').map(({ player }) => player);
  const wanted = (hand: Hand) => counts[hand] ?? 0;
  return (
    rounds.every(({ kind }) => kind === 'win' || (kind === 'draw' && allowDraws)) &&
    HANDS.every((hand) => wins.filter((one) => one === hand).length === wanted(hand)) &&
    (!order || wins.join() === order.flatMap((hand) => Array(wanted(hand)).fill(hand)).join())
  );
}

/** The player's stop rules at the moment when the bet was sent. */
export interface StopOptions {
  readonly win: boolean;
  readonly onlyWins: boolean;
  readonly winCounts: WinCountGoal | null;
}

/** If all rounds are draws, the casino returns the stake or a little less. That counts as a tie. */
export function sideOf(multiplier: number): Side {
  if (multiplier > 1) return 'win';
  return multiplier > 0 ? 'tie' : 'loss';
}

/** Checks a settled bet against the stop rules. `rounds`: the rounds that could be read from the answer. */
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

/** A goal is only met if the answer names all hands, in exactly these words. */
const isList = (value: unknown, wanted: readonly string[]) =>
  Array.isArray(value) && value.length === wanted.length && value.every((word, i) => word === wanted[i]);
