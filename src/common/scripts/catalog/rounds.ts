/*
 * Defines two games in which a bet joins a shared round and is collected at a target multiplier.
 * Crash has one target for each bet and copies it into the body. Slide takes a list of placements,
 * each with its own amount and target, so its stake is the sum of them and not a separate amount.
 * A script's variables pass through `readPlacements` for both the settings and that sum, and
 * `request` later checks each amount against the wallet's precision.
 */
import { LOWEST_CASHOUT } from '../../choices.ts';
import { withoutNoise } from '../../money/wallet.ts';
import { ScriptError } from '../fault.ts';
import { listOf, number } from '../schema.ts';
import { entry } from './entry.ts';
import { firstWin } from './example.ts';
import { readNativeAmount } from './stakes.ts';
import { readNumber, readRecord } from './variables.ts';

const MAX = Number.MAX_SAFE_INTEGER;

export const crash = entry({
  description:
    'The multiplier rises until the round crashes. A bet wins if the multiplier reaches its target first.',
  fields: { cashoutAt: number(LOWEST_CASHOUT, MAX, { step: 0.01 }) },
  starter: { cashoutAt: 2 },
  variables: { first: { cashoutAt: 2 } },
  isSequential: true,
  resultFields: ['payoutMultiplier'],
  request: ({ cashoutAt }, body) => ({ ...body, cashoutAt }),
  example: firstWin(
    'Bet on each round until one is collected at 2x.',
    'The bet is collected automatically if the multiplier reaches the target before the crash.',
    'Change cashoutAt for rarer and larger wins.',
    'The script waits for the next round by itself.',
  ),
});

const MOST_PLACEMENTS = 100;

/** If `bets` is empty, there is one placement of `betSize` on `target`. */
function readPlacements({ bets, betSize, target }: Readonly<Record<string, unknown>>) {
  // An empty list is allowed here, although the field itself asks for at least one placement,
  // because the next step fills it.
  if (!Array.isArray(bets) || bets.length > MOST_PLACEMENTS) {
    throw new Error(`bets must contain up to ${MOST_PLACEMENTS} Slide placements.`);
  }
  // With no bets, a bet size of 0.01 and a target of 2 give one placement of 0.01 at 2x. As soon
  // as the list has an entry, both variables are ignored.
  const given: unknown[] = bets.length ? bets : [{ amount: betSize, multiplier: target }];
  const complaint = 'Each Slide bet accepts amount and multiplier.';
  return given.map((bet, index) => {
    const { amount, multiplier, ...rest } = readRecord(bet, complaint);
    // An unknown key is refused instead of dropped, so a misspelled one does not go unnoticed.
    if (Object.keys(rest).length) throw new Error(complaint);
    return {
      amount: readNumber(`bets[${index}].amount`, amount),
      multiplier: readNumber(`bets[${index}].multiplier`, multiplier, LOWEST_CASHOUT),
    };
  });
}

export const slide = entry({
  description:
    'All players get the same multiplier. A round can have several bets, with different amounts and targets.',
  fields: {
    bets: listOf(
      {
        type: 'object',
        required: ['amount', 'multiplier'],
        properties: {
          amount: number(0, MAX, { description: "In the wallet's own currency." }),
          multiplier: number(LOWEST_CASHOUT, MAX, { description: 'This placement target multiplier.' }),
        },
      },
      1,
      MOST_PLACEMENTS,
      { description: 'No other `amount` is needed.' },
    ),
  },
  starter: {
    bets: [
      { amount: 0.01, multiplier: 2 },
      { amount: 0.02, multiplier: 3 },
    ],
  },
  variables: {
    first: { target: 2, bets: [] },
    settings: (values) => ({ bets: readPlacements(values) }),
    // The sum is built from the same reading as the settings, so the reported stake matches the
    // placements: amounts of 0.01 and 0.02 give 0.03.
    amount: (values) => readPlacements(values).reduce((sum, { amount }) => sum + amount, 0),
    about: {
      target: `from ${LOWEST_CASHOUT}.`,
      bets: `up to ${MOST_PLACEMENTS} of \`{ amount, multiplier }\`, in place of the variables \`amount\` and \`target\`.`,
    },
  },
  isSequential: true,
  notes: ["The `result` of a bet is `'autocashout'` if its target was reached, or else `'busted'`."],
  resultFields: ['slotId', 'result', 'payoutMultiplier'],
  // The amount in the body is removed, since each placement carries its own.
  request({ bets }, { amount: _, ...body }, { precision }) {
    const placements = bets.map((bet) => {
      // Amounts that a script calculates can have a tiny binary error, like 0.1 * 3. The
      // comparison below is exact and would refuse them, so the cleaning must come first.
      const amount = withoutNoise(readNativeAmount(bet.amount));
      // An amount is refused and never rounded: with a precision of 8, 0.000000015 has too many
      // decimals and the whole bet fails.
      if (Number(amount.toFixed(precision)) !== amount) {
        throw new ScriptError('invalid-decision', 'A Slide placement exceeds the selected wallet precision.');
      }
      return { amount, cashoutAt: bet.multiplier };
    });
    return { ...body, bets: placements };
  },
  example: {
    goal: 'Place two bets in each round until one of them wins.',
    explanation: 'Each placement has its own amount, target and result.',
    editTips: [
      'Change the targets or add placements, up to a hundred.',
      'Changes after a result apply from the next round on.',
    ],
    sets: ['bets = [', '  { amount, multiplier: 2 },', '  { amount: amount * 2, multiplier: 3 },', '];'],
    report: 'log(bet.slotId, bet.payoutMultiplier);',
    until: '$win',
  },
});
