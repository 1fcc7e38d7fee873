/*
 * Finds the multiplier in the rules and stores it as an exact value, a lower bound or a range. The
 * mode, scope and use of the word 'multiplier' are settled first, because the later steps remove
 * the words that show them. Wordings then go from specific to plain: ranges, bounds, and single
 * numbers last. Limbo and Drill may aim at the drawn multiplier instead of the payout's. In Flip,
 * a multiplier also allows phrases that leave the pattern to the player.
 */
import type { MultiplierGoal } from '../rule.ts';
import { type Place, parseRuleNumber, type RuleReading } from './reading.ts';

const OR_MORE =
  '(or more | or higher | or above | or greater | or better | or over | and more | and higher | and above | +)';
/** Before these words, a number without an x is a count and no multiplier. */
const COUNTED =
  /^(?:rows?|segments?|moles?|mines?|diamonds?|rounds?|eggs?|cards?|times|hits|wins|flips?|bars|hands?|numbers?|steps?|pumps?|picks?)(?!\p{L}| ?[:=])/iu;

/** Reads the multiplier that a bet must reach. */
export function readMultipliers(reading: RuleReading): void {
  const { game } = reading;
  const isOfResult = readResultMode(reading);
  const scope = readScope(reading);
  const speaksOfMultiplier = reading.says('multiplier');

  const aim = (goal: MultiplierGoal) => reading.aim(isOfResult ? 'resultMultiplier' : 'multiplier', goal);
  const aimAt = (mode: 'exact' | 'atLeast' | 'moreThan', text: string | undefined) => {
    const value = parseRuleNumber(text);
    if (value === null) reading.doubt('unsupported-rules');
    else aim({ mode, value, scope });
  };
  /**
   * A number with an x is always a multiplier. Without an x, it is one only if the text has the word
   * "multiplier" and nothing else is counted.
   */
  const isMultiplier = (signs: readonly (string | undefined)[], { after }: Place) =>
    signs.some(Boolean) || (speaksOfMultiplier && !COUNTED.test(after));
  // A number right after a dash is the tail of something else, such as the second half of a range
  // that was not accepted.
  const followsDash = ({ before }: Place) => /- ?$/.test(before);

  if (game === 'pump') reading.take('game settings should be of your choice');
  if (isOfResult) reading.rewrite(/\banywhere (?=between\b|from\b)/gi, '');
  if (game === 'pump' || game === 'chicken') {
    const moreThan = '(more than | over | above | higher than | greater than | exceed | exceeding | >)';
    reading.take(`${moreThan} [a | an] [{X}] {MULT} [{X}]`, ([before, value, after], place) =>
      isMultiplier([before, after], place) ? aimAt('moreThan', value) : false,
    );
  }
  // Ranges must be read before single values, or '2x - 5x' would be taken apart into separate
  // numbers.
  reading.take(
    '[{between | from}] [a | an] [{X}] {MULT} [{X}] {and | to | - | – | —} [a | an] [{X}] {MULT} [{X}]',
    ([lead, x1, min, x2, connector, x3, max, x4], place) => {
      // 'Between 2x and 5x' is a range, but '2x and 5x' may be two separate conditions. A dash or
      // 'to' needs no lead word.
      if (connector?.toLowerCase() === 'and' && lead?.toLowerCase() !== 'between') return false;
      if (followsDash(place) || !isMultiplier([x1, x2, x3, x4], place)) return false;
      // Equal ends are allowed. A range that runs backwards, like 5x to 2x, raises a doubt and is
      // not swapped.
      const [low, high] = [parseRuleNumber(min), parseRuleNumber(max)];
      if (low === null || high === null || high < low) reading.doubt('conflicting-rules');
      else aim({ mode: 'range', min: low, max: high, scope });
    },
  );
  const atLeast = '(at least | minimum [of] | min | >= | ≥) [a | an] [multiplier [of]]';
  reading.take(`${atLeast} [{X}] {MULT} [{X}]`, ([before, value, after], place) =>
    isMultiplier([before, after], place) ? aimAt('atLeast', value) : false,
  );
  // Has to come before the exact wordings below, which would take the '10x' out of '10x or more'
  // and lose the bound.
  reading.take(`[{X}] {MULT} [{X}] [{multiplier}] ${OR_MORE}`, ([before, value, after, word], place) =>
    isMultiplier([before, after, word], place) ? aimAt('atLeast', value) : false,
  );

  for (const wording of [
    '[exactly] {MULT} {X}',
    '[exactly] {X} {MULT}',
    'multiplier [of | is | : | =] [exactly] {MULT}',
    '[exactly] {MULT} [total | combined] multiplier',
  ]) {
    reading.take(wording, (groups, place) => {
      // The wordings capture the number at different positions, so it is found by its digit.
      const value = groups.find((group) => /\d/.test(group ?? ''));
      // An x outweighs a counted word: in '3 rounds' the 3 is a count, but in '3x rounds' it is a
      // multiplier.
      const isCounted = COUNTED.test(place.after) && !groups.some((group) => /^[x×]$/i.test(group ?? ''));
      // In 'Rows: 16 Multiplier: 10x', the 16 belongs to the rows.
      return followsDash(place) || isCounted || /^[:=]/.test(place.after) ? false : aimAt('exact', value);
    });
  }

  if (game === 'flip' && reading.goal.multiplier) readFreePattern(reading);
}

/** Whether the rules mean the multiplier that Limbo or Drill draws, and not that of the payout. */
function readResultMode(reading: RuleReading): boolean {
  if (reading.game !== 'limbo' && reading.game !== 'drill') return false;
  // A separate target to enter means that the goal is about the drawn number. So does the phrase
  // 'in the result', which is then removed.
  const isOfResult = reading.config.betTarget !== undefined || reading.says('(in | on) [the] result');
  if (isOfResult) reading.take('(in | on) [the] result');
  return isOfResult;
}

function readScope(reading: RuleReading): MultiplierGoal['scope'] {
  const isTotal = reading.says('total | combined | sum');
  const isOfCard = reading.says(
    'individual card',
    'card multiplier',
    'multiplier (of | on | for) (a | any | each | an individual | a individual) card',
  );
  // Words for a total and for a single card contradict each other. The doubt is raised, and the
  // total is still returned so that reading can go on.
  if (isTotal && isOfCard) reading.doubt('conflicting-rules');
  if (isTotal) return 'total';
  // In Packs, the word 'card' or a whole number as the result points to one card. Without such a
  // sign, the multiplier is that of the whole bet.
  const isPack = reading.game === 'packs' && (reading.says('card') || Number.isInteger(reading.goal.result));
  return isOfCard || isPack ? 'card' : 'total';
}

function readFreePattern(reading: RuleReading): void {
  const free = ['choose any pattern you (like | want)', 'with [the | a] pattern of your choice'];
  if (!reading.says(...free)) return;
  // The player can't be free to choose a pattern if the rules also name one.
  if (reading.goal.sequence) reading.doubt('conflicting-rules');
  for (const wording of free) reading.take(wording);
}
