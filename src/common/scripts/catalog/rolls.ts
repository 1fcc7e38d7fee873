/*
 * Defines four games in which a drawn number decides the bet. Each entry turns script variables
 * into settings, and `request` turns checked settings into the fields of the bet body. The
 * variable `target` of a script often means a multiplier here, so the names of variables and
 * settings must not be mixed up. Where two settings exclude or need each other, `outdates`,
 * `check` and `tidy` deal with the combination before `request` relies on it.
 */
import { ScriptError } from '../fault.ts';
import { integer, number, oneOf } from '../schema.ts';
import { entry } from './entry.ts';
import { firstWin } from './example.ts';
import { readNumber, readYesOrNo } from './variables.ts';

const MAX = Number.MAX_SAFE_INTEGER;
const roll = (description: string) => number(0.01, 99.99, { step: 0.01, description });

/** Of 10,000 possible rolls, 9,900 divided by the multiplier win. */
function diceTarget(multiplier: number, condition: 'above' | 'below'): number {
  // At 2x this gives 4950 winning rolls, so the target is 50.5 for above and 49.5 for below.
  // Rounding to whole rolls keeps the target on steps of 0.01, so the real odds can differ
  // slightly from the multiplier asked for.
  const winning = Math.round(9900 / multiplier);
  const target = (condition === 'above' ? 10_000 - winning : winning) / 100;
  // Multipliers within the limits of `DICE_PAYS` stay inside this range: 9900x leaves one winning
  // roll, with a target of 99.99 or 0.01. At 20000x no winning roll would remain, and the target
  // would be 100 or 0.
  if (target < 0.01 || target > 99.99) {
    throw new ScriptError('invalid-decision', `No Dice target pays ${multiplier}x.`);
  }
  return target;
}

interface DiceSettings {
  readonly condition: 'above' | 'below';
  readonly target?: number;
  readonly multiplier: number;
}

/**
 * A given target wins over the multiplier. The multiplier itself is left out of the result, so the
 * bet body gets a condition and a target.
 */
function diceChoices({ condition, target, multiplier }: DiceSettings) {
  return { condition, target: target ?? diceTarget(multiplier, condition) };
}

const DICE_PAYS = number(1.0102, 9900, { description: 'What a win pays, as a multiple of the stake.' });

export const dice = entry({
  description: 'Rolls a number from 0 to 100 that must lie above or below a target.',
  fields: {
    multiplier: DICE_PAYS,
    condition: oneOf(['above', 'below']),
    target: roll('The number itself that the roll must pass. Give this or a multiplier.'),
  },
  starter: { multiplier: 2, condition: 'above' },
  variables: {
    first: { target: 2, betHigh: true },
    // The script variable `target` is the payout here, not the number on the dice. It becomes the
    // setting `multiplier`, and `diceTarget` works out the number later.
    settings: ({ target, betHigh }) => ({
      multiplier: readNumber('target', target, DICE_PAYS.min, DICE_PAYS.max),
      condition: readYesOrNo('betHigh', betHigh) ? 'above' : 'below',
    }),
    about: {
      target: `${DICE_PAYS.min} to ${DICE_PAYS.max}. ${DICE_PAYS.description}`,
      betHigh: 'With `true`, a roll above the target wins. With `false`, a roll below it wins.',
    },
  },
  resultFields: ['state.result', 'state.target', 'state.condition'],
  // A new target replaces an earlier multiplier and the other way round. Without this, a script
  // that changes from one to the other would end up with both, which `check` refuses.
  outdates: (next) => [
    ...('target' in next ? ['multiplier'] : []),
    ...('multiplier' in next ? ['target'] : []),
  ],
  // The presence of the key `multiplier` counts here, whatever its value, while a target that is
  // undefined counts as not given.
  check: (settings) =>
    settings.target !== undefined && 'multiplier' in settings
      ? ['Give Dice a target or a multiplier, not both.']
      : [],
  request: (settings, body) => ({ ...body, ...diceChoices(settings) }),
  controls: (settings) => diceChoices(settings),
  example: {
    ...firstWin(
      'Roll until the first win at 2x.',
      'A win pays twice the stake and comes about every second roll.',
      'Raise the multiplier for rarer and larger wins.',
      'Bet below the target instead of above it.',
    ),
    sets: ['target = 2;', 'betHigh = true;'],
  },
});

