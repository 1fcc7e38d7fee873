import type { ChallengeGoal } from '../../../common/challenges/rule.ts';
import { type Aim, challengeSetup } from '../kit/challenge.ts';
import { type Gem, HAND, isGem, type Mode, matchesPattern, PAYOUTS } from './model.ts';

/** The player can choose nothing in this game. The settings only show what the challenge waits for. */
export const setupFor = challengeSetup(
  { settings: ['diamonds'], goals: ['multiplier', 'sequence', 'colorCounts', 'sameColor'] },
  ({ diamonds = HAND, stop }, pays): Aim | null => {
    const patterns = [stop.sequence, stop.colorCounts, stop.sameColor].filter(Boolean);
    if (diamonds !== HAND || patterns.length > 1) return null;
    const mode = modeOf(stop);
    if (!mode)
      return PAYOUTS.some(({ multiplier }) => pays(multiplier)) ? { settings: { stopPattern: false } } : null;
    const pattern = patternOf(stop);
    if (pattern.length !== HAND || !pattern.every(isGem) || !pays(payoutOf(pattern))) return null;
    return {
      settings: { stopPattern: true, patternMode: mode, pattern },
      fulfils: ({ hand }) => Array.isArray(hand) && matchesPattern(hand.map(String), pattern, mode),
    };
  },
);

function modeOf({ sequence, colorCounts, sameColor }: ChallengeGoal): Mode | null {
  return sameColor ? 'sameColor' : colorCounts ? 'counts' : sequence ? 'sequence' : null;
}

function patternOf({ sequence, colorCounts = {} }: ChallengeGoal): readonly string[] {
  const counted = Object.entries(colorCounts).flatMap(([gem, count]) => Array<string>(count).fill(gem));
  // The rule wants five gems of one colour, and any colour will do.
  return sequence ?? (counted.length > 0 ? counted : Array<Gem>(HAND).fill('red'));
}

function payoutOf(hand: readonly Gem[]): number {
  const sizes = [...new Set(hand)].map((gem) => hand.filter((one) => one === gem).length);
  const groups = String(sizes.filter((size) => size > 1).sort((a, b) => b - a));
  return PAYOUTS.find((payout) => String(payout.groups) === groups)?.multiplier ?? 0;
}
