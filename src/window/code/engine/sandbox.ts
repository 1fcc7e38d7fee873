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

/** The memory is enough for about 70,000 stored results. A script has no time to fill twice as much. */
export const LIMITS: Limits = { milliseconds: 1500, memoryPages: 1024, stackBytes: 128 * 1024 };

export class SandboxError extends Error implements Thrown {
  constructor({ message, stack }: Thrown) {
    super(message);
    this.stack = stack;
  }

  declare readonly stack: string;
}

const FIRST_PAGES = 256;
const JOBS_AT_ONCE = 100;
/** Extra time after the time limit, to read an error. */
const GRACE_MS = 200;

/** A separate engine for code that can't be trusted. Only texts go in and out. */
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
    // The engine's own memory limit doesn't count everything. This one can't be exceeded.
    const wasmMemory = new WebAssembly.Memory({ initial: FIRST_PAGES, maximum: limits.memoryPages });
    const module = await newQuickJSWASMModuleFromVariant(newVariant(variant, { wasmBinary, wasmMemory }));
    return new Sandbox(module.newContext(), limits);
  }

  #isLate(): boolean {
    return performance.now() > this.#deadline;
  }

  /** Gives the code its full time again. */
  restartTime(): void {
    this.#deadline = performance.now() + this.limits.milliseconds;
  }

  evaluate(source: string, filename: string, type: 'global' | 'module' = 'global'): QuickJSHandle {
    const result = this.#context.evalCode(source, filename, { type });
    return result.error ? this.#fail(result.error) : result.value;
  }

  /** Calls a function of a module. The arguments are texts, or values from inside the sandbox. */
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

  /** Runs all jobs that promises have started. False: the time was up before the end. */
  finishJobs(): boolean {
    while (!this.#isLate()) {
      if (this.#runJobs() === 0) return true;
    }
    // An interrupted async function only rejects its promise. In the extra time, the error can be reported.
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
    // If no memory is left for an error, the engine throws null.
    const thrown = context.sameValue(error, context.null)
      ? { message: 'out of memory', stack: '' }
      : { message: read('message'), stack: read('stack') };
    error.dispose();
    throw new SandboxError(thrown);
  }
}
