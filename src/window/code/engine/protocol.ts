import type { Hook, HookReply, ScriptContext } from '../../../common/scripts/records.ts';
import type { RuntimeFailure, Script } from './failure.ts';

/** What the page asks of the worker of a run: first to start the script, then one hook after another. */
export type RuntimeRequest =
  | { readonly op: 'create'; readonly script: Script; readonly initialContext: ScriptContext }
  | { readonly op: 'invoke'; readonly hook: Hook; readonly args: readonly unknown[] };

export type RuntimeReply =
  /** The engine stands; from here on it is the script that takes its time. */
  | { readonly kind: 'loaded' }
  | { readonly kind: 'ready'; readonly compatibility: boolean }
  | { readonly kind: 'answer'; readonly answer: HookReply }
  | { readonly kind: 'failed'; readonly failure: RuntimeFailure };
