import type { Hook, HookReply, ScriptContext } from '../../../common/scripts/records.ts';
import type { RuntimeFailure, Script } from './failure.ts';

/** The page sends `create` once, to start the script, and then one hook after another. */
export type RuntimeRequest =
  | { readonly op: 'create'; readonly script: Script; readonly initialContext: ScriptContext }
  | { readonly op: 'invoke'; readonly hook: Hook; readonly args: readonly unknown[] };

export type RuntimeReply =
  /** The engine is ready. From now on, only the script takes time. */
  | { readonly kind: 'loaded' }
  | { readonly kind: 'ready'; readonly compatibility: boolean }
  | { readonly kind: 'answer'; readonly answer: HookReply }
  | { readonly kind: 'failed'; readonly failure: RuntimeFailure };