/** The smallest distance from each boundary to the next. */
const PRIMEDICE_GAPS = [0.02, 0.01, 0.02];
/**
 * Differences of decimal fractions can come out a hair below the true value, so without this slack
 * a gap of exactly 0.02 could be refused.
 */
const GAP_TOLERANCE = 1e-8;

/**
 * Boundaries do not win, so the starter range from 25 to 74.51 wins with 25.01 to 74.50, which is
 * 4950 of the possible rolls.
 */
export const primedice = entry({
  description: 'Rolls a number from 0 to 100 that must lie within or outside one or two ranges.',
  fields: {
    condition: oneOf(['rollBetween', 'rollOutside', 'rollBetweenTwo']),
    target1: roll('Where the first range begins.'),
    target2: roll('Where the first range ends.'),
    target3: roll('Where the second range begins.'),
    target4: roll('Where the second range ends.'),
  },
  starter: { condition: 'rollBetween', target1: 25, target2: 74.51 },
  variables: {
    first: {
      condition: 'rollBetween',
      target1: 25,
      target2: 74.51,
      target3: undefined,
      target4: undefined,
    },
    // A script keeps all four targets as variables, but the last two are dropped unless there are
    // two ranges. Otherwise `check` would refuse a single range because of leftover values.
    settings: ({ condition, target1, target2, target3, target4 }) =>
      condition === 'rollBetweenTwo'
        ? { condition, target1, target2, target3, target4 }
        : { condition, target1, target2 },
  },
  resultFields: ['state.result', 'state.condition', 'state.target1', 'state.target2'],
  notes: ['A roll on a boundary does not win.'],
  // Going back to a single range makes the second range obsolete. A change that does not name a
  // condition leaves it alone.
  outdates: ({ condition }) => (condition && condition !== 'rollBetweenTwo' ? ['target3', 'target4'] : []),
  check({ condition, target1, target2, target3, target4 }) {
    const isDouble = condition === 'rollBetweenTwo';
    const bounds = isDouble ? [target1, target2, target3, target4] : [target1, target2];
    const known = bounds.filter((bound) => bound !== undefined);
    // This returns early because the gaps below can be measured only when every needed bound is
    // there.
    if (known.length < bounds.length) return [`${condition} needs target1 to target${bounds.length}.`];
    // After `slice(1)`, `place` is the index of the bound before the current one, and also of the
    // gap between them. A range needs 0.02 so that one roll fits strictly inside: 25 to 25.02
    // leaves 25.01. Between two ranges 0.01 is enough, as no roll has to fit there.
    const isOrdered = known
      .slice(1)
      .every((bound, place) => bound - known[place]! >= PRIMEDICE_GAPS[place]! - GAP_TOLERANCE);
    return [
      ...(isOrdered
        ? []
        : ['Primedice boundaries must be ordered with at least one winning result per interval.']),
      ...(!isDouble && (target3 !== undefined || target4 !== undefined)
        ? ['target3 and target4 are only supported in rollBetweenTwo mode.']
        : []),
    ];
  },
  // The nulls come first so that settings with two ranges overwrite them. With one range they stay
  // and clear any second range that the body already had.
  request: (settings, body) => ({ ...body, target3: null, target4: null, ...settings }),
  example: firstWin(
    'Roll until a number falls between two boundaries.',
    'The number must lie strictly between the two; one on a boundary does not win.',
    'Move target1 and target2 apart for more wins, together for larger ones.',
    'The condition "rollOutside" wins on both sides of them.',
  ),
});

/**
 * Just above 1, so that a target of exactly 1x, which would only return the stake, is refused.
 */
const LEAST_LIMBO = 1.00000000000001;
const limboTarget = (description: string) => number(LEAST_LIMBO, MAX, { description });

