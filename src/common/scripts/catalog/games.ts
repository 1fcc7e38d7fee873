import type { GameId } from '../../games.ts';
import { bars, keno, mines, moles, plinko } from './boards.ts';
import { blackjack, hilo, videopoker } from './cards.ts';
import { cases, darts, diamonds, packs, tarot, wheel } from './draws.ts';
import type { CatalogEntry } from './entry.ts';
import { flip, rockpaperscissors } from './patterns.ts';
import { dice, drill, limbo, primedice } from './rolls.ts';
import { crash, slide } from './rounds.ts';
import { samurai, scarab, tomeoflife } from './slots.ts';
import { baccarat, roulette } from './tables.ts';
import { chicken, dragontower, pump, snake } from './ways.ts';

/** In the order of the manual. */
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
