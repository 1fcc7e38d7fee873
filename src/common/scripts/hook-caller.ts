import { inTime, systemClock } from '../clock.ts';
import { fieldsOf, recordsOf } from '../json.ts';
import { RUNTIME_CLOSED, readFault, ScriptError } from './fault.ts';
import {
  type Hook,
  MAX_EFFECTS,
  MAX_LOGS,
  type RuntimeClient,
  type ScriptContext,
  type StopReason,
} from './records.ts';
import type { ScriptSessionOptions } from './session-types.ts';

/** New console entries wait this long for effects, because one of them may clear the console. */
const EFFECTS_MS = 100;

/** Calls the hooks of a script, and passes on what comes with its answers: console entries and effects. */
export class HookCaller {
  readonly #options: ScriptSessionOptions;
  /** Null until the script has loaded. */
  #client: RuntimeClient | null = null;
  #isClosed = false;
  #lastStep: Promise<unknown> = Promise.resolve();

  constructor(options: ScriptSessionOptions) {
    this.#options = options;
  }

  async load(source: string, context: ScriptContext): Promise<void> {
    const client = await this.#options.runtimeFactory(source, context);
    if (this.#isClosed) client.dispose();
    this.#assertOpen();
    this.#client = client;
  }

  get isClosed(): boolean {
    return this.#isClosed;
  }

  close(): void {
    this.#isClosed = true;
    this.#client?.dispose();
  }

  #assertOpen(): void {
    if (this.#isClosed) throw new ScriptError('stale-run', 'This script run has ended.');
  }

  /** The script uses `bot` and variables instead of hook functions. */
  get usesBot(): boolean {
    return this.#client?.compatibility === true;
  }

  /** Steps that call hooks run one after another, in the order in which they were asked for. */
  inTurn<T>(step: () => Promise<T>): Promise<T> {
    const link = this.#lastStep.then(step);
    this.#lastStep = link.catch(() => {});
    return link;
  }

  /** Resolves when all earlier steps are done. */
  whenIdle(): Promise<void> {
    return this.#lastStep.then(() => {});
  }

  /** Returns the script's answer. Fails if the run was disposed in the meantime. */
  async ask(hook: Hook, ...args: unknown[]): Promise<unknown> {
    const { dryRun, onEffects, onLog } = this.#options;
    const { decision, effects, logs } = await this.#client!.invoke(hook, args);
    this.#assertOpen();
    const carryOut = async () => onEffects?.(effects.slice(0, MAX_EFFECTS));
    const carriedOut = !dryRun && effects.length ? carryOut() : null;
    // A new seed may take hours. The console entries don't wait for it: they may tell why it was wanted.
    if (carriedOut) await inTime(carriedOut, EFFECTS_MS, 'It takes longer.', systemClock).catch(() => {});
    this.#assertOpen();
    for (const entry of logs.slice(0, MAX_LOGS)) onLog?.(entry);
    await carriedOut;
    this.#assertOpen();
    return decision;
  }

  /**
   * Tells the script that its run has ended. `facts` is called when all earlier steps are done, because one of
   * them may still fail. Nobody waits for this call, so its errors are only logged.
   */
  tellEnd(facts: () => [StopReason, ScriptContext]): void {
    if (this.#options.dryRun || !this.#client) return;
    this.inTurn(() => this.ask('stopped', ...facts())).catch((error) => {
      const { code, message, line } = readFault(error);
      if (code === 'stale-run' || code === RUNTIME_CLOSED) return;
      // The console is the only place that shows this error, so the message must name the line.
      this.logFault(error, line ? `Line ${line}: ${message}` : message);
    });
  }

  /** Logs what the script wrote before it failed, and then the error. */
  logFault(error: unknown, message = readFault(error).message): void {
    const { onLog } = this.#options;
    for (const entry of recordsOf(fieldsOf(error).logs).slice(0, MAX_LOGS)) onLog?.(entry);
    onLog?.({ level: 'error', args: [message], line: readFault(error).line });
  }
}
