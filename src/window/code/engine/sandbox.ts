import variant from '@jitl/quickjs-wasmfile-release-sync';
import {
  newQuickJSWASMModuleFromVariant,
  newVariant,
  type QuickJSContext,
  type QuickJSHandle,
} from 'quickjs-emscripten-core';
import type { Thrown } from './failure.ts';

interface Limits {
  /** How long the script may take for one answer. */
  readonly milliseconds: number;
  /** In pages of 64 KiB, for the engine and the script together. */
  readonly memoryPages: number;
  readonly stackBytes: number;
}

/** Room for a script that keeps all its results: some 90,000. Twice as much takes longer to fill than it may run. */
export const LIMITS: Limits = { milliseconds: 1500, memoryPages: 1024, stackBytes: 128 * 1024 };

/** What code in the sandbox threw. */
export class SandboxError extends Error implements Thrown {
  constructor({ message, stack }: Thrown) {
    super(message);
    this.stack = stack;
  }

  declare readonly stack: string;
}

const FIRST_PAGES = 256;
const JOBS_AT_ONCE = 100;
/** For reading an error after the time is up. */
const GRACE_MS = 200;

/** An engine of its own for code that nobody trusts. Nothing but text goes in or comes out. */
export class Sandbox {
  readonly #context: QuickJSContext;
  #deadline = Number.POSITIVE_INFINITY;

  private constructor(
    context: QuickJSContext,
    readonly limits: Limits,
  ) {
    this.#context = context;
    context.runtime.setMaxStackSize(limits.stackBytes);
    context.runtime.setInterruptHandler(() => this.#isLate());
  }

  static async start(wasmBinary: ArrayBuffer, limits = LIMITS): Promise<Sandbox> {
    // The engine's own memory limit lets much pass by. Beyond this memory there is none.
    const wasmMemory = new WebAssembly.Memory({ initial: FIRST_PAGES, maximum: limits.memoryPages });
    const module = await newQuickJSWASMModuleFromVariant(newVariant(variant, { wasmBinary, wasmMemory }));
    return new Sandbox(module.newContext(), limits);
  }

  #isLate(): boolean {
    return performance.now() > this.#deadline;
  }

  /** From here on the code has its whole time again. */
  restartTime(): void {
    this.#deadline = performance.now() + this.limits.milliseconds;
  }

  evaluate(source: string, filename: string, type: 'global' | 'module' = 'global'): QuickJSHandle {
    const result = this.#context.evalCode(source, filename, { type });
    return result.error ? this.#fail(result.error) : result.value;
  }

  /** Calls a function of a module with texts, or with values that never left the sandbox. */
  call(module: QuickJSHandle, name: string, ...args: readonly (string | QuickJSHandle)[]): string {
    const context = this.#context;
    const handles = args.map((arg) => (typeof arg === 'string' ? context.newString(arg) : arg));
    const result = context
      .getProp(module, name)
      .consume((target) => context.callFunction(target, context.undefined, ...handles));
    for (const handle of handles) handle.dispose();
    return result.error
      ? this.#fail(result.error)
      : result.value.consume((value) => context.getString(value));
  }

  /** Runs what promises have set off until nothing is left to do; false when the time is up before that. */
  finishJobs(): boolean {
    while (!this.#isLate()) {
      if (this.#runJobs() === 0) return true;
    }
    // An async function catches its own interruption: who waits for it may still hear of it.
    this.#deadline = performance.now() + GRACE_MS;
    this.#runJobs();
    return false;
  }

  #runJobs(): number {
    const result = this.#context.runtime.executePendingJobs(JOBS_AT_ONCE);
    return result.error ? this.#fail(result.error) : result.value;
  }

  #fail(error: QuickJSHandle): never {
    this.#deadline = Math.max(this.#deadline, performance.now() + GRACE_MS);
    const context = this.#context;
    const read = (name: string) => {
      const value = context.typeof(error) === 'object' ? context.getProp(error, name) : error.dup();
      return value.consume((text) => context.getString(text));
    };
    // Without the memory for an error it throws null.
    const thrown = context.sameValue(error, context.null)
      ? { message: 'out of memory', stack: '' }
      : { message: read('message'), stack: read('stack') };
    error.dispose();
    throw new SandboxError(thrown);
  }
}
