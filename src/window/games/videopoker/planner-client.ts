import type { Clock } from '../../../common/clock.ts';
import { bestHold, prepare } from './planner.ts';

/** The functions that the game calls in a worker, so that they don't block the window. */
export const PLANNING = { prepare, bestHold } as const;
type Planning = typeof PLANNING;
export type PlanningMethod = keyof Planning;

export interface PlanRequest {
  readonly id: number;
  readonly method: PlanningMethod;
  readonly args: readonly unknown[];
}

export type PlanReply =
  { readonly id: number; readonly result: unknown } | { readonly id: number; readonly error: string };

/** Answers one request. Errors are returned as texts for the player. */
export function answerPlan({ id, method, args }: PlanRequest): PlanReply {
  try {
    if (!Object.hasOwn(PLANNING, method)) throw new Error('Unknown strategy operation.');
    const call = PLANNING[method] as (...args: readonly unknown[]) => unknown;
    return { id, result: call(...args) };
  } catch (error) {
    return { id, error: error instanceof Error ? error.message : 'The planner failed.' };
  }
}

export interface Planner {
  ask<Method extends PlanningMethod>(
    method: Method,
    ...args: Parameters<Planning[Method]>
  ): Promise<ReturnType<Planning[Method]>>;
  end(): void;
}

/** The part of a worker that the planner needs. */
export type PlannerWorker = Pick<Worker, 'postMessage' | 'terminate' | 'onmessage' | 'onerror'>;

const PATIENCE_MS = 30_000;

/** Plans in a worker. If that fails, the window does the same work itself, which blocks it for a moment. */
export function createPlanner(startWorker: () => PlannerWorker, clock: Clock): Planner {
  const waiting = new Map<number, (reply: PlanReply | null) => void>();
  let worker: PlannerWorker | null = null;
  let lastId = 0;

  const end = () => {
    worker?.terminate();
    worker = null;
    for (const settle of [...waiting.values()]) settle(null);
  };
  try {
    worker = startWorker();
    worker.onmessage = ({ data }: MessageEvent<PlanReply>) => waiting.get(data.id)?.(data);
    worker.onerror = (event) => {
      event.preventDefault?.();
      end();
    };
  } catch (error) {
    console.warn('[VORN VideoPoker] No worker:', error);
  }

  const askWorker = (request: PlanRequest) =>
    new Promise<PlanReply | null>((resolve) => {
      const cancel = clock.after(PATIENCE_MS, end);
      waiting.set(request.id, (reply) => {
        cancel();
        waiting.delete(request.id);
        resolve(reply);
      });
      worker!.postMessage(request);
    });

  return {
    end,
    async ask(method, ...args) {
      lastId += 1;
      const request = { id: lastId, method, args };
      const reply = (worker && (await askWorker(request))) || answerPlan(request);
      if ('error' in reply) throw new Error(reply.error);
      return reply.result as never;
    },
  };
}
