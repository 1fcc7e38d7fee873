import { meetsMultiplier } from '../../../common/challenges/judge.ts';
import { LEVELS } from '../../../common/choices.ts';
import { allowed, challengeSetup } from '../kit/challenge.ts';
import { cutMultiplier } from '../kit/multipliers.ts';
import { range } from '../kit/numbers.ts';
import { findMultipliers, MOST_PICKS, TILES, tilePayouts } from './model.ts';

export const prepareChallenge = challengeSetup(
  { settings: ['difficulty', 'picks', 'numbers', 'pickCount'], goals: ['multiplier'], hasCards: true },
  (rule, pays) => {
    const { pickCount = { min: 1, max: MOST_PICKS }, picks, numbers = picks, stop } = rule;
    // With fewer tiles, each tile has a larger share of the stake and can pay more.
    const tiles = (numbers ?? range(1, pickCount.min)).map((tile) => tile - 1);
    const isSound =
      tiles.length >= pickCount.min &&
      tiles.length <= pickCount.max &&
      new Set(tiles).size === tiles.length &&
      tiles.every((tile) => tile >= 0 && tile < TILES);
    const goal = stop.multiplier?.scope === 'card' ? stop.multiplier : null;
    const difficulty = allowed(LEVELS, rule.difficulty).find((level) =>
      goal
        ? tilePayouts(level, tiles.length).some((worth) => meetsMultiplier(goal, worth))
        : tilePayouts(level, 1).some(pays),
    );
    if (!isSound || !difficulty) return null;
    return {
      settings: { difficulty, tiles },
      fulfils(_, bet) {
        if (!goal) return true;
        const worth = findMultipliers(bet);
        return tiles.some((tile) => meetsMultiplier(goal, cutMultiplier(worth[tile]!)));
      },
    };
  },
);
