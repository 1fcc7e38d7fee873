import { meetsMultiplier } from '../../../common/challenges/judge.ts';
import { LEVELS, type Level } from '../../../common/choices.ts';
import { allowed, challengeSetup, likeliest } from '../kit/challenge.ts';
import { cardValues, positions, readSpread } from './model.ts';

export const setupFor = challengeSetup(
  { settings: ['difficulty', 'side'], goals: ['multiplier'], hasCards: true },
  (rule, pays) => {
    const { multiplier } = rule.stop;
    const goal = multiplier?.scope === 'card' ? multiplier : null;
    const wanted = allowed(positions, rule.side);
    if (wanted.length === 0 || (rule.side && !goal)) return null;
    const hits = (cards: readonly number[]) =>
      !goal || wanted.some((position) => meetsMultiplier(goal, cards[positions.indexOf(position)]!));
    // The casino doesn't say how likely each card is. The estimate: the more a card pays, the rarer it is.
    const difficulty = likeliest(allowed(LEVELS, rule.difficulty), (level) =>
      allSpreads(level)
        .filter(hits)
        .map((cards) => cards.reduce((total, card) => total * card))
        .filter(pays)
        .reduce((sum, total) => sum + 1 / total, 0),
    );
    return (
      difficulty && {
        settings: { difficulty },
        fulfils(state) {
          const spread = readSpread(state);
          return spread !== null && hits(positions.map((position) => spread[position].multiplier));
        },
      }
    );
  },
);

/** Returns all combinations of multipliers that the three cards can show. */
function allSpreads(level: Level): readonly (readonly number[])[] {
  return positions.reduce<readonly (readonly number[])[]>(
    (spreads, position) =>
      spreads.flatMap((cards) => cardValues(level, position).map((value) => [...cards, value])),
    [[]],
  );
}
