import { messageOf } from '../../common/errors.ts';
import { getGame } from '../../common/games.ts';
import { element } from '../dom.ts';
import type { Frame } from '../games/kit/desk.ts';
import type { GameDriver } from '../games/kit/driver.ts';
import type { GameModule } from '../games/kit/loops/mount.ts';
import { loadPart } from '../load-part.ts';

export type LoadResult =
  { readonly ok: true; readonly driver: GameDriver } | { readonly ok: false; readonly reason: 'boot-failed' };

/** Loads a game into the page, and sets a global flag with the game's name for other scripts. */
export async function loadGameScript(
  content: HTMLElement,
  gameId: string,
  frame: Frame,
): Promise<LoadResult> {
  const game = getGame(gameId || 'dice', 'catalog');
  if (!game) return fail(content, `There is no game "${gameId}".`);
  const flags = globalThis as Record<string, unknown>;
  const flag = `__VORN_${game.cardId.toUpperCase().replaceAll('-', '_')}_LOADED__`;
  delete flags[flag];
  try {
    const load = async () => {
      const styles = loadStyles(game.id);
      // The build makes this file from `ID.game.ts`.
      const module: { readonly game: GameModule } = await import(`/games/${game.id}.js`);
      await styles;
      return module;
    };
    const module = await loadPart(load);
    const driver = module.game.mount(content, frame);
    flags[flag] = true;
    return { ok: true, driver };
  } catch (error) {
    const { loadError = `${game.title} UI error:` } = game;
    console.error(loadError, error);
    return fail(content, `${loadError} ${messageOf(error)}`);
  }
}

/** Resolves even if the styles can't be loaded: the game still works without them. */
export function loadStyles(gameId: string): Promise<void> {
  const link = element('link', { id: 'gameStyles', rel: 'stylesheet', href: `/games/${gameId}.css` });
  document.getElementById(link.id)?.remove();
  return new Promise((resolve) => {
    link.addEventListener('load', () => resolve());
    link.addEventListener('error', () => resolve());
    document.head.append(link);
  });
}

export function fail(content: HTMLElement, message: string): LoadResult {
  content.replaceChildren(
    element('div', { class: 'originals-card game-load-error', role: 'alert' }, message),
  );
  return { ok: false, reason: 'boot-failed' };
}
