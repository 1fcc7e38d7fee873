import { leastOf, meetsMultiplier } from '../../../common/challenges/judge.ts';
import { isRecord } from '../../../common/json.ts';
import { parseAmount } from '../../../common/replies.ts';
import { challengeSetup } from '../kit/challenge.ts';
import { CARD_VALUES, CARDS, PACK } from './model.ts';

/** Announcements call a card legendary if its multiplier lies in this range. */
const LEGENDARY = { mode: 'range', min: 500, max: 10_000, scope: 'card' } as const;

/** The player can choose nothing in this game. The run only waits for a card or a payout. */
export const prepareChallenge = challengeSetup(
  { settings: ['rarity'], goals: ['multiplier', 'result'], hasCards: true },
  ({ rarity, stop: { multiplier, result } }) => {
    const wanted = multiplier?.scope === 'card' ? multiplier : null;
    const isKnown =
      result === undefined || result === 'win' || (Number(result) >= 1 && Number(result) <= CARDS);
    // A pack has so many possible payouts that an exact one may never come.
    const isOneSum = multiplier?.scope === 'total' && multiplier.mode === 'exact';
    const isTooMuch = leastOf(multiplier) > PACK * Math.max(...CARD_VALUES);
    if (!isKnown || isOneSum || isTooMuch || (rarity && rarity !== 'legendary')) return null;
    const meets = (id: unknown, shown: number) =>
      (typeof result !== 'number' || id === result) &&
      (!wanted || meetsMultiplier(wanted, shown)) &&
      (!rarity || meetsMultiplier(LEGENDARY, shown));
    if (!CARD_VALUES.some((value) => meets(result, value))) return null;
    return {
      settings: {},
      fulfils: ({ cards }) =>
        Array.isArray(cards) &&
        cards.filter(isRecord).some((card) => meets(card.id, parseAmount(card.multiplier))),
    };
  },
);
