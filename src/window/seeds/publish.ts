import { createSeedActivity } from './activity.ts';
import { createSeedState } from './state.ts';

const newId = () => crypto.randomUUID();

export function publishSeedState(): void {
  if (globalThis.VornSeedState) return;
  // After a reload nobody is left to read the replies to what the page had in flight before.
  vornMessages.request('vorn-seed-command', { op: 'dispose' }).catch(() => {});
  globalThis.VornSeedState = createSeedState(vornMessages, newId);
}

/** For pages that bet: from here on each bet request holds the account's seed in place. */
export function publishSeedActivity(): void {
  globalThis.VornSeedActivity ??= createSeedActivity(newId);
}
