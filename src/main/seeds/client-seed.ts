import { SeedError } from './error.ts';

export type RandomBytes = (count: number) => Uint8Array;

const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';
const LENGTH = 32;
const ATTEMPTS = 64;
const BATCHES = 64;
/** The largest multiple of 62 in a byte. Larger bytes would make the first eight characters more likely. */
const FAIR_BYTES = 248;

/** Returns 32 random letters and digits, with at least one capital, one small letter and one digit. */
export function randomSeed(randomBytes: RandomBytes): string {
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const seed = draw(randomBytes);
    if (seed.length === LENGTH && /[A-Z]/.test(seed) && /[a-z]/.test(seed) && /[0-9]/.test(seed)) return seed;
  }
  throw new SeedError('No new client seed could be drawn.', 'SEED_RANDOM_FAILED');
}

function draw(randomBytes: RandomBytes): string {
  let seed = '';
  for (let batch = 0; batch < BATCHES && seed.length < LENGTH; batch++) {
    for (const byte of randomBytes(48)) if (byte < FAIR_BYTES) seed += ALPHABET[byte % ALPHABET.length];
  }
  return seed.slice(0, LENGTH);
}
