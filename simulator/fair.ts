import { createHash, createHmac } from 'node:crypto';

export interface SeedPair {
  readonly serverSeedId: string;
  readonly serverSeed: string;
  readonly clientSeed: string;
}

/** Gives one number after another, each from 0 up to 1; a game takes as many as it needs. */
export type Draw = () => number;

/**
 * The numbers of one bet. They follow from the two seeds and the bet's place among the bets of this pair alone,
 * so that a player who learns the server seed afterwards can check every result.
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

/** A whole number from 0 up to, but not, `count`. */
export function drawBelow(draw: Draw, count: number): number {
  return Math.floor(draw() * count);
}

/** So many different whole numbers below `below`, in the order in which they were drawn. */
export function drawDifferent(draw: Draw, count: number, below: number): number[] {
  const left = Array.from({ length: below }, (_, number) => number);
  return Array.from({ length: count }, () => left.splice(drawBelow(draw, left.length), 1)).flat();
}

/** What the casino shows of a server seed before it is revealed. */
export function sealed(serverSeed: string): string {
  return createHash('sha256').update(serverSeed).digest('hex');
}

/** A chain of secrets that begins with a text: the same text gives the same casino again. */
export function secretChain(start: string): () => string {
  let count = 0;
  return () => createHmac('sha256', start).update(String(count++)).digest('hex');
}

/** Draws the values of a wheel whose fields are not all of the same width. */
export function drawWeighted<T>(draw: Draw, fields: readonly (readonly [value: T, width: number])[]): T {
  let left = draw() * fields.reduce((sum, [, width]) => sum + width, 0);
  const field = fields.find(([, width]) => {
    left -= width;
    return left < 0;
  });
  return (field ?? (fields.at(-1) as readonly [T, number]))[0];
}

/**
 * Widths for a wheel of which only the values are known: the higher a value, the rarer, and so that `mean` comes back
 * on the average.
 */
export function widthsFor(values: readonly number[], mean: number): Wheel {
  const key = `${values} ${mean}`;
  const widths = known.get(key) ?? findWidths(values, mean);
  known.set(key, widths);
  return widths;
}

type Wheel = readonly (readonly [value: number, width: number])[];

/** They are wanted for every bet. */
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
