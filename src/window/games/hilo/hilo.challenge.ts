import { leastOf } from '../../../common/challenges/judge.ts';
import type { ChallengeGoal } from '../../../common/challenges/rule.ts';
import { isRank, type Rank } from '../kit/cards/card.ts';
import { challengeSetup } from '../kit/challenge.ts';
import type { Settings } from '../kit/driver.ts';
import { readHand } from './follow.ts';
import { cardsPlan, directionPlan, type HiloPlan, isHit, openedPlan } from './plans.ts';

/** No hand lasts for so many guesses: it reaches the multiplier or is lost long before. */
const LONG_PATTERN = Array(60).fill('5').join();
/** These plans only judge hands, so the suit of their start card doesn't matter. */
const ANY_SUIT = { suit: 'S' } as const;

export const setupFor = challengeSetup(
  {
    goals: ['multiplier', 'openedCards', 'directionGoal', 'sequence', 'noSkips'],
    canJustWin: false,
    modes: ['atLeast'],
  },
  ({ stop }) => {
    const { multiplier, ...goals } = stop;
    if (multiplier && goals.sequence) {
      return {
        refused: 'A Hilo card sequence and an independent multiplier stop need a combined stop control.',
      };
    }
    const named = [multiplier, goals.openedCards, goals.directionGoal, goals.sequence];
    if (named.filter(Boolean).length !== 1) return null;
    if (multiplier) {
      return { settings: { way: 'pattern', pattern: LONG_PATTERN, cashoutAt: leastOf(multiplier) } };
    }
    const way = findWay(goals);
    return (
      way && {
        settings: way.settings,
        fulfils(state) {
          const hand = readHand(state);
          return hand !== null && isHit(way.plan, hand, 0);
        },
      }
    );
  },
);

/** Returns the settings that play for a goal, and the plan that tells whether a hand has reached it. */
function findWay({
  openedCards,
  directionGoal,
  sequence,
}: ChallengeGoal): { settings: Settings; plan: HiloPlan } | null {
  if (openedCards) {
    const { mode, count, color = '', startRank = 'K' } = openedCards;
    return {
      settings: {
        way: 'opened',
        startRank,
        openedMode: mode,
        openedCards: count,
        openedColor: color,
      },
      plan: openedPlan({ mode, count, color }, { rank: startRank as Rank, ...ANY_SUIT }, Math.random),
    };
  }
  if (directionGoal) {
    const { direction, count, consecutive: isConsecutive, maxCards } = directionGoal;
    return {
      settings: { way: 'direction', direction, rightGuesses: count, maxCards, onlyDirection: isConsecutive },
      plan: directionPlan({ direction, count, maxCards, isConsecutive }, ANY_SUIT),
    };
  }
  if (!sequence?.every(isRank)) return null;
  return {
    settings: { way: 'cards', patternCards: sequence.join(), cashoutAt: 0 },
    plan: cardsPlan(sequence, ANY_SUIT),
  };
}
