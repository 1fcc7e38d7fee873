/*
 * Reads the card goals of Hilo: a number of cards to open, a streak of guesses in one direction,
 * or a sequence of ranks. The goals for opened cards and streaks also set noSkips, as they count
 * each card on the board. readHilo returns a check that the caller must run after the remaining
 * readers, because goals that they add can conflict with opened cards.
 */
import { toCardRank } from './poker.ts';
import { ANY_ORDER, isWholeBetween, type RuleReading } from './reading.ts';

type Groups = readonly (string | undefined)[];

/** Reads which cards must come in Hilo. Returns a function that finds conflicting goals at the end. */
export function readHilo(reading: RuleReading): () => void {
  const { goal } = reading;
  readOpenedCards(reading);
  readStreak(reading);

  const ranks = '10 | [2-9] | a | j | q | k';
  const aimAtRanks = (found: readonly string[]) => reading.aim('sequence', found.map(toCardRank));
  // Reads ranks that follow 'pattern:' or 'sequence:' with just spaces between them, as in
  // 'Pattern: K 7 10'. It takes at least two, and the last must end at punctuation, a line break
  // or the end of the text.
  reading.take(
    /\b(?:pattern|sequence) ?: ?((?:(?:10|[2-9ajqk])(?: +|\b(?=[\n.,!;]|$))){2,})/gi,
    ([list = '']) => aimAtRanks(list.trim().split(/\s+/)),
  );
  reading.takeSequence(ranks, aimAtRanks);
  // The game can only play for one order.
  if (goal.sequence && reading.says(ANY_ORDER)) reading.doubt('unsupported-rules');

  for (const wording of [
    '(without | no) (skip | skips | skipping)',
    "(do not | don't) skip [[any] (card | cards)]",
    'skipping [cards] is not allowed',
    'no other (card | cards) should be on [the] board',
  ]) {
    reading.take(wording, () => reading.aim('noSkips', true));
  }
  return () => {
    // Opened cards may be combined with noSkips and nothing else. A multiplier or a sequence next
    // to them raises the doubt.
    const others = Object.keys(goal).filter((key) => key !== 'openedCards' && key !== 'noSkips');
    if (goal.openedCards && others.length > 0) reading.doubt('conflicting-hilo-goals');
  };
}

function readOpenedCards(reading: RuleReading): void {
  // Shared by the three wordings below. Saying the same thing twice is fine, but 'at least 5' and
  // 'exactly 5' contradict each other.
  let opened: { mode: 'atLeast' | 'exact'; count: number } | undefined;
  const open =
    (mode: 'atLeast' | 'exact') =>
    ([digits]: Groups) => {
      const count = Number(digits);
      if (!isWholeBetween(count, 2, 100)) return reading.doubt('unsupported-hilo-card-count');
      if (opened && (opened.mode !== mode || opened.count !== count))
        return reading.doubt('conflicting-rules');
      opened = { mode, count };
    };
  const opening = '(open | opening | reveal | revealing)';
  reading.take(`${opening} [a] (minimum of | at least) {N} cards`, open('atLeast'));
  reading.take('[the] minimum [number] of opened cards (has to be | must be | is) {N}', open('atLeast'));
  reading.take(`${opening} exactly {N} cards`, open('exact'));
  // Without a count, the phrases about the first card and the colour stay in the text as unread.
  if (!opened) return;

  let startRank: string | undefined;
  let color: 'red' | 'black' | undefined;
  reading.take('[the] first card must be [a | an] {RANK} [of any suit]', ([rank]) => {
    startRank = toCardRank(rank);
  });
  reading.take('(all in | [they] all must be in) {red | black}', ([word]) => {
    color = word?.toLowerCase() as 'red' | 'black';
  });
  reading.take('[the] first card counts');
  // The spreads leave out a rank or colour that was not named, so the goal has no keys with
  // undefined values.
  reading.aim('openedCards', { ...opened, ...(startRank && { startRank }), ...(color && { color }) });
  reading.aim('noSkips', true);
}

function readStreak(reading: RuleReading): void {
  let streak: { direction: 'lowerEqual' | 'higherEqual'; count: number; consecutive: boolean } | undefined;
  reading.take(
    '[go | going] {lower | higher} or same {N} times [{in a row | consecutively}]',
    ([word, digits, inARow]) => {
      const count = Number(digits);
      if (!isWholeBetween(count, 1, 99)) return reading.doubt('unsupported-hilo-streak');
      // The pattern captures just 'lower' or 'higher', so anything but 'lower' means higher.
      const direction = word?.toLowerCase() === 'lower' ? 'lowerEqual' : 'higherEqual';
      streak = { direction, count, consecutive: inARow !== undefined };
    },
  );
  if (!streak) return;
  const { count, consecutive } = streak;

  let stated: number | undefined;
  reading.take('[you can] open (a maximum of | at most) {N} cards', ([digits]) => {
    stated = Number(digits);
  });
  // The first card is open before the first guess.
  const maxCards = stated ?? (consecutive ? count + 1 : 0);
  // The budget must cover the first card and one card per guess. '5 times in a row' without a
  // stated maximum gets 5 + 1 = 6 cards. If the guesses need not be consecutive, a missing maximum
  // becomes 0 and fails here, because nothing tells when to stop.
  if (!isWholeBetween(maxCards, count + 1, 100)) return reading.doubt('unsupported-hilo-card-budget');
  // This sentence explains a stated maximum, so it is dropped just when there is one.
  if (stated !== undefined) reading.take('[the] first card counts');
  reading.aim('directionGoal', { ...streak, maxCards });
  reading.aim('noSkips', true);
}
