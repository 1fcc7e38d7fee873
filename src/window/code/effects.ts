import type { Json } from '../../common/json.ts';
import { ScriptError } from '../../common/scripts/fault.ts';
import type { ScriptEffect } from '../../common/scripts/records.ts';
import { next, type Signal } from '../../common/signal.ts';
import type { SeedState } from '../seeds/state.ts';
import type { BetIdPosts } from './posts.ts';
import type { CodeEditor, StatusKind } from './surface.ts';

export interface EffectsOptions {
  readonly editor: CodeEditor;
  readonly posts: BetIdPosts;
  readonly seeds: () => Pick<SeedState, 'reset'> | undefined;
  readonly playSound: () => void;
  readonly hold: (why: 'pause' | 'seed', isHeld: boolean) => void;
  /** The player has pressed Stop. */
  readonly stopped: Signal<void>;
  /** Called when the script asks to start again. */
  readonly restart: () => void;
}

/** Does what a script wants from its window besides bets, one thing after another. */
export async function runEffects(effects: readonly ScriptEffect[], options: EffectsOptions): Promise<void> {
  for (const effect of effects) await runEffect(effect, options);
}

async function runEffect({ type, args }: ScriptEffect, options: EffectsOptions): Promise<void> {
  const { editor, posts, hold } = options;
  const given: readonly Json[] = Array.isArray(args) ? args : [];
  switch (type) {
    case 'pause':
      return hold('pause', true);
    case 'resume':
      return hold('pause', false);
    case 'start':
      return options.restart();
    case 'clearConsole':
      return editor.clearConsole();
    case 'playHitSound':
      return options.playSound();
    case 'notification':
      editor.notify(String(given[0]), given[1] as StatusKind);
      return editor.appendLogs([{ level: 'info', args: given }]);
    case 'resetSeed':
      return resetSeed(options);
    case 'postBetId': {
      const { id, channel } = (given[0] ?? {}) as { readonly id?: unknown; readonly channel?: unknown };
      return posts.post(id, channel);
    }
    case 'resetStats':
      // The script has already reset its own figures. The player's statistics stay as they are.
      return;
  }
}

/** Waits for the new seed, perhaps for hours: an open hand in any window delays it. Stop ends the wait. */
async function resetSeed({ seeds, editor, hold, stopped }: EffectsOptions): Promise<void> {
  const state = seeds();
  if (!state) throw new ScriptError('no-seed', 'The seed connection is unavailable.');
  hold('seed', true);
  try {
    const changed = await Promise.race([state.reset(), next(stopped)]);
    if (changed) editor.appendLogs(['Seed changed. A random client seed was generated.']);
  } finally {
    hold('seed', false);
  }
}
