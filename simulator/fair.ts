import { createHash, createHmac } from 'node:crypto';

export interface SeedPair {
  readonly serverSeedId: string;
  readonly serverSeed: string;
  readonly clientSeed: string;
}

/** Returns the next random number, from 0 up to but not including 1. A game calls it as often as it needs. */
export type Draw = () => number;

/**
 * Returns the random numbers of one bet. They depend only on the seeds and the nonce, so a player who learns
 * the server seed later can check each result.
 */
export function drawNumbers(seeds: SeedPair, nonce: number): Draw {
  let round = 0;
  let bytes = Buffer.alloc(0);
  return () => {
    if (bytes.length === 0) {
      bytes = createHmac('sha256', seeds.serverSeed)
        .update(`${seeds.clientSeed}:${nonce}:${round++}`)
        .digest();
    }
    const number = bytes.readUInt32BE(0) / 2 ** 32;
    bytes = bytes.subarray(4);
    return number;
  };
}

/** Returns a whole number from 0 to `count - 1`. */
export function drawBelow(draw: Draw, count: number): number {
  return Math.floor(draw() * count);
}

/** Returns `count` different whole numbers from 0 to `below - 1`, in the order in which they were drawn. */
export function drawDifferent(draw: Draw, count: number, below: number): number[] {
  const left = Array.from({ length: below }, (_, number) => number);
  return Array.from({ length: count }, () => left.splice(drawBelow(draw, left.length), 1)).flat();
}

/** The casino shows this hash of a server seed until it reveals the seed. */
export function sealed(serverSeed: string): string {
  return createHash('sha256').update(serverSeed).digest('hex');
}

/** Returns a function that makes one secret after another. The same `start` gives the same secrets. */
export function secretChain(start: string): () => string {
  let count = 0;
  return () => createHmac('sha256', start).update(String(count++)).digest('hex');
}

/** Draws one of the values. The chance of a value is proportional to its width. */
export function drawWeighted<T>(draw: Draw, fields: readonly (readonly [value: T, width: number])[]): T {
  let left = draw() * fields.reduce((sum, [, width]) => sum + width, 0);
  const field = fields.find(([, width]) => {
    left -= width;
    return left < 0;
  });
  return (field ?? (fields.at(-1) as readonly [T, number]))[0];
}

/** Returns a wheel for `drawWeighted` whose average value is `mean`. Higher values get smaller widths. */
export function widthsFor(values: readonly number[], mean: number): Wheel {
  const key = `${values} ${mean}`;
  const widths = known.get(key) ?? findWidths(values, mean);
  known.set(key, widths);
  return widths;
}

type Wheel = readonly (readonly [value: number, width: number])[];

/** Each bet needs a wheel, so finished ones are used again. */
const known = new Map<string, Wheel>();

function findWidths(values: readonly number[], mean: number): Wheel {
  const wheel = (steepness: number) => values.map((value) => [value, (value + 0.05) ** -steepness] as const);
  const meanOf = (fields: readonly (readonly [number, number])[]) =>
    fields.reduce((sum, [value, width]) => sum + value * width, 0) /
    fields.reduce((sum, [, width]) => sum + width, 0);
  let [flat, steep] = [-20, 20];
  for (let halving = 0; halving < 60; halving++) {
    const middle = (flat + steep) / 2;
    if (meanOf(wheel(middle)) > mean) flat = middle;
    else steep = middle;
  }
  return wheel(steep);
}
