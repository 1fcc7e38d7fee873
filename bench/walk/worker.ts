import { serialError } from '../../src/window/code/engine/failure.ts';
import type { LoadedScript } from '../../src/window/code/engine/loaded-script.ts';
import type { RuntimeReply, RuntimeRequest } from '../../src/window/code/engine/protocol.ts';
import { startEngine } from '../../src/window/code/engine/test-engine.ts';
import { answerPlan, type PlanRequest } from '../../src/window/games/videopoker/planner-client.ts';

/** What the engines are working on. They need real time, so the simulated clock waits for them. */
export const loading = new Set<Promise<unknown>>();

/** Replaces our two workers, the script engine and the planner of video poker. It runs in the same thread. */
export class WorkerDouble {
  onmessage: ((event: { readonly data: unknown }) => void) | null = null;
  #script: LoadedScript | undefined;

  postMessage(request: RuntimeRequest | PlanRequest): void {
    const answer = 'op' in request ? this.#play(request) : answerPlan(request);
    const told = Promise.resolve(answer)
      .catch((error) => ({ kind: 'failed', failure: serialError(error) }))
      .then((data) => void setTimeout(() => this.onmessage?.({ data }), 0));
    loading.add(told);
    void told.then(() => loading.delete(told));
  }

  terminate(): void {
    this.onmessage = null;
  }

  async #play(request: RuntimeRequest): Promise<RuntimeReply> {
    if (request.op === 'invoke')
      return { kind: 'answer', answer: this.#script!.invoke(request.hook, request.args) };
    this.#script = await startEngine(request.script.source, request.initialContext);
    this.onmessage?.({ data: { kind: 'loaded' } });
    return { kind: 'ready', compatibility: this.#script.compatibility };
  }
}
