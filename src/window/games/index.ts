import type { GameId } from '../../common/games.ts';
import type { GameModule } from './kit/mount.ts';

declare global {
  /** The ids of all `*.game.ts`; the build writes them in. */
  var BUILT_GAMES: readonly string[] | undefined;
}

export function isPlayable(game: GameId): boolean {
  return globalThis.BUILT_GAMES?.includes(game) ?? false;
}

/** The game whose record stands in `ID.game.ts`. A window loads it when it opens. */
export async function loadGame(game: GameId): Promise<GameModule> {
  const module: { readonly game: GameModule } = await import(`/games/${game}.js`);
  return module.game;
}
