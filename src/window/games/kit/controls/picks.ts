/** What the player has picked on a board, in the order in which he picked it. */
export type Picks = readonly number[];

/** The picks after a click: taken back, or added at the end while there is room. */
export function togglePick(picks: Picks, clicked: number, most: number): Picks {
  if (picks.includes(clicked)) return picks.filter((pick) => pick !== clicked);
  return picks.length < most ? [...picks, clicked] : picks;
}

/** The picks in an answer or in a script's wish, out of `all` from 0 on; what is none is left out. */
export function readPicks(value: unknown, all: number): Picks {
  const picks: readonly unknown[] = Array.isArray(value) ? value : [];
  const isPick = (pick: unknown): pick is number =>
    typeof pick === 'number' && Number.isInteger(pick) && pick >= 0 && pick < all;
  return [...new Set(picks)].filter(isPick);
}

/** So many different ones out of `all` from 0 on. */
export function randomPicks(count: number, all: number, random: () => number): Picks {
  const rest = Array.from({ length: all }, (_, pick) => pick);
  return Array.from({ length: count }, () => rest.splice(Math.floor(random() * rest.length), 1)[0]!);
}
