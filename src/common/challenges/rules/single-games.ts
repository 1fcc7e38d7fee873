/*
 * Holds the phrases that make sense in one game or a few, in a table from the game to its reader.
 * A reader takes its phrases from the shared `RuleReading` and writes settings, goals or both,
 * because one number often fixes both. Values outside the limits of a game are recorded as a doubt
 * and not stored. As these readers run first, they can claim wording that the general patterns
 * would read differently.
 */
import { RED_POCKETS } from '../../choices.ts';
import type { ChallengeGameId } from '../rule.ts';
import { readColourCounts } from './diamonds.ts';
import { isWholeBetween, parseRuleNumber, type RuleReading } from './reading.ts';

const MOST_FLIPS = 20;
const COINS: Readonly<Record<string, string>> = { '🟡': 'heads', '🔷': 'tails' };

/** Functions for phrases of single games. They run before the phrases of all games are read. */
export const OWN_PHRASES: Partial<Record<ChallengeGameId, (reading: RuleReading) => void>> = {
  packs: readPackCard,
  limbo: readTarget,
  drill(reading) {
    readTarget(reading);
    readShape(reading);
  },
  bars: readBarCount,
  roulette: readColourRange,
  diamonds: readColourCounts,
  keno: readNumbersToHit,
  moles: readRow,
  chicken: readRow,
  pump: readRow,
  dragontower(reading) {
    readRow(reading);
    reading.take("the order doesn't matter");
  },
  flip: readCoins,
  mines(reading) {
    const find =
      'open | opening | collect | collecting | reveal | revealing | find | finding | uncover | uncovering';
    // 'Reveal 5 diamonds' sets the diamonds to 5 and also asks for 5 hits.
    reading.take(`(${find}) {N} [green] (diamond | diamonds)`, ([count]) => {
      reading.set('diamonds', Number(count));
      reading.aim('hits', Number(count));
    });
  },
};

