import crypto from 'node:crypto';
import { syncBuiltinESMExports } from 'node:module';
import { mock } from 'node:test';
import type { Draw } from '../../simulator/fair.ts';

const STEP_MS = 5;

/** Replaces the clock and the random numbers of this process. Returns a function that restores them. */
export function takeOver(chance: Draw): () => void {
  mock.timers.enable({ apis: ['setTimeout', 'setInterval', 'Date'], now: Date.UTC(2026, 0, 1) });
  const { randomBytes, randomUUID } = crypto;
  const draw = (size: number) => Buffer.from(Array.from({ length: size }, () => chance() * 256));
  Object.assign(crypto, { randomBytes: draw, randomUUID: () => draw(16).toString('hex') });
  syncBuiltinESMExports();
  return () => {
    mock.timers.reset();
    Object.assign(crypto, { randomBytes, randomUUID });
    syncBuiltinESMExports();
  };
}

/** Moves the simulated clock on in small steps. Each step waits for promises and for `others`. */
export async function pass(ms: number, others: () => Promise<void>): Promise<void> {
  for (let passed = 0; passed < ms; passed += STEP_MS) {
    mock.timers.tick(STEP_MS);
    await new Promise(setImmediate);
    await others();
  }
}
