/** The player's picks on a board, in the order of his clicks. */
export type Picks = readonly number[];

/** Returns the picks after a click. It removes a pick, or adds a new one at the end if there is room. */
export function togglePick(picks: Picks, clicked: number, most: number): Picks {
  if (picks.includes(clicked)) return picks.filter((pick) => pick !== clicked);
  return picks.length < most ? [...picks, clicked] : picks;
}

/** Reads the picks in an answer or in a script's settings. Ignores all but numbers from 0 to `all` - 1. */
export function readPicks(value: unknown, all: number): Picks {
  const picks: readonly unknown[] = Array.isArray(value) ? value : [];
  const isPick = (pick: unknown): pick is number =>
    typeof pick === 'number' && Number.isInteger(pick) && pick >= 0 && pick < all;
  return [...new Set(picks)].filter(isPick);
}

/** Returns different random numbers from 0 to `all` - 1. */
export function randomPicks(count: number, all: number, random: () => number): Picks {
  const rest = Array.from({ length: all }, (_, pick) => pick);
  return Array.from({ length: count }, () => rest.splice(Math.floor(random() * rest.length), 1)[0]!);
}