function readPackCard(reading: RuleReading): void {
  // In 'card #50x', the number is a multiplier and not a card. This is tested first, since the
  // patterns below change the text.
  if (/\bcard ?[-:]? ?# ?\d+(?:\.\d+)? ?[x×]/i.test(reading.text)) reading.doubt('unsupported-pack-card');
  const aim = ([digits]: readonly (string | undefined)[]) => {
    const card = Number(digits);
    if (isWholeBetween(card, 1, 240)) reading.aim('result', card);
    else reading.doubt('unsupported-pack-card');
  };
  const name = '[steak | crown]';
  reading.take(`(steak | crown) card [- | : | \\(] # {N} [card] [\\)]`, aim);
  reading.take(`${name} card [- | :] (# | no | no. | number | id) {N}`, aim);
  reading.take(`(# | no | no. | number | id) [:] {N} ${name} card`, aim);
}

function readTarget(reading: RuleReading): void {
  const isLimbo = reading.game === 'limbo';
  reading.take(
    '(set | setting) [the] target [multiplier] (to | at | on | : | =) [{X}] {MULT} [{X}]',
    ([, text]) => {
      const target = parseRuleNumber(text);
      // A target of exactly 1 is valid in drill but not in limbo. An ambiguous number like
      // '10.000' is null and becomes a doubt.
      const isInReach = target !== null && (isLimbo ? target > 1 : target >= 1);
      if (isInReach) reading.set('betTarget', target);
      else reading.doubt('unsupported-bet-target');
    },
  );
}

const SHAPES: Readonly<Record<string, number>> = {
  'blue square': 1,
  'blue diamond': 1,
  'yellow circle': 2,
  'green triangle': 3,
};

function readShape(reading: RuleReading): void {
  // The pattern is built from the keys of `SHAPES`. They must be in lower case, because the lookup
  // uses the lower-case word.
  reading.take(
    `(select | selecting | choose | pick | using | with) [the] {${Object.keys(SHAPES).join(' | ')}}`,
    ([shape = '']) => reading.set('picks', [SHAPES[shape.toLowerCase()] ?? 0]),
  );
}

function readBarCount(reading: RuleReading): void {
  // 'Choose 2 - 4 bars' gives { min: 2, max: 4 }. With one number, `high` takes the value of
  // `low`, so '3 bars' gives 3 and 3.
  const setCount = ([low, high = low]: readonly (string | undefined)[]) => {
    const count = { min: Number(low), max: Number(high) };
    // The low end is also the lower limit of the high end, so '4 - 2' is a doubt.
    const isOnBoard = isWholeBetween(count.min, 1, 5) && isWholeBetween(count.max, count.min, 5);
    if (isOnBoard) reading.set('pickCount', count);
    else reading.doubt('unsupported-bars-count');
  };
  const choose = '[you can] (choose | select | use | play | play with) [only]';
  reading.take(`${choose} {N} (- | – | to) {N} bars`, setCount);
  reading.take(`${choose} {N} (bar | bars)`, setCount);
}

function readColourRange(reading: RuleReading): void {
  const hit = '(get | getting | hit | hitting | land on | landing on)';
  reading.take(`${hit} [a | an] {red | black} [{SIGNS}] (number | numbers) from {N} to {N}`, (groups) => {
    const isRed = groups[0]?.toLowerCase() === 'red';
    // The optional signs stand between the colour and the range, so the two numbers are taken from
    // the end of the groups.
    const [from, to] = groups.slice(-2).map(Number) as [number, number];
    const numbers = Array.from({ length: 36 }, (_, place) => place + 1).filter(
      (number) => number >= from && number <= to && RED_POCKETS.includes(number) === isRed,
    );
    // A reversed range like 'from 10 to 1' matches no number and is refused here too.
    if (from < 1 || to > 36 || numbers.length === 0)
      return reading.doubt('unsupported-roulette-number-range');
    reading.set('numbers', numbers);
    reading.aim('result', 'win');
  });
}

function readNumbersToHit(reading: RuleReading): void {
  const hit = '(hit | hitting | match | matching)';
  const aim = ([list = '']: readonly (string | undefined)[]) => {
    const numbers = (list.match(/\d+/g) ?? []).map(Number);
    const isOnBoard = numbers.every((number) => isWholeBetween(number, 1, 40));
    // A bet has at most 10 different numbers from 1 to 40. 'Hit numbers 3, 7, 12' sets these
    // numbers and asks for 3 hits, so a duplicate would make the hits too high.
    if (!isOnBoard || numbers.length > 10 || new Set(numbers).size < numbers.length) {
      return reading.doubt('unsupported-keno-number');
    }
    reading.set('numbers', numbers);
    reading.aim('hits', numbers.length);
  };
  reading.take(`${hit} [the] next (number | numbers) [:] {LIST}`, aim);
  reading.take(`${hit} [exactly] [[the] following] (number | numbers) [:] {LIST}`, aim);
  reading.take('any difficulty');
}

function readRow(reading: RuleReading): void {
  const hit = '(hit | hitting | collect | collecting | reveal | revealing)';
  reading.take(`${hit} {N} [egg | eggs | mole | moles] in a row`, ([count]) =>
    reading.aim('hits', Number(count)),
  );
}

function readCoins(reading: RuleReading): void {
  reading.take('[the] (following | this) (combination | pattern | sequence) : {REST}', ([found = '']) => {
    // Removes spaces, commas, arrows and the invisible emoji selector. The spread splits by code
    // points, so each coin stays one sign.
    const signs = [...found.replace(/[\uFE0F\s,>→-]/g, '')];
    const sides = signs.map((sign) => COINS[sign]).filter((side) => side !== undefined);
    // If any sign is not a known coin, the whole phrase stays in the text instead of giving a
    // sequence with gaps.
    if (sides.length !== signs.length) return false;
    if (isWholeBetween(sides.length, 1, MOST_FLIPS)) reading.aim('sequence', sides);
    else reading.doubt('unsupported-flip-pattern');
  });
  reading.take('[exactly] {N} (flip | flips)', ([count]) => {
    // 'Exactly 5 flips' means 5 rounds and 5 hits, so both are stored.
    reading.set('rounds', Number(count));
    reading.aim('hits', Number(count));
  });
}
