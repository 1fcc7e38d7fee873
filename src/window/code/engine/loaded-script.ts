import { isRecord, readJson, recordsOf } from '../../../common/json.ts';
import type { Hook, HookReply, ScriptLog } from '../../../common/scripts/records.ts';
import { explain, RuntimeError, type Script, type Thrown } from './failure.ts';
import { type Sandbox, SandboxError } from './sandbox.ts';

/** A script that has run from top to bottom. Its hooks can be called now. */
export interface LoadedScript {
  /** The script uses `bot` and variables instead of hook functions. */
  readonly compatibility: boolean;
  invoke(hook: Hook, args: readonly unknown[]): HookReply;
}

const INTERRUPTED: Thrown = { message: 'interrupted', stack: '' };
const LONGEST_REPLY = 1024 * 1024;

/** Finds hook functions by name, because those declared with `const` are no properties of `globalThis`. */
const FIND_HOOKS = `({ ${['beforeBet', 'afterBet', 'decideAction', 'stopped']
  .map((name) => `${name}: () => typeof ${name} === 'function' ? ${name} : null`)
  .join(', ')} })`;

/** Runs the script once from top to bottom. `insideSource`: the module that defines the script's names. */
export function loadScript(
  sandbox: Sandbox,
  insideSource: string,
  script: Script,
  initialContext: unknown,
): LoadedScript {
  const inside = sandbox.evaluate(insideSource, 'vorn.js', 'module');
  const tell = (thrown: Thrown) => explain(thrown, script, sandbox.limits.milliseconds / 1000);

  /** Restarts the time limit, and turns errors into sentences for the player. */
  function attempt<T>(work: () => T): T {
    sandbox.restartTime();
    try {
      return work();
    } catch (error) {
      const failure = error instanceof SandboxError ? tell(error) : error;
      if (!(failure instanceof RuntimeError)) throw failure;
      const { code, message, line, recoverable } = failure;
      throw new RuntimeError(code, message, line, recoverable, takeLogs());
    }
  }

  /** Returns what the script has logged before an error. Empty if the engine can't answer any longer. */
  function takeLogs(): readonly ScriptLog[] {
    try {
      return recordsOf(readText(sandbox.call(inside, 'takeLogs')));
    } catch {
      return [];
    }
  }

  const compatibility = attempt(() => {
    sandbox.call(inside, 'open', JSON.stringify(initialContext), script.source);
    sandbox.evaluate(script.source, script.filename).dispose();
    if (!sandbox.finishJobs()) throw new SandboxError(INTERRUPTED);
    return sandbox.call(inside, 'look', sandbox.evaluate(FIND_HOOKS, 'vorn.js')) === 'true';
  });

  return {
    compatibility,
    invoke: (hook, args) =>
      attempt(() => {
        sandbox.call(inside, 'call', JSON.stringify({ hook, args }));
        const isFinished = sandbox.finishJobs();
        const text = sandbox.call(inside, 'take');
        if (!text && !isFinished) throw new SandboxError(INTERRUPTED);
        if (!text) {
          const sentence = 'The script waits for a promise that nothing will ever fulfil.';
          throw new RuntimeError('script-waits', sentence, null, true);
        }
        const reply = readReply(text);
        if ('error' in reply) throw tell(reply.error);
        return reply;
      }),
  };
}

/** A script can replace anything in its engine, so its answers can't be trusted. */
const readText = (text: string) => (text.length > LONGEST_REPLY ? null : readJson(text));

function readReply(text: string): HookReply | { readonly error: Thrown } {
  const reply = readText(text);
  if (!isRecord(reply))
    throw new RuntimeError('script-error', 'The script gave an answer that cannot be read.');
  const { error, decision, effects, logs } = reply;
  if (isRecord(error)) return { error: { message: String(error.message), stack: String(error.stack) } };
  return { decision, effects: recordsOf(effects), logs: recordsOf(logs) } as unknown as HookReply;
}
