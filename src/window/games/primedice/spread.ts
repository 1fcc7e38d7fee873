import { clamp } from '../../../common/clamp.ts';

/** Handles are 28 px wide and must not cover each other. */
const HANDLE_DISTANCE = 32;

/**
 * Returns the places of the handles on the track. Their order stays, and each is as near to its exact place
 * as the others allow.
 */
export function spreadHandles(places: readonly number[], width: number): readonly number[] {
  const lastStart = Math.max(0, width - HANDLE_DISTANCE * (places.length - 1));
  // Handles that would overlap form a block. Its start is the mean of the places that they ask for.
  const blocks: { readonly start: number; readonly count: number }[] = [];
  for (const [i, place] of places.entries()) {
    let block = { start: place - HANDLE_DISTANCE * i, count: 1 };
    for (let before = blocks.at(-1); before && before.start > block.start; before = blocks.at(-1)) {
      blocks.pop();
      const count = before.count + block.count;
      block = { start: (before.start * before.count + block.start * block.count) / count, count };
    }
    blocks.push(block);
  }
  return blocks
    .flatMap(({ start, count }) => Array<number>(count).fill(clamp(start, 0, lastStart)))
    .map((start, i) => start + HANDLE_DISTANCE * i);
}
