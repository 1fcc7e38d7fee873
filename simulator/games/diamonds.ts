import { drawBelow } from '../fair.ts';
import { game } from '../game.ts';

const COLORS = ['yellow', 'orange', 'red', 'green', 'cyan', 'purple', 'blue'] as const;
type Color = (typeof COLORS)[number];

/**
 * The key has the sizes of the groups of equal gems, largest first. `32`: three of one color, two of another.
 */
const PAYS: Readonly<Record<string, number>> = {
  '5': 50,
  '41': 5,
  '32': 4,
  '311': 3,
  '221': 2,
  '2111': 0.1,
  '11111': 0,
};

export const diamonds = game<null, readonly Color[]>({
  title: 'Diamonds',
  path: 'diamonds/bet',
  identified: false,
  fields: [],
  example: {},
  choose: () => null,
  draw: (_, draw) => Array.from({ length: 5 }, () => COLORS[drawBelow(draw, COLORS.length)] ?? 'blue'),
  settle(_, hand) {
    const groups = COLORS.map((color) => hand.filter((gem) => gem === color).length).filter(Boolean);
    return { multiplier: PAYS[groups.sort((a, b) => b - a).join('')] ?? 0, state: { hand } };
  },
});
