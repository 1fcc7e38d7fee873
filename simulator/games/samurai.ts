import { drawWeighted, widthsFor } from '../fair.ts';
import { handGame } from '../game.ts';
import { Refusal } from '../refusal.ts';

const REGULAR = widthsFor([0, 0.2, 0.5, 1, 3, 10, 100], 0.736);
const FREE = widthsFor([0, 0.2, 0.5, 1, 3, 10, 100], 1.2);
const REELS = 5;
/** The symbols on each reel, in this order. */
const SYMBOLS = ['sword', 'fan', 'lantern', 'helmet', 'mask'];

/** The free spins that a first spin can open, each with its chance. */
const OPENED: readonly (readonly [Opened, number])[] = [
  [null, 0.943],
  [{ type: 'bonus', spins: 5 }, 0.017],
  [{ type: 'special', spins: 3 }, 0.04],
];

type Opened = { readonly type: 'bonus' | 'special'; readonly spins: number } | null;

interface Spin {
  /** The win of a first spin, as a multiple of the stake. */
  readonly regular: number;
  /** The win of a free spin, as a multiple of the stake. */
  readonly free: number;
  /** The free spins that a first spin opens. */
  readonly opens: Opened;
  /** Where each reel stops, from 0 to 1. This does not influence the win. */
  readonly stops?: readonly number[];
}

interface Round {
  readonly type: 'regular' | 'bonus' | 'special';
  readonly data: { readonly view: readonly (readonly string[])[] };
}

interface Hand {
  readonly opened: Opened;
  readonly left: number;
  readonly worth: number;
  readonly rounds: readonly Round[];
}

/** A slot in which each free spin is a step. Several bets can wait for their free spins at the same time. */
export const samurai = handGame<null, Spin, Hand>({
  title: 'Blue Samurai',
  path: 'slots-samurai/bet',
  identified: true,
  fields: [],
  example: {},
  manyOpen: true,
  choose: () => null,
  draw: (draw) => ({
    regular: drawWeighted(draw, REGULAR),
    free: drawWeighted(draw, FREE),
    opens: drawWeighted(draw, OPENED),
    stops: Array.from({ length: REELS }, draw),
  }),
  open(_, next) {
    const { opens, regular, stops } = next();
    const scatters = opens?.type === 'bonus' ? 3 : 0;
    return {
      opened: opens,
      left: opens?.spins ?? 0,
      worth: regular,
      rounds: [{ type: 'regular', data: { view: viewOf(scatters, stops) } }],
    };
  },
  steps: {
    'slots-samurai/next': {
      fields: [],
      identifier: 'own',
      play(hand, _, next) {
        if (!hand.opened) throw new Refusal('notFound', 'There are no spins left.');
        const { free, stops } = next();
        const round: Round = { type: hand.opened.type, data: { view: viewOf(0, stops) } };
        return { ...hand, left: hand.left - 1, worth: hand.worth + free, rounds: [...hand.rounds, round] };
      },
    },
  },
  show({ opened, left, worth, rounds }) {
    const nextSpinType = opened && left > 0 ? opened.type : 'complete';
    return { active: left > 0, pays: worth, state: { rounds, nextSpinType } };
  },
});

/** Returns five reels with three symbols each. The scatters are on the first reels. */
function viewOf(scatters: number, stops: readonly number[] = []): readonly (readonly string[])[] {
  return Array.from({ length: REELS }, (_, reel) => {
    const first = Math.floor((stops[reel] ?? 0) * SYMBOLS.length);
    return Array.from({ length: 3 }, (_, row) =>
      row === 1 && reel < scatters ? 'scatter' : SYMBOLS[(first + row) % SYMBOLS.length]!,
    );
  });
}
