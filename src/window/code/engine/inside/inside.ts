// The one module that lives in the engine beside a player's script. Text of JSON goes in and comes out.
import { isRecord } from '../../../../common/json.ts';
import { cryptoValue, fiatValue } from '../../../../common/money/stake.ts';
import type { Hook, ScriptContext } from '../../../../common/scripts/records.ts';
import { Console } from './console.ts';
import { defineConstants, defineVariables } from './globals.ts';
import { ScriptHooks } from './hooks.ts';
import { findDecimalCommas } from './oversights.ts';
import { ScriptState } from './script-state.ts';
import { defineVocabulary } from './vocabulary.ts';

// A script may put its own functions in the place of these.
const { parse, stringify } = JSON;

const output = new Console();
let state: ScriptState;
let hooks: ScriptHooks;
let ownHooks: Readonly<Record<Hook, () => unknown>>;
let reply = '';

/** Gives the script its names, before its first line runs. */
export function open(contextText: string, source: string): void {
  state = new ScriptState(parse(contextText) as ScriptContext, output.log);
  defineVocabulary(state);
  defineConstants({ money: Object.freeze({ fiat: fiatValue, crypto: cryptoValue }), log: output.log });
  defineVariables({ state: {} });
  hooks = new ScriptHooks(state);
  for (const text of findDecimalCommas(source)) state.remark(text);
}

/** Takes the script's own hook functions, and answers whether it is written with `bot` instead. */
export function look(found: typeof ownHooks): string {
  ownHooks = found;
  return stringify(hooks.isUsed());
}

/** Begins to answer a hook. The answer is there once the engine has nothing left to do. */
export function call(requestText: string): void {
  const { hook, args } = parse(requestText) as { readonly hook: Hook; readonly args: readonly unknown[] };
  reply = '';
  answer(hook, args).then(
    (decision) => {
      const effects = state.requests.take();
      reply = stringify({ decision: decision ?? null, effects, logs: output.take() });
    },
    (error) => {
      reply = stringify({ error: describe(error) });
    },
  );
}

async function answer(hook: Hook, args: readonly unknown[]): Promise<unknown> {
  state.context = (hook === 'stopped' ? args[1] : args[0]) as ScriptContext;
  if (hooks.isUsed()) return hooks.invoke(hook, args);
  const own = ownHooks[hook]();
  return typeof own === 'function' ? own(...args) : null;
}

/** The answer as text; empty while a promise of the script is still open. */
export function take(): string {
  return reply;
}

/** What the script has written and nobody has read yet. */
export function takeLogs(): string {
  return stringify(output.take());
}

/** Whatever was thrown, as two texts. */
function describe(error: unknown) {
  const { message, stack } = isRecord(error) ? error : { message: error, stack: '' };
  return { message: String(message), stack: String(stack) };
}
