import type { GameId } from '../../common/games.ts';
import type { GameModule } from './kit/mount.ts';

/** Every game that can be opened, loaded when its window needs it. */
export const GAME_MODULES: { readonly [id in GameId]?: () => Promise<{ readonly game: GameModule }> } = {
  dice: () => import('./dice/dice.ts'),
  keno: () => import('./keno/keno.ts'),
  limbo: () => import('./limbo/limbo.ts'),
  plinko: () => import('./plinko/plinko.ts'),
  primedice: () => import('./primedice/primedice.ts'),
  wheel: () => import('./wheel/wheel.ts'),
};
