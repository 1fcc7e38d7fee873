import type { ChallengeGoal } from '../../../common/challenges/rule.ts';
import { challengeSetup } from '../kit/challenge.ts';
import { matchesTarget, normalizeTarget, type VideoPokerTarget } from './target.ts';

export const setupFor = challengeSetup(
  {
    goals: [
      'hand',
      'rank',
      'pairRank',
      'secondPairRank',
      'tripleRank',
      'straightHigh',
      'fullHouseRanks',
      'tripleRanksAny',
      'suit',
      'sequence',
    ],
    canJustWin: false,
  },
  ({ stop }) => {
    const target = readGoal(stop);
    if (!target) return null;
    const { category, fullHouseRanks = [], tripleRanksAny = [] } = target;
    return {
      settings: {
        target: category,
        eitherRole: fullHouseRanks.length > 0,
        tripleRank: target.tripleRank ?? fullHouseRanks[0] ?? tripleRanksAny[0] ?? '',
        tripleRankAlt: tripleRanksAny[1] ?? '',
        pairRank: target.pairRank ?? fullHouseRanks[1] ?? '',
        secondPairRank: target.secondPairRank ?? '',
        rank: target.rank ?? '',
        straightHigh: target.straightHigh ?? '',
        suit: target.suit ?? '',
        pattern: target.pattern ?? '',
      },
      // Jacks or better only returns the stake.
      canWin: category !== 'jacksOrBetter',
      fulfils: ({ playerHand }) => matchesTarget(playerHand, target),
    };
  },
);

/** Reads a goal with the same checks as the player's own target. Null: it is not valid. */
function readGoal({ hand, sequence, ...details }: ChallengeGoal): VideoPokerTarget | null {
  try {
    return normalizeTarget({
      category: hand ?? 'pattern',
      ...details,
      ...(sequence && { pattern: sequence }),
    });
  } catch {
    return null;
  }
}
