import { systemClock } from '../../common/clock.ts';
import { getScriptGame } from '../../common/scripts/catalog/checks.ts';
import { windowSettings } from '../casino/window-settings.ts';
import type { ScriptHost, ScriptWindow } from '../code/host.ts';
import { loadPart } from '../load-part.ts';

/** Prepares the window for user scripts. Returns null if scripts are off or a challenge plays. */
export async function openScripts(
  around: Omit<ScriptWindow, 'game' | 'settings' | 'casinoUrl' | 'clock'>,
): Promise<ScriptHost | null> {
  globalThis.VornGameCode = undefined;
  const { scripts, casinoUrl } = await windowSettings();
  const { gameId, challengePlan } = around.params;
  const game = getScriptGame(gameId || 'dice');
  if (!scripts.enabled || !game || challengePlan) return null;
  const { createScriptHost } = await loadPart(() => import('../code/host.ts'));
  const host = createScriptHost({ ...around, game, settings: scripts, casinoUrl, clock: systemClock });
  globalThis.VornGameCode = host.code;
  return host;
}
