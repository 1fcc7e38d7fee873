import type { GameParams } from '../../common/session.ts';
import { type BetLimit, createBetLimit } from './bet-limit.ts';
import { createRhPanel, type RhPanel } from './rh-panel.ts';
import { createStopManager, type StopManager } from './stop-manager.ts';

export function createPanels(
  container: HTMLElement,
  params: Readonly<GameParams>,
): { rhPanel: RhPanel; betLimit: BetLimit; stopManager: StopManager } {
  return {
    rhPanel: createRhPanel({ container, params }),
    betLimit: createBetLimit({ container }),
    stopManager: createStopManager(),
  };
}
