/*
 * Turns sentences about a bet's public number into the betId and betIdParity settings. readBetId
 * first rewrites plural and doubled wordings to one subject, so that the readers after it can
 * share a few phrase patterns. Each reader gives reading.take a pattern and a callback that checks
 * the captured digits, then stores a condition or raises a doubt. Their order matters: words that
 * one reader has taken are gone for the next, and readContained looks at what the earlier ones
 * stored.
 */
import { canMatchBetId } from '../bet-id.ts';
import type { DigitRange, Parity } from '../rule.ts';
import type { RuleReading } from './reading.ts';

const SUBJECT = '[your | you | the] [winning] (bet [id] | betid | id) [number]';
const BET_IDS = "[all] (bet id's | bet ids | betids)";
const ENDS =
  `${SUBJECT} [must | should | has to | need to | needs to] ` +
  '(end | ends | ending | finish | finishes | finishing) [number | digit] [must | should] [be] [on | in | with]';
const MUST_BE = '(must be | should be | has to be | have to be | is | are)';
const MUST_BE_WITH = `${SUBJECT} (must | should) be (on | in | with)`;
const LAST_THREE = '(last | final) (three | 3) (digit | digits)';
const A_NUMBER = '[a | an | the] [either] [number | numbers | digit | digits]';

/** Reads the conditions for the public number of the bet. */
export function readBetId(reading: RuleReading): void {
  // The forms with a verb come first. If the bare plural were rewritten before them, 'Bet IDs are'
  // would become 'Bet ID are', and these two lines would no longer match.
  reading.rewrite(`${BET_IDS} are`, 'Bet ID is ');
  reading.rewrite(`${BET_IDS} have`, 'Bet ID has ');
  reading.rewrite(BET_IDS, 'Bet ID ');
  // ENDS allows 'must' after 'ending' but no second 'end', so the doubled verb has to go before
  // the readers run.
  reading.rewrite('[your | the] bet id ending must end', 'Bet ID must end ');
  reading.rewrite('the ending id must end', 'The ID must end ');

  // Makes two sentences of 'Your bet ID must be odd and end with 7'.
  reading.rewrite(
    /(\bbet\s?id\b[^.!?]*?) and ((?:must |should )?(?=end|contain|include|be (?:odd|even)\b))/gi,
    '$1. Bet ID $2',
  );

  readRanges(reading);
  readParity(reading);
  readRows(reading);
  readEndings(reading);
  readContained(reading);
  // Runs after all five readers, because conditions that are fine one by one may exclude each
  // other, such as an even number that must end with 7.
  if (!canMatchBetId(reading.config)) reading.doubt('conflicting-rules');
}

function readRanges(reading: RuleReading): void {
  const understand =
    (width?: number) =>
    ([list = '']: readonly (string | undefined)[]) => {
      // Accepts a dash, 'and' or 'to' between the two numbers, so '300-350' and '300 to 350' both
      // give min '300' and max '350'. They stay text to keep leading zeros.
      const ranges = [...list.matchAll(/(\d+) ?(?:[-–—]|and|to) ?(\d+)/gi)].map(
        ([, min = '', max = '']): DigitRange => ({ min, max }),
      );
      // Both ends need the same number of digits: '050' to '100' passes, '50' to '100' does not.
      // BigInt compares long digit runs exactly, where Number would round them. Without a given
      // width, the range's own length is accepted.
      const isRange = ({ min, max }: DigitRange) =>
        min.length === max.length && BigInt(min) <= BigInt(max) && min.length === (width ?? min.length);
      if (ranges.length > 64 || !ranges.every(isRange)) reading.doubt('unsupported-bet-id-range');
      else reading.expectBetId('endsWithRanges', ranges);
    };
  // The first two leads speak of the last three digits, so their ranges must be three digits wide.
  // The third names no width.
  const leads: readonly [lead: string, width?: number][] = [
    [`${SUBJECT} [must have | has | with] [the | its] ${LAST_THREE} [(must | should) [be]]`, 3],
    [`[your | the] ${LAST_THREE} [of ${SUBJECT}] (must | should) be`, 3],
    [`${ENDS} [a | the] [number | numbers]`],
  ];
  for (const [lead, width] of leads) {
    reading.take(`${lead} between {RANGES}`, understand(width));
    reading.take(`${lead} between {SPAN}`, understand(width));
    // Without the word 'between', ranges are read just after the leads that fix the width at
    // three.
    if (width) reading.take(`${lead} {RANGES}`, understand(width));
  }
}

