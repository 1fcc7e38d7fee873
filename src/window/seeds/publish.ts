import { createSeedActivity } from './activity.ts';
import { createSeedState } from './state.ts';

const newId = () => crypto.randomUUID();

export function publishSeedState(): void {
  if (globalThis.VornSeedState) return;
  // After a reload, nobody reads the answers to the page's earlier requests.
  vornMessages.request('vorn-seed-command', { op: 'dispose' }).catch(() => {});
  globalThis.VornSeedState = createSeedState(vornMessages, newId);
}

/** Only for pages that place bets. From now on, each bet keeps the account's seed unchanged until its end. */
export function publishSeedActivity(): void {
  globalThis.VornSeedActivity ??= createSeedActivity(newId);
}
