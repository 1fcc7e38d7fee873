import { meetsMultiplier } from '../../../common/challenges/judge.ts';
import { LEVELS, type Level } from '../../../common/choices.ts';
import { allowed, challengeSetup, likeliest } from '../kit/challenge.ts';
import { cutMultiplier } from '../kit/multipliers.ts';
import { range } from '../kit/numbers.ts';
import { findMultipliers, MOST_PICKS, TILES, tilePayouts } from './model.ts';

/** If a range of totals is rarer than this, the player decides whether to play for it. */
const RAREST = 1 / 5000;

export const setupFor = challengeSetup(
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
    // Several tiles have so many totals that a certain one may never come.
    const totalMode = tiles.length > 1 && !goal ? stop.multiplier?.mode : undefined;
    if (!isSound || totalMode === 'exact') return null;
    const hits = (shown: readonly number[]) =>
      !goal || shown.some((multiplier) => meetsMultiplier(goal, cutMultiplier(multiplier)));
    const difficulty = likeliest(allowed(LEVELS, rule.difficulty), (level) => {
      const chance = chanceOf(
        level,
        tiles.length,
        (shown) => hits(shown) && pays(shown.reduce((total, multiplier) => total + multiplier)),
      );
      return totalMode === 'range' && chance < RAREST ? 0 : chance;
    });
    return (
      difficulty && {
        settings: { difficulty, tiles },
        fulfils(_, bet) {
          if (!goal) return true;
          const multipliers = findMultipliers(bet);
          return hits(tiles.map((tile) => multipliers[tile]!));
        },
      }
    );
  },
);

/**
 * Estimates the chance that the picked tiles show what is wanted. The casino doesn't say how likely each
 * multiplier is. The estimate: the more a tile pays, the rarer it is.
 */
function chanceOf(level: Level, picks: number, isWanted: (shown: readonly number[]) => boolean): number {
  const weightOf = (multiplier: number) => 1 / (multiplier * picks + 0.3);
  const values = tilePayouts(level, picks);
  const all = values.reduce((sum, value) => sum + weightOf(value), 0);
  const chance = (shown: readonly number[]): number => {
    if (shown.length === picks) return isWanted(shown) ? 1 : 0;
    return values.reduce((sum, value) => sum + (weightOf(value) / all) * chance([...shown, value]), 0);
  };
  return chance([]);
}
