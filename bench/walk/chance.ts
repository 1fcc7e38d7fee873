import type { Draw } from '../../simulator/fair.ts';

/** Returns a random item. If the list is empty, it is undefined, whatever the type says. */
export function pick<T>(things: readonly T[], chance: Draw): T {
  return things[Math.floor(chance() * things.length)]!;
}

export function shuffle<T>(things: readonly T[], chance: Draw): readonly T[] {
  const drawn = things.map((thing) => ({ thing, at: chance() }));
  return drawn.sort((a, b) => a.at - b.at).map(({ thing }) => thing);
}
