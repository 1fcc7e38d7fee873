import { continueBet } from '../../simulator/casino.ts';
import type { Fields, HandGame } from '../../simulator/game.ts';
import { findGame } from '../../simulator/games.ts';
import type { Simulator } from '../../simulator/simulator.ts';

const MOVES: Readonly<Record<string, readonly Fields[]>> = {
  'hilo/next': [{ guess: 'higher' }, { guess: 'lower' }],
  'blackjack/next': [{ action: 'noInsurance' }, { action: 'stand' }],
  'video-poker/next': [{ held: [] }],
  'slots-samurai/next': [{}],
};

/** Finishes the open hands of a game as the player would on the casino's own site. */
export function finishByHand({ casino, account }: Pick<Simulator, 'casino' | 'account'>, id: string): void {
  const open = account.openBets.filter(({ entry }) => entry.game === id);
  for (const { entry } of open) {
    const { steps } = findGame(id) as HandGame;
    const [path, step] = Object.entries(steps)[0]!;
    const moves = MOVES[path]!;
    for (let turn = 0; account.openBets.some((bet) => bet.entry.id === entry.id); turn++) {
      try {
        const names = {
          none: {},
          own: { identifier: entry.identifier },
          new: { identifier: `${entry.id}-${turn}` },
        };
        continueBet(casino, account, id, step, { ...moves[turn % moves.length], ...names[step.identifier] });
      } catch {
        // The hand doesn't allow this move now. The next turn tries another one.
      }
    }
  }
}
