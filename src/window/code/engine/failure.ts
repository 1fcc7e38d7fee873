import { own } from '../../../common/json.ts';
import { ScriptError } from '../../../common/scripts/fault.ts';
import type { ScriptLog } from '../../../common/scripts/records.ts';

/** An error of the engine, in a form that can be sent to the page. */
export interface RuntimeFailure {
  readonly message: string;
  readonly code: string;
  readonly line: number | null;
  /** The engine still works, and its hooks can be called again. */
  readonly recoverable: boolean;
  /** What the script has logged before the error. */
  readonly logs: readonly ScriptLog[];
}

/** Nobody reads a longer message, and drawing megabytes would delay the bets. */
const LONGEST_MESSAGE = 2048;

export class RuntimeError extends ScriptError {
  constructor(
    code: string,
    message: string,
    line: number | null = null,
    readonly recoverable = false,
    logs: readonly ScriptLog[] = [],
  ) {
    super(code, message.slice(0, LONGEST_MESSAGE), line, logs);
  }
}

export function serialError(error: unknown): RuntimeFailure {
  if (!(error instanceof RuntimeError)) {
    return {
      message: 'The script engine has failed.',
      code: 'engine-failed',
      line: null,
      recoverable: false,
      logs: [],
    };
  }
  const { message, code, line, recoverable, logs } = error;
  return { message, code, line, recoverable, logs };
}

/** An error as the engine throws it. */
export interface Thrown {
  readonly message: string;
  readonly stack: string;
}

export interface Script {
  readonly source: string;
  readonly filename: string;
}

/** Turns an error of the engine into a sentence for the player, with the line in his script. */
export function explain({ message, stack }: Thrown, script: Script, seconds: number): RuntimeError {
  const place = placeOf(stack, script.filename);
  const line = place?.line ?? null;
  const [, how, declared] = /^(redeclaration of|cannot define variable) '(.+)'$/.exec(message) ?? [];
  if (declared) {
    const advice =
      how === 'redeclaration of'
        ? `Write "${declared} = ..." without let, const or class, or choose another name.`
        : 'Choose another name.';
    const sentence = `"${declared}" exists already. ${advice}`;
    return new RuntimeError('script-error', sentence, findDeclaration(script.source, declared));
  }
  switch (message) {
    case 'interrupted':
      return new RuntimeError(
        'script-timeout',
        `The script ran for ${seconds} seconds without coming to an end. Look for an endless loop.`,
        place && findLoop(script.source, place),
      );
    case 'out of memory':
      return new RuntimeError(
        'script-memory',
        'The script needs more memory than it may use. Let it keep fewer results.',
        line,
      );
    case '':
    case 'undefined':
      return new RuntimeError('script-error', 'The script threw an error without a message.', line, true);
    case 'stack overflow':
      return new RuntimeError('script-error', 'A function calls itself without an end.', line, true);
    default:
      return new RuntimeError('script-error', inWords(message, script.source, place), line, true);
  }
}

const NO_TIMERS = 'Scripts have no timers: they act when a bet is settled.';
/** Web pages have these functions, but scripts don't. */
const ELSEWHERE: Readonly<Record<string, string>> = {
  alert: 'Scripts have no alert. Write notification(...) instead.',
  console: 'Scripts have no console.log. Write log(...) instead.',
  setInterval: NO_TIMERS,
  setTimeout: NO_TIMERS,
};

/** Explains the engine's message, with the help of the source. */
function inWords(message: string, source: string, place: Place | null): string {
  const missing = /^'(.+)' is not defined$/.exec(message)?.[1];
  const elsewhere = missing && own(ELSEWHERE, missing);
  if (elsewhere || !place) return elsewhere || message;
  const [line = '', ...following] = source.split('\n').slice(place.line - 1);
  const before = line.slice(0, place.column - 1);
  const called = /[\w$.]+(?=\s*$)/.exec(before)?.[0];
  // For example `gameName = dice;` or `{ risk: low }`.
  const isValue =
    /[=:,[(]\s*$/.test(before) && /^[\w$]+\s*(?:[;,\])}]|\/\/|$)/.test(line.slice(before.length));
  if (missing && isValue) return `${message}. If it is a text, write it in quotes: '${missing}'.`;
  if (message === 'not a function' && called) return `"${called}" is not a function.`;
  if (message.startsWith('expecting') && called === 'await') {
    return 'Only an async function can await. The window places the bets by itself.';
  }
  const isAtEnd = ![line.slice(place.column - 1), ...following].join('').trim();
  if (isAtEnd && /^(?:expecting|unexpected token)/.test(message)) {
    return 'The script ends too early: a bracket is not closed.';
  }
  return message;
}

interface Place {
  readonly line: number;
  readonly column: number;
}

/** Returns the innermost place in the player's own script. */
function placeOf(stack: string, filename: string): Place | null {
  const start = stack.indexOf(`${filename}:`);
  const [, line, column] = /^:(\d+)(?::(\d+))?/.exec(stack.slice(start + filename.length)) ?? [];
  return start < 0 || !line ? null : { line: Number(line), column: Number(column ?? 1) };
}

/**
 * Returns the line of an endless loop. The engine reports the last call before the interruption. If the
 * function has made no call, the engine reports where the function begins, and the loop is the first one
 * after that.
 */
function findLoop(source: string, { line, column }: Place): number {
  const lines = source.split('\n');
  const rest = lines[line - 1]?.slice(column - 1) ?? '';
  const isBeginning =
    (line === 1 && column === 1) || /^(?:async\b|function\b|(?:\([^()]*\)|[\w$]+)\s*=>)/.test(rest);
  if (!isBeginning) return line;
  const loop = lines.findIndex((text, index) => index >= line - 1 && /\b(?:while|for|do)\b/.test(text));
  return loop < 0 ? line : loop + 1;
}

function findDeclaration(source: string, name: string): number | null {
  const words = source.split('\n').map((text) => text.split(/[^\w$]+/));
  const found = words.findIndex(
    (line) => line.includes(name) && line.some((word) => /^(?:let|const|class|function)$/.test(word)),
  );
  return found < 0 ? null : found + 1;
}
