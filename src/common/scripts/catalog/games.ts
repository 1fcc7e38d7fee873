import type { GameId } from '../../games.ts';
import { bars, chicken, dragontower, keno, mines, moles, plinko, pump, snake } from './boards.ts';
import {
  cases,
  darts,
  diamonds,
  flip,
  packs,
  rockpaperscissors,
  samurai,
  scarab,
  tarot,
  tomeoflife,
  wheel,
} from './draws.ts';
import type { CatalogEntry } from './entry.ts';
import { crash, dice, drill, limbo, primedice, slide } from './rolls.ts';
import { baccarat, blackjack, hilo, roulette, videopoker } from './tables.ts';

/** Every game, in the order in which scripts are told of them. */
export const SCRIPT_GAMES: Readonly<Record<GameId, CatalogEntry>> = {
  dice,
  primedice,
  diamonds,
  keno,
  bars,
  tarot,
  cases,
  wheel,
  roulette,
  baccarat,
  blackjack,
  flip,
  rockpaperscissors,
  limbo,
  crash,
  slide,
  drill,
  snake,
  packs,
  darts,
  videopoker,
  hilo,
  mines,
  plinko,
  pump,
  chicken,
  moles,
  dragontower,
  tomeoflife,
  scarab,
  samurai,
};
