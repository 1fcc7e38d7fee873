import { readFolder } from './folder.ts';
import type { AnyGame, Step } from './game.ts';

/** By game id. */
export const GAMES = await readFolder<AnyGame>(new URL('./games/', import.meta.url));

export function findGame(id: string): AnyGame {
  const game = GAMES.get(id);
  if (!game) throw new Error(`The casino has no game "${id}".`);
  return game;
}

/** `rock-paper-scissors/bet` becomes `rockPaperScissorsBet`. */
const camelCase = (path: string) => path.replace(/[-/](.)/g, (_, letter: string) => letter.toUpperCase());

/** Returns the casino's name for a game in its answers, for example `rockPaperScissors`. */
export function nameInReplies({ path, mutation = '' }: AnyGame): string {
  return path ? camelCase(path.split('/')[0] ?? '') : mutation.replace(/Bet$/, '');
}

export interface Route {
  readonly id: string;
  /** The name of the field that holds the bet in the answer. */
  readonly reply: string;
  /** Without a step, the request opens a bet. */
  readonly step?: Step;
}

/** The requests that open a bet or take a step, by their paths below /_api/casino/. */
export const ROUTES: ReadonlyMap<string, Route> = new Map(
  [...GAMES].flatMap(([id, game]) => {
    const opening: [string, Route][] = game.path ? [[game.path, { id, reply: camelCase(game.path) }]] : [];
    const steps = 'steps' in game ? Object.entries(game.steps) : [];
    return opening.concat(steps.map(([path, step]) => [path, { id, reply: camelCase(path), step }]));
  }),
);
