import type { CodeHost } from './desk.ts';

/** Takes the place of the user script in windows without one. */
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