function readParity(reading: RuleReading): void {
  const understand = ([word, orZero]: readonly (string | undefined)[]) => {
    const parity = word?.toLowerCase() as Parity;
    // Zero is even, so 'odd or zero' is no parity and is refused. 'even or zero' means the same as
    // 'even'.
    if (orZero && parity === 'odd') return false;
    reading.set('betIdParity', parity);
  };
  const parity = '[a | an] {odd | even} [number | digit] [{or zero}]';
  // The first phrase contains the last one, so it must be read before it.
  reading.take(
    `[the] (last | final) [bet id | betid] digit [of ${SUBJECT}] ${MUST_BE} ${parity}`,
    understand,
  );
  reading.take(`${ENDS} ${parity}`, understand);
  reading.take(`${SUBJECT} [(must | should) [be] | is | has to be] ${parity}`, understand);
}

/** Reads a row like '05, 15, 25, etc.' and continues it to its end. */
function readRows(reading: RuleReading): void {
  for (const lead of [ENDS, MUST_BE_WITH, '(your | you) bet id must with']) {
    reading.take(`${lead} ${A_NUMBER} {ROW}`, ([list]) => {
      const endings = continueRow(list?.match(/\d+/g) ?? []);
      if (endings) return reading.expectBetId('endsWithAny', endings);
      reading.doubt('unsupported-bet-id-pattern');
      return false;
    });
  }
}

/**
 * Finds the constant step of the listed numbers and counts on to the largest number of that width.
 * '05, 15, 25' has step 10 and gives the ten endings 05 to 95. Null means that the list is no such
 * row.
 */
function continueRow(runs: readonly string[]): readonly string[] | null {
  const width = runs[0]?.length ?? 0;
  // Three numbers are the least that can confirm a step. Different widths would make it unclear
  // how many digits an ending has.
  if (runs.length < 3 || runs.length > 64 || width > 18 || runs.some((run) => run.length !== width))
    return null;
  const values = runs.map(BigInt);
  const [first = 0n, second = 0n] = values;
  const step = second - first;
  // Each value must lie on the line from the first: in '05, 15, 30', the third should be 5 + 10 *
  // 2 = 25, so the row is refused.
  if (step <= 0n || values.some((value, place) => value !== first + step * BigInt(place))) return null;
  const endings: string[] = [];
  for (let value = first; value < 10n ** BigInt(width); value += step) {
    // Gives up when a 65th ending is due. '00, 01, 02' would need 100 endings and returns null.
    if (endings.length === 64) return null;
    // Puts back the leading zeros that BigInt dropped, so that 5 becomes '05' again.
    endings.push(String(value).padStart(width, '0'));
  }
  return endings;
}

const COUNTS: Readonly<Record<string, number>> = { two: 2, three: 3, four: 4 };

function readEndings(reading: RuleReading): void {
  const understand = (list = '', width?: number) => {
    // The Set drops repeats, so '7 or 7' counts as one ending and is stored under endsWith.
    const endings = [...new Set(list.match(/\d+/g))];
    if (width && endings.some((ending) => ending.length !== width)) return false;
    if (endings.length === 1) reading.expectBetId('endsWith', endings[0] ?? '');
    else reading.expectBetId('endsWithAny', endings);
  };
  reading.take(`${ENDS} numbers {LOOSE}`, ([list]) => understand(list));
  reading.take(`${ENDS} ${A_NUMBER} {ENDINGS}`, ([list]) => understand(list));
  reading.take(`${MUST_BE_WITH} ${A_NUMBER} {ENDINGS}`, ([list]) => understand(list));
  const lastDigits = '[the] (last | final) [{two | three | four | 2 | 3 | 4}] (digit | digits)';
  // The count sets the width that each ending must have: 'three' comes from COUNTS, '3' from
  // Number, and a missing count means one digit. 'Last two digits must be 7' is refused, because
  // '7' has one digit.
  reading.take(`${lastDigits} [of ${SUBJECT}] ${MUST_BE} [either] {ENDINGS}`, ([count = '1', list]) =>
    understand(list, COUNTS[count.toLowerCase()] ?? Number(count)),
  );
}

function readContained(reading: RuleReading): void {
  const digits = '(contain | contains | include | includes) [the] [number | digit | digits] {N}';
  const understand = ([found]: readonly (string | undefined)[]) =>
    reading.expectBetId('contains', found ?? '');
  reading.take(`[your | the] [winning] (bet [id] | betid) [must | should | has to] ${digits}`, understand);
  // Without a subject, the phrase is about the public number only if an earlier phrase was.
  if (reading.config.betId || reading.config.betIdParity) reading.take(`[and] ${digits}`, understand);
}
