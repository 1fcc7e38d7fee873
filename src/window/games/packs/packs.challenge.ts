import { highestOf, leastOf, meetsMultiplier } from '../../../common/challenges/judge.ts';
import { isRecord } from '../../../common/json.ts';
import { parseAmount } from '../../../common/replies.ts';
import { challengeSetup } from '../kit/challenge.ts';
import { CARD_VALUES, CARDS, PACK } from './model.ts';

/** It isn't certain which cards are legendary. So a rule must also name their multiplier, within these limits. */
const [LEAST_LEGENDARY, MOST_LEGENDARY] = [500, 10_000];

/** The player can choose nothing in this game. The run only waits for a card or a payout. */
export const setupFor = challengeSetup(
  { settings: ['rarity'], goals: ['multiplier', 'result'], hasCards: true },
  ({ rarity, stop: { multiplier, result } }) => {
    const wanted = multiplier?.scope === 'card' ? multiplier : undefined;
    const isKnown =
      result === undefined || result === 'win' || (Number(result) >= 1 && Number(result) <= CARDS);
    // A pack has so many possible payouts that an exact one may never come.
    const isOneSum = multiplier?.scope === 'total' && multiplier.mode === 'exact';
    // Nobody knows which multiplier each card has, so perhaps no card can fulfil both.
    const isTwofold = typeof result === 'number' && multiplier !== undefined;
    const isTooMuch = leastOf(multiplier) > PACK * Math.max(...CARD_VALUES);
    const isLegendary =
      rarity === 'legendary' && leastOf(wanted) >= LEAST_LEGENDARY && highestOf(wanted) <= MOST_LEGENDARY;
    if (!isKnown || isOneSum || isTwofold || isTooMuch || (rarity && !isLegendary)) return null;
    const meets = (id: unknown, shown: number) =>
      (typeof result !== 'number' || id === result) && (!wanted || meetsMultiplier(wanted, shown));
    if (!CARD_VALUES.some((value) => meets(result, value))) return null;
    return {
      settings: {},
      fulfils: ({ cards }) =>
        Array.isArray(cards) &&
        cards.filter(isRecord).some((card) => meets(card.id, parseAmount(card.multiplier))),
    };
  },
);
