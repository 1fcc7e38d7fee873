// This module runs inside the engine, beside the player's script. It talks to the outside in JSON.
import { getGame } from '../../../../common/games.ts';
import { isRecord } from '../../../../common/json.ts';
import { cryptoValue, fiatValue } from '../../../../common/money/stake.ts';
import type { Hook, LastBet, ScriptContext } from '../../../../common/scripts/records.ts';
import { Console } from './console.ts';
import { defineConstants, defineVariables, variable } from './globals.ts';
import { ScriptHooks } from './hooks.ts';
import { findMisread } from './oversights.ts';
import { ScriptState } from './script-state.ts';
import { defineVocabulary, otherGame } from './vocabulary.ts';

// A script may replace the global functions, so these are kept.
const { parse, stringify } = JSON;

const output = new Console();
let state: ScriptState;
let hooks: ScriptHooks;
let ownHooks: Readonly<Record<Hook, () => unknown>>;
/** The script uses variables and `bot` instead of hook functions. This never changes during a run. */
let usesBot = false;
let reply = '';

/** Called before the first line of the script. Defines the names that the script can use. */
export function open(contextText: string, source: string): void {
  state = new ScriptState(parse(contextText) as ScriptContext, output.log);
  defineVocabulary(state);
  defineConstants({ money: Object.freeze({ fiat: fiatValue, crypto: cryptoValue }), log: output.log });
  defineVariables({ state: {} });
  hooks = new ScriptHooks(state);
  for (const text of findMisread(source)) state.remark(text);
}

/** Takes the script's own hook functions. Returns "true" if it uses `bot` and variables instead. */
export function look(found: typeof ownHooks): string {
  ownHooks = found;
  const own = (['beforeBet', 'afterBet'] as const).find((hook) => typeof found[hook]() === 'function');
  // Hook functions may use `amount` and the like for values of their own.
  usesBot = Boolean(state.onBet || state.onRound) || (!own && hooks.isUsed());
  const named = getGame(variable('game'), 'script');
  if (!usesBot && named && named.id !== state.context.game) throw otherGame(named.id);
  // Helpers of the script may have these names, so this is no error.
  if (usesBot && own && found[own]() !== state.onBet) {
    state.remark(`The window calls bot.onBet, but not "${own}".`);
  }
  if (!usesBot && state.onStop) state.remark('The window calls "stopped", but not bot.onStop.');
  return stringify(usesBot);
}

/** Calls a hook. `take` returns the answer after the engine has finished all its jobs. */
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
  state.hasEnded = hook === 'stopped';
  if (hook === 'afterBet') state.count(args[1] as LastBet);
  if (usesBot) return hooks.invoke(hook, args);
  const own = ownHooks[hook]();
  const answer = typeof own === 'function' ? await own(...args) : null;
  // After `bot.stop`, only an open hand goes on.
  return state.mustStop && hook !== 'decideAction' ? { stop: true } : answer;
}

/** Returns the answer. Empty: the script still waits for a promise. */
export function take(): string {
  return reply;
}

/** Returns what the script has logged, and forgets it. */
export function takeLogs(): string {
  return stringify(output.take());
}

/** A script can throw any value, not only errors. */
function describe(error: unknown) {
  const { message, stack } = isRecord(error) ? error : { message: error, stack: '' };
  return { message: String(message), stack: String(stack) };
}
