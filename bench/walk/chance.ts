import type { Draw } from '../../simulator/fair.ts';

/** Undefined only where there is nothing to choose from. */
export function pick<T>(things: readonly T[], chance: Draw): T {
  return things[Math.floor(chance() * things.length)]!;
}

export function shuffle<T>(things: readonly T[], chance: Draw): readonly T[] {
  const drawn = things.map((thing) => ({ thing, at: chance() }));
  return drawn.sort((a, b) => a.at - b.at).map(({ thing }) => thing);
}
