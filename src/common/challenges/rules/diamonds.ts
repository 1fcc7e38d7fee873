/*
 * Reads which gem colours a Diamonds result must show and stores them as a sequence, as counts per
 * colour or as one shared colour. foldColours has to run first, because the patterns know just one
 * name for each colour. readColourCounts handles numbered groups and whole results of one colour,
 * while readColourPattern handles lists and emoji. readColourPattern also turns a sequence into
 * counts if the text allows any order.
 */
import { ANY_ORDER, isWholeBetween, type RuleReading } from './reading.ts';

/** Players call one of the gems pink. The casino calls it "orange". */
const COLOURS = 'yellow | orange | red | green | cyan | purple | blue';
const COLOUR = `{${COLOURS} | yellows | oranges | reds | greens | cyans | purples | blues}`;
const SIGNS: Readonly<Record<string, string>> = {
  '🔴': 'red',
  '🟢': 'green',
  '🔵': 'blue',
  '🟡': 'yellow',
  '🟣': 'purple',
  '🟠': 'orange',
};
const GEMS = 5;

/**
 * Folds plural and case, so 'Reds' and 'red' end up under the same key.
 */
const colourOf = (word = '') => word.toLowerCase().replace(/s$/, '');

export function foldColours(reading: RuleReading): void {
  // Must come before the 'light blue' rewrite below, which would otherwise turn 'cyan (light
  // blue)' into 'cyan (cyan )' and name the colour twice.
  reading.rewrite('cyan [\\(] light [-] blue [\\)]', 'cyan ');
  reading.rewrite('(dark [-] blue | darkblue)', 'blue ');
  reading.rewrite('(light [-] blue | lightblue)', 'cyan ');
  reading.rewrite('(pink | rosa)', 'orange ');
}

export function readColourCounts(reading: RuleReading): void {
  const gems = '[containing] [all] [the] [5] (diamond | diamonds)';
  const sameColour = ([colour]: readonly (string | undefined)[]) =>
    reading.aim('sequence', Array(GEMS).fill(colourOf(colour)));
  for (const lead of [
    'all [the] [5] (diamond | diamonds) [in] [the] [colour | color]',
    '[containing] (diamond | diamonds) all [in] [the]',
    'all [the] [5] [in] [the]',
  ]) {
    reading.take(`${lead} ${COLOUR} [colour | color]`, sameColour);
  }
  reading.take(`${gems} [all] [in | of] [the] same (colour | color)`, () => reading.aim('sameColor', true));

  const exactOrder = 'in (that | this) [exact | particular] order';
  // Checked before the next take removes the groups, since the 'then' between them is recognised
  // by the group before it.
  const isOrdered = reading.says(exactOrder, `{N} [{X}] ${COLOUR} [diamond | diamonds] [,] then`);
  const gemsInOrder: string[] = [];
  // Writes each group out gem by gem: '2 red 3 blue' becomes red, red, blue, blue, blue. The
  // middle capture, an optional x, is ignored.
  reading.take(`{N} [{X}] ${COLOUR} [diamond | diamonds]`, ([digits, , word]) => {
    const count = Number(digits);
    if (isWholeBetween(count, 1, GEMS)) gemsInOrder.push(...Array(count).fill(colourOf(word)));
    else reading.doubt('unsupported-diamonds-count');
  });
  // More than five gems can't fit in one result. Fewer are fine: '3 red' leaves the other two
  // open.
  if (gemsInOrder.length > GEMS) reading.doubt('conflicting-rules');
  else if (gemsInOrder.length > 0) {
    // Five gems of one colour have just one possible order, so '5 red' gives the same sequence as
    // 'all red'.
    const isOneColour = gemsInOrder.length === GEMS && new Set(gemsInOrder).size === 1;
    if (isOrdered || isOneColour) reading.aim('sequence', gemsInOrder);
    else reading.aim('colorCounts', countEach(gemsInOrder));
    if (isOrdered) {
      reading.take(exactOrder);
      reading.take('then');
    }
  }
}

/** Reads 'red, blue then green', or colours that are written as emoji. */
export function readColourPattern(reading: RuleReading): void {
  const { goal } = reading;
  reading.takeSequence(COLOURS, (words) => reading.aim('sequence', words));
  if (reading.says('pattern | combo | combination')) {
    // Spreading the text splits it by code points, so each emoji stays whole. Characters without
    // an entry in SIGNS drop out.
    const signs = [...reading.text].flatMap((sign) => SIGNS[sign] ?? []);
    if (signs.length === GEMS) reading.aim('sequence', signs);
    else if (signs.length > 0) reading.doubt('unsupported-diamonds-count');
  }
  if (!goal.sequence && !goal.colorCounts && !goal.sameColor) return;
  reading.take('[the] [exact] [the] following (combo | combination | pattern)');
  reading.take('[this] [exact] pattern [:]');
  if (!reading.says(ANY_ORDER)) return;
  reading.take(ANY_ORDER);
  const { sequence } = goal;
  if (!sequence) return;
  // All conditions of a goal must hold, so a sequence left in place would still demand the order.
  // Red, red, blue becomes red: 2, blue: 1.
  delete goal.sequence;
  reading.aim('colorCounts', countEach(sequence));
}

function countEach(words: readonly string[]): Record<string, number> {
  const counts: Record<string, number> = {};
  for (const word of words) counts[word] = (counts[word] ?? 0) + 1;
  return counts;
}
