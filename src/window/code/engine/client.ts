import { type Clock, systemClock } from '../../../common/clock.ts';
import { RUNTIME_CLOSED, ScriptError } from '../../../common/scripts/fault.ts';
import type { RuntimeClient, ScriptContext } from '../../../common/scripts/records.ts';
import type { Script } from './failure.ts';
import type { RuntimeReply, RuntimeRequest } from './protocol.ts';

export type ScriptWorker = Pick<Worker, 'postMessage' | 'terminate' | 'onmessage' | 'onerror'>;

const startScriptWorker = (): ScriptWorker => new Worker('/script.worker.js', { type: 'module' });

const LOADING_MS = 15_000;
/**
 * The engine itself ends a script that takes too long, but can't interrupt a single long operation. This
 * limit does. It is higher, because a busy computer may delay a harmless script for seconds.
 */
const PATIENCE_MS = 4000;
const STEP_MS = 100;

/** Starts a script in its own worker. The page goes on even if the script hangs or crashes. */
export async function startScript(
  script: Script,
  initialContext: ScriptContext,
  startWorker = startScriptWorker,
  clock: Clock = systemClock,
): Promise<RuntimeClient> {
  const worker = startWorker();
  let isClosed = false;
  let settle: ((reply: RuntimeReply | ScriptError) => void) | null = null;
  let stopWaiting = () => {};

  function close(reason: ScriptError): void {
    isClosed = true;
    worker.terminate();
    settle?.(reason);
  }

  /** Counts in short steps: a busy computer delays page and script alike, so the script gets more time. */
  function wait(ms: number, reason: ScriptError): void {
    stopWaiting();
    stopWaiting = clock.after(STEP_MS, () => (ms > STEP_MS ? wait(ms - STEP_MS, reason) : close(reason)));
  }

  const unloaded = new ScriptError('engine-missing', 'The packaged script engine could not be loaded.');
  const silent = new ScriptError(
    'script-timeout',
    `The script did not answer for ${PATIENCE_MS / 1000} seconds and was ended.`,
  );
  const ended = new ScriptError(RUNTIME_CLOSED, 'This script has ended.');
  let crashed = unloaded;

  worker.onerror = (event) => {
    event.preventDefault?.();
    close(crashed);
  };
  worker.onmessage = ({ data }: MessageEvent<RuntimeReply>) => {
    if (data.kind !== 'loaded') return settle?.(data);
    crashed = new ScriptError('engine-failed', 'The script engine has failed.');
    wait(PATIENCE_MS, silent);
  };

  async function ask(
    request: RuntimeRequest,
    patienceMs: number,
    ifSilent: ScriptError,
  ): Promise<RuntimeReply> {
    if (isClosed) throw ended;
    const reply = await new Promise<RuntimeReply | ScriptError>((resolve) => {
      settle = resolve;
      wait(patienceMs, ifSilent);
      worker.postMessage(request);
    });
    settle = null;
    stopWaiting();
    if (reply instanceof ScriptError) throw reply;
    if (reply.kind !== 'failed') return reply;
    const { code, message, line, recoverable, logs } = reply.failure;
    const error = new ScriptError(code, message, line, logs);
    if (!recoverable) close(error);
    throw error;
  }

  try {
    const reply = await ask({ op: 'create', script, initialContext }, LOADING_MS, unloaded);
    return {
      compatibility: reply.kind === 'ready' && reply.compatibility,
      dispose: () => close(ended),
      async invoke(hook, args) {
        const answer = await ask({ op: 'invoke', hook, args }, PATIENCE_MS, silent);
        if (answer.kind !== 'answer') throw ended;
        return answer.answer;
      },
    };
  } catch (error) {
    close(ended);
    throw error;
  }
}
