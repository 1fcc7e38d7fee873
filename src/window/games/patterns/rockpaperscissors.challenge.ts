import type { ChallengeGoal } from '../../../common/challenges/rule.ts';
import { challengeSetup } from '../kit/challenge.ts';
import { findPattern } from './challenge.ts';
import { HANDS, readRounds } from './hands.ts';

const WORDS = Object.fromEntries(HANDS.map((hand) => [hand, hand]));

export const setupFor = challengeSetup(
  {
    settings: ['rounds', 'side'],
    goals: ['multiplier', 'hits', 'sequence', 'onlyWins', 'handCounts', 'handOrder'],
  },
  (rule, pays) => {
    const found = findPattern({
      rule,
      pays,
      words: WORDS,
      sequence: rule.stop.sequence ?? countedHands(rule.stop),
      named: [rule.side],
      any: 'paper',
    });
    if (!found) return null;
    const { pattern } = found.settings;
    return {
      ...found,
      // A bet goes on after a draw, but the challenge wants every hand to win.
      fulfils({ rounds, playerRounds }) {
        const played = readRounds(pattern, rounds, playerRounds);
        return played.length === pattern.length && played.every(({ kind }) => kind === 'win');
      },
    };
  },
);

function countedHands({ handCounts, handOrder }: ChallengeGoal): readonly string[] | undefined {
  if (!handCounts) return undefined;
  const order = handOrder ?? Object.keys(handCounts);
  return order.flatMap((hand) => Array<string>(handCounts[hand] ?? 0).fill(hand));
}
