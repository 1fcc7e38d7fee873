import { dice } from './dice.ts';
import type { Game } from './game.ts';
import { keno } from './keno.ts';
import { limbo } from './limbo.ts';
import { plinko } from './plinko.ts';
import { primedice } from './primedice.ts';
import { wheel } from './wheel.ts';

/** The casino's games under the names by which its replies call them. */
export const GAMES = { dice, primedice, keno, wheel, limbo, plinko };

export type GameName = keyof typeof GAMES;

/** What chance decides in a game: a roll, drawn numbers, a path. */
export type Drawn<Name extends GameName> = (typeof GAMES)[Name] extends Game<infer _, infer D> ? D : never;
