/*
 * Draws a depth for each of three drills and pays the player's target if the picked drill reaches
 * it. The other two depths do not affect the pay, but the state reports them too.
 */
import { game, readNumber } from '../game.ts';

const DRILLS = [1, 2, 3];
const HIGHEST = 1_000_000;

/** A result is the multiplier that each of the three drills reaches. */
export const drill = game<{ pick: number; target: number }, readonly number[]>({
  title: 'Drill',
  path: 'drill/bet',
  identified: true,
  fields: ['pick', 'target'],
  example: { pick: 1, target: 2 },
  // Picks count from 1 and must be whole; `settle` subtracts 1 to find the depth.
  choose: (fields) => ({
    pick: readNumber(fields, 'pick', 1, DRILLS.length),
    target: readNumber(fields, 'target', 1, HIGHEST, 2),
  }),
  // Rounds down to two decimals, then keeps the depth between 1 and `HIGHEST`. A draw of 0.5 gives
  // floor(196) / 100 = 1.96; a draw of 0 gives 0.98, raised to 1. A target of 2 is reached with a
  // chance of 49 percent, hence a return of 0.98.
  draw: (_, draw) => DRILLS.map(() => Math.min(HIGHEST, Math.max(1, Math.floor(98 / (1 - draw())) / 100))),
  settle({ pick, target }, depths) {
    // Reaching the target exactly is a hit. The pay is the target, however deep the drill went.
    const isHit = (depths[pick - 1] ?? 0) >= target;
    return {
      multiplier: isHit ? target : 0,
      state: {
        pick,
        target,
        drillResults: DRILLS.map((drillNumber, place) => ({ drillNumber, multiplier: depths[place] })),
      },
    };
  },
});
