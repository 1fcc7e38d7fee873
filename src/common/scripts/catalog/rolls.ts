import { LOWEST_CASHOUT } from '../../choices.ts';
import { withoutNoise } from '../../money/wallet.ts';
import { ScriptError } from '../fault.ts';
import { listOf, number, oneOf } from '../schema.ts';
import { entry } from './entry.ts';
import { readNativeAmount } from './stakes.ts';

const MAX = Number.MAX_SAFE_INTEGER;
const roll = (description: string) => number(0.01, 99.99, { step: 0.01, description });

/** Of 10,000 rolls, 9,900 divided by the multiplier win. */
function diceTarget(multiplier: number, condition: 'above' | 'below'): number {
  const winning = Math.round(9900 / multiplier);
  const target = (condition === 'above' ? 10_000 - winning : winning) / 100;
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

function diceChoices({ condition, target, multiplier }: DiceSettings) {
  return { condition, target: target ?? diceTarget(multiplier, condition) };
}

/** The least distance from each boundary to the next. */
const PRIMEDICE_GAPS = [0.02, 0.01, 0.02];
const GAP_TOLERANCE = 1e-8;

export const dice = entry({
  description: 'Rolls a number from 0 to 100 that must lie above or below a target.',
  fields: {
    multiplier: number(1.0102, 9900, { description: 'What a win pays, as a multiple of the stake.' }),
    condition: oneOf(['above', 'below']),
    target: roll('The number itself that the roll must pass. Give this or a multiplier.'),
  },
  starter: { multiplier: 2, condition: 'above' },
  resultFields: ['state.result', 'state.target', 'state.condition'],
  outdates: (next) => [
    ...('target' in next ? ['multiplier'] : []),
    ...('multiplier' in next ? ['target'] : []),
  ],
  check: (settings) =>
    settings.target !== undefined && 'multiplier' in settings
      ? ['Give Dice a target or a multiplier, not both.']
      : [],
  request: (settings, body) => ({ ...body, ...diceChoices(settings) }),
  controls: (settings) => diceChoices(settings),
});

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
  resultFields: ['state.result', 'state.condition', 'state.target1', 'state.target2'],
  notes: ['A roll on a boundary does not win.'],
  outdates: ({ condition }) => (condition && condition !== 'rollBetweenTwo' ? ['target3', 'target4'] : []),
  check({ condition, target1, target2, target3, target4 }) {
    const isDouble = condition === 'rollBetweenTwo';
    const bounds = isDouble ? [target1, target2, target3, target4] : [target1, target2];
    const known = bounds.filter((bound) => bound !== undefined);
    if (known.length < bounds.length) return [`${condition} needs target1 to target${bounds.length}.`];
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
  request: (settings, body) => ({ ...body, target3: null, target4: null, ...settings }),
});

const LEAST_LIMBO = 1.00000000000001;

export const limbo = entry({
  description: 'Draws a multiplier that must reach a target.',
  fields: {
    multiplier: number(LEAST_LIMBO, MAX, { description: 'The target and payout, not the drawn result.' }),
    extraBet: oneOf([false, true], { description: 'Bets the same amount again on a second target.' }),
    extraMultiplier: number(LEAST_LIMBO, MAX, { description: 'The second target.' }),
  },
  starter: { multiplier: 2 },
  resultFields: ['state.result', 'state.multiplierTarget'],
  controls: ({ extraBet = false, ...targets }) => ({ ...targets, extraBet }),
  notes: ['With an extra bet the total stake is twice the amount.'],
  tidy: (given) =>
    given.extraBet === true && !('extraMultiplier' in given) ? { ...given, extraMultiplier: 10 } : given,
  request({ multiplier, extraBet, extraMultiplier }, { multiplierTarget, multiplierTargets, ...body }) {
    return extraBet
      ? { ...body, multiplierTargets: [multiplier, extraMultiplier] }
      : { ...body, multiplierTarget: multiplier };
  },
});

export const crash = entry({
  description: 'One rising multiplier for everybody; the bet is collected at a target before it crashes.',
  fields: { cashoutAt: number(LOWEST_CASHOUT, MAX, { step: 0.01 }) },
  starter: { cashoutAt: 2 },
  isSequential: true,
  resultFields: ['payoutMultiplier'],
  request: ({ cashoutAt }, body) => ({ ...body, cashoutAt }),
});

export const slide = entry({
  description: 'One multiplier for everybody, with several bets of different amounts and targets.',
  fields: {
    bets: listOf(
      {
        type: 'object',
        required: ['amount', 'multiplier'],
        properties: {
          amount: number(0, MAX, { description: "In the wallet's own currency." }),
          multiplier: number(LOWEST_CASHOUT, MAX, { description: 'The target of this placement.' }),
        },
      },
      1,
      100,
    ),
  },
  starter: {
    bets: [
      { amount: 0.01, multiplier: 2 },
      { amount: 0.02, multiplier: 3 },
    ],
  },
  isSequential: true,
  resultFields: ['slotId', 'payoutMultiplier'],
  request({ bets }, { amount: _, ...body }, { precision }) {
    const placements = bets.map((bet) => {
      const amount = withoutNoise(readNativeAmount(bet.amount));
      if (Number(amount.toFixed(precision)) !== amount) {
        throw new ScriptError('invalid-decision', 'A Slide placement exceeds the selected wallet precision.');
      }
      return { amount, cashoutAt: bet.multiplier };
    });
    return { ...body, bets: placements };
  },
});

export const drill = entry({
  description: 'Three drills draw a multiplier each; the chosen one must reach a target.',
  fields: {
    pick: oneOf([1, 2, 3], {
      description: '1 is the blue diamond, 2 the yellow circle, 3 the green triangle.',
    }),
    multiplier: number(1, MAX),
  },
  starter: { pick: 3, multiplier: 2 },
  resultFields: ['state.drillResults', 'payoutMultiplier'],
  request: ({ pick, multiplier }, body) => ({ ...body, pick, target: multiplier }),
});
