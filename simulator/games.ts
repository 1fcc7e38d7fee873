import { readFolder } from './folder.ts';
import type { AnyGame, Step } from './game.ts';

/** The casino's games by their ids. */
export const GAMES = await readFolder<AnyGame>(new URL('./games/', import.meta.url));

export function findGame(id: string): AnyGame {
  const game = GAMES.get(id);
  if (!game) throw new Error(`The casino has no game "${id}".`);
  return game;
}

/** `rock-paper-scissors/bet` is `rockPaperScissorsBet` in a reply. */
const camelCase = (path: string) => path.replace(/[-/](.)/g, (_, letter: string) => letter.toUpperCase());

/** How the casino's replies call a game: `rockPaperScissors`. */
export function nameInReplies({ path, mutation = '' }: AnyGame): string {
  return path ? camelCase(path.split('/')[0] ?? '') : mutation.replace(/Bet$/, '');
}

export interface Route {
  readonly id: string;
  /** Under this name the reply holds the bet. */
  readonly reply: string;
  /** Without one the request opens a bet. */
  readonly step?: Step;
}

/** The requests below /_api/casino/ that place a bet or go on with one. */
export const ROUTES: ReadonlyMap<string, Route> = new Map(
  [...GAMES].flatMap(([id, game]) => {
    const opening: [string, Route][] = game.path ? [[game.path, { id, reply: camelCase(game.path) }]] : [];
    const steps = 'steps' in game ? Object.entries(game.steps) : [];
    return opening.concat(steps.map(([path, step]) => [path, { id, reply: camelCase(path), step }]));
  }),
);
