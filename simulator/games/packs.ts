import { drawBelow, drawWeighted, widthsFor } from '../fair.ts';
import { game } from '../game.ts';

const WORTH = [
  0.01, 0.02, 0.03, 0.04, 0.1, 0.15, 0.2, 0.3, 0.5, 0.8, 1, 1.2, 2, 3, 4, 8, 10, 12, 15, 50, 75, 150, 500,
  650, 1000, 10000,
];
/** The number of cards with the same multiplier. Their ids follow each other. */
const ALIKE = 9;
const SIZE = 5;

interface Card {
  /** Starts at 1. */
  readonly id: number;
  readonly multiplier: number;
}

/** A result is the five cards of a pack. They are added to the player's collection. */
export const packs = game<null, readonly Card[]>({
  title: 'Packs',
  path: 'packs/bet',
  identified: true,
  fields: [],
  example: {},
  choose: () => null,
  draw: (_, draw) =>
    Array.from({ length: SIZE }, () => {
      const multiplier = drawWeighted(draw, widthsFor(WORTH, 0.98 / SIZE));
      return { multiplier, id: WORTH.indexOf(multiplier) * ALIKE + drawBelow(draw, ALIKE) + 1 };
    }),
  settle(_, pack, album = new Set()) {
    const cards = pack.map((card) => {
      const isNew = !album.has(card.id);
      album.add(card.id);
      return { ...card, isNew };
    });
    return {
      multiplier: pack.reduce((sum, { multiplier }) => sum + multiplier, 0),
      state: { cards, cardsCollected: [...album] },
    };
  },
});
