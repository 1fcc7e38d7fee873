/*
 * Pays a spin of a wheel whose result is the index of a segment. `choose` fixes the count of
 * segments, `draw` picks an index below it, and the function of `PAYS` for the chosen risk turns
 * both into a multiplier. Each count in `SEGMENTS` needs its line in `MEDIUM`, or medium risk
 * would give NaN.
 */
import { drawBelow } from '../fair.ts';
import { game, invalid, readWord } from '../game.ts';

const SEGMENTS = [10, 20, 30, 40, 50];

/** The multipliers of the segments, clockwise from the one under the pointer. */
const MEDIUM: Readonly<Record<number, string>> = {
  10: '0 1.9 0 1.5 0 2 0 1.5 0 3',
  20: '1.5 0 2 0 2 0 2 0 1.5 0 3 0 1.8 0 2 0 2 0 2 0',
  30: '1.5 0 1.5 0 2 0 1.5 0 2 0 2 0 1.5 0 3 0 1.5 0 2 0 2 0 1.7 0 4 0 1.5 0 2 0',
  40: '2 0 3 0 2 0 1.5 0 3 0 1.5 0 1.5 0 2 0 1.5 0 3 0 1.5 0 2 0 2 0 1.6 0 2 0 1.5 0 3 0 1.5 0 2 0 1.5 0',
  50: `2 0 1.5 0 2 0 1.5 0 3 0 1.5 0 1.5 0 2 0 1.5 0 3 0 1.5 0 2 0 1.5 0 2 0 2 0 1.5 0 3 0 2 0 1.5 0 1.5 0
    5 0 1.5 0 2 0 1.5 0 2 0`,
};
/**
 * The pattern repeats on larger wheels: segment 14 takes entry 4 and pays 0. Its ten entries add
 * up to 9.9, an average of 0.99.
 */
const LOW = [1.5, 1.2, 1.2, 1.2, 0, 1.2, 1.2, 1.2, 1.2, 0];

const PAYS = {
  low: (_: number, segment: number) => LOW[segment % LOW.length] ?? 0,
  // The line for 50 segments contains a line break with an indent, which must count as one
  // separator.
  medium: (segments: number, segment: number) => Number(MEDIUM[segments]?.split(/\s+/)[segment]),
  high: (segments: number, segment: number) => (segment === segments - 1 ? segments * 0.99 : 0),
};

type Risk = keyof typeof PAYS;
const RISKS = Object.keys(PAYS) as Risk[];

export const wheel = game<{ risk: Risk; segments: number }, number>({
  title: 'Wheel',
  path: 'wheel/spin',
  identified: true,
  fields: ['risk', 'segments'],
  example: { risk: 'low', segments: 10 },
  choose(fields) {
    // The comparison is strict, so the text "10" is refused.
    const segments = SEGMENTS.find((count) => count === fields.segments);
    if (segments === undefined) throw invalid('segments', `one of ${SEGMENTS.join(', ')}`);
    return { risk: readWord(fields, 'risk', RISKS), segments };
  },
  draw: ({ segments }, draw) => drawBelow(draw, segments),
  settle: ({ risk, segments }, result) => ({
    multiplier: PAYS[risk](segments, result),
    state: { risk, segments, result },
  }),
});
