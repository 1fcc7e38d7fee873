/*
 * Finds out what a bet must achieve and stores it in the goal. The patterns run from counted hits
 * over dice rolls to general results, and each removes what it understood, so a later and looser
 * one can't read the same words again. The steps after them look at the goal as a whole: whether a
 * win is also required, whether a plain win is the only aim, and which numbers are a setting and a
 * goal at once.
 */
import type { RuleReading } from './reading.ts';

/** `mustWin`: the text asked for a win. This is read before words are removed from the text. */
export interface Wording {
  readonly mustWin: boolean;
}

/**
 * These lists have no brackets of their own. Each pattern that uses them adds round or curly ones.
 */
const HIT = 'hit | hitting';
const ROLL = 'roll | rolling | rolled';
const OUTCOMES = 'red | black | green | player | banker | tie | heads | tails | blue | yellow';

/** Reads the result that a bet must have: hits, a roll, a colour or a win. */
export function readResults(reading: RuleReading, { mustWin }: Wording): void {
  const { game, goal, config } = reading;
  const rollsDice = game === 'dice' || game === 'primedice';

  const reach =
    `whack | whack mole | whack the mole | whacking | whacking mole | whacking the mole | ${HIT} | win | winning | ` +
    'reveal | revealing | collect | collecting';
  const aimAtHits = ([count]: readonly (string | undefined)[]) => reading.aim('hits', Number(count));
  // Must run before the dice patterns, which would take 'hit 3' out of 'hit 3 times' as a roll of
  // 3.
  reading.take(`(${reach}) {N} (times | hits | wins) [in a row | consecutively]`, aimAtHits);
  reading.take(`(${HIT} | match | matching) [all] {N} (number | numbers)`, aimAtHits);

  if (rollsDice) {
    reading.take(
      `(${HIT} | (${ROLL}) [number [of]] | result [of]) [exact | exactly] [number] {NUMS}`,
      ([list = '']) => {
        // '12,34' can mean two rolls, or one roll with a decimal comma.
        if (/(?<![\d.,])\d+,\d+(?![\d.,])/.test(list)) return reading.doubt('unsupported-rules');
        // Repeated numbers count once, so '7 or 7' is the single result 7. An empty list passes
        // null to `aim`, which records a doubt.
        const results = [...new Set((list.match(/\d+(?:\.\d+)?/g) ?? []).map(Number))];
        if (results.length > 1) reading.aim('resultsAny', results);
        else reading.aim('result', results[0] ?? null);
      },
    );
    reading.take('\\( roll number \\)');
    reading.take('(roll | rolled) number');
  }
  const landing = 'roll | rolling | land on | landing on';
  const named = `(${HIT}) [the] (number | result) | result (of | : | =)`;
  reading.take(`(${landing} | ${named}) [exactly] {NUM}`, ([result]) =>
    reading.aim('result', Number(result)),
  );
  reading.take(
    `(${HIT} | land on | landing on | win on | win with | winning on | winning with) [a | an] {${OUTCOMES}} [coin]`,
    ([word = '']) => reading.aim('result', word.toLowerCase()),
  );
  reading.take('[select | choose | pick] {number | numbers | pick | picks} [:] {LIST}', ([word, list = '']) =>
    reading.set(/^number/i.test(word ?? '') ? 'numbers' : 'picks', (list.match(/\d+/g) ?? []).map(Number)),
  );

  const hasRoll = goal.result !== undefined || goal.resultsAny !== undefined;
  // A dice bet can land on the wanted roll and still lose, so a win that the text asks for is
  // stored separately.
  if (mustWin && ((rollsDice && hasRoll) || goal.resultMultiplier)) reading.aim('requireWin', true);
  if (goal.multiplier && game === 'pump') reading.take('pump | pumping');
  if (goal.multiplier && game === 'chicken') reading.take('(step | stepping) (on | to)');

  // Has to follow all patterns above: 'win' becomes the result only if nothing more exact was
  // found.
  const isEmpty = Object.keys(goal).length === 0;
  if (isEmpty && !config.rarity && reading.says('win | winning')) reading.aim('result', 'win');
  copyCounts(reading);
}

/** In some games, a setting and the goal are the same number. The rules name it only once. */
function copyCounts(reading: RuleReading): void {
  const { game, goal, config } = reading;
  // 'Hit 4 in a row' in moles gives 4 hits and 4 rounds. If the rules also set 5 rounds, `set`
  // reports the conflict.
  if (goal.hits && ['moles', 'chicken', 'pump', 'dragontower'].includes(game))
    reading.set('rounds', goal.hits);
  if (game === 'moles' && config.moles !== undefined && goal.hits !== undefined)
    reading.aim('moles', config.moles);
  // Looks for a verb that is still in the text after its count was taken as a setting: 'reveal
  // all' is left of 'reveal all 5 diamonds', and 5 becomes the hits too.
  const finds = /\b(?:collect|reveal|find|uncover)(?:ing)?\b/i.test(reading.text);
  if (game === 'mines' && config.diamonds !== undefined && finds) reading.aim('hits', config.diamonds);
}
