import type { CodeHost } from './desk.ts';

/** Without a script every game plays as if there were none. */
export const NO_SCRIPT: CodeHost = Object.freeze({
  isActive: () => false,
  isRunning: () => false,
  getPlan: () => null,
  prepareNativeSnapshot: () => true,
  waitForNextRound: async () => true,
  decideAction: async (_round: unknown, fallback: Awaited<ReturnType<CodeHost['decideAction']>>) => fallback,
  settleCrashBet: async () => false,
  settleSlideBet: async () => false,
});