export const limbo = entry({
  description: 'Draws a multiplier that must reach a target.',
  fields: {
    multiplier: limboTarget('The target and payout, not the drawn result.'),
    extraBet: oneOf([false, true], { description: 'Bets the same amount again on a second target.' }),
    extraMultiplier: limboTarget('The second target.'),
  },
  starter: { multiplier: 2 },
  variables: {
    first: { target: 2, extraBet: false, extraTarget: 10 },
    names: { multiplier: 'target', extraMultiplier: 'extraTarget' },
    settings(values) {
      const multiplier = readNumber('target', values.target, LEAST_LIMBO);
      // This must always be set. Otherwise an extra bet would stay on after the script has switched it off.
      const extraBet = readYesOrNo('extraBet', values.extraBet);
      // The second target is not even read while the extra bet is off, so a bad value in
      // `extraTarget` does no harm then.
      if (!extraBet) return { multiplier, extraBet };
      return {
        multiplier,
        extraBet,
        extraMultiplier: readNumber('extraTarget', values.extraTarget, LEAST_LIMBO),
      };
    },
  },
  resultFields: ['state.result', 'state.multiplierTarget'],
  controls: ({ extraBet = false, ...targets }) => ({ ...targets, extraBet }),
  notes: ['With an extra bet the total stake is twice the amount.'],
  // The extra bet stakes the same amount again: with an amount of 0.01 the total is 0.02.
  stakes: ({ extraBet }) => (extraBet ? 2 : 1),
  // An extra bet needs a second target, so one that was given without it gets 10, the same value
  // that the script variable starts with.
  tidy: (given) =>
    given.extraBet === true && !('extraMultiplier' in given) ? { ...given, extraMultiplier: 10 } : given,
  // Both target fields are taken out of the incoming body, and one is put back. Otherwise a body
  // built for a single bet would keep its `multiplierTarget` beside the new list. The main target
  // comes first in that list.
  request({ multiplier, extraBet, extraMultiplier }, { multiplierTarget, multiplierTargets, ...body }) {
    return extraBet
      ? { ...body, multiplierTargets: [multiplier, extraMultiplier] }
      : { ...body, multiplierTarget: multiplier };
  },
  example: {
    goal: 'Play until a winning result lies between 3 and 10.',
    explanation: 'The target decides the payout; the result that is drawn can be much higher.',
    editTips: [
      'Change RESULT_MIN and RESULT_MAX for another range.',
      'An extra bet stakes the amount a second time, on a target of its own.',
      'A payout of 1x gives the stake back and is no win.',
    ],
    constants: { RESULT_MIN: 3, RESULT_MAX: 10 },
    sets: ['target = 2;', 'extraBet = false;', 'extraTarget = 10;'],
    until: '$win && bet.state.result >= RESULT_MIN && bet.state.result <= RESULT_MAX',
  },
});

export const drill = entry({
  description: 'Three drills draw a multiplier each; the chosen one must reach a target.',
  fields: {
    multiplier: number(1, MAX),
    pick: oneOf([1, 2, 3], {
      description: '1 is the blue diamond, 2 the yellow circle, 3 the green triangle.',
    }),
  },
  starter: { pick: 3, multiplier: 2 },
  variables: {
    first: { target: 2, pick: 1 },
    names: { multiplier: 'target' },
    limits: () => ({ pick: integer(1, 3) }),
  },
  resultFields: ['state.drillResults', 'payoutMultiplier'],
  // The setting `multiplier` goes out as `target`: the starter settings become a pick of 3 and a
  // target of 2.
  request: ({ pick, multiplier }, body) => ({ ...body, pick, target: multiplier }),
  example: {
    goal: 'Drill until the green triangle comes to 5x or more.',
    explanation:
      'Drill 1 is the blue diamond, 2 the yellow circle, 3 the green triangle. The payout is the target.',
    editTips: ['Change RESULT_MIN for another goal.', 'Pick another drill, or another target.'],
    constants: { RESULT_MIN: 5 },
    until:
      'bet.state.drillResults.some((drill) => drill.drillNumber === $pick && drill.multiplier >= RESULT_MIN)',
  },
});
