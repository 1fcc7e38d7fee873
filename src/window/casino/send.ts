import { type BridgeReply, REQUEST_NOT_SENT } from '../../common/bridge.ts';
import { stakeRequestNotSent, wasNotSent } from '../../common/fate.ts';
import type { RequestHooks, RequestToken, StakeRequestInit } from './request-hooks.ts';

/** In what the two request functions differ on the same road. */
export interface Front {
  /** Reads the request as it is to go out and gives the step that sends it. */
  readonly prepare: (url: string, init: StakeRequestInit) => () => Promise<BridgeReply>;
  /** What the caller reads when a hook forbids the request. */
  readonly vetoText: string;
  /** Who hears first when a request fails on its way. */
  readonly failureOrder: readonly Hook[];
}

export interface Delivery {
  readonly reply: BridgeReply;
  /** Gives the body; the script host hears of the reply before its first reader does. */
  readonly readText: () => Promise<string>;
}

type Hook = 'seed' | 'challenge' | 'code';

export const ABORTED = 'The operation was aborted.';

/**
 * The one road of a casino request, in the order of its steps. Every hook and the caller learn what became of
 * it: it was not sent (the error is marked), it was answered, or, after any other failure, nobody can tell.
 */
export async function sendThroughHooks(
  { prepare, vetoText, failureOrder }: Front,
  url: string,
  given: StakeRequestInit,
): Promise<Delivery> {
  const {
    VornGameCode: code,
    VornChallengesGame: challenge,
    VornSeedActivity: seed,
  }: RequestHooks = globalThis;

  // A script may rewrite the request; from here on everybody sees what it has made of it.
  const ticket = await code?.beforeRequest(url, given);
  const init = ticket?.options ?? given;
  const send = prepare(url, init);
  const { signal } = init;

  const codeToken = ticket?.token ?? null;
  const challengeToken = challenge?.beforeRequest?.(url, init) ?? null;
  let seedToken: RequestToken = null;

  const tellFailure = {
    seed: (error: unknown, info?: { sent: false }) => seed?.onFailure?.(seedToken, error, info),
    challenge: (error: unknown, info?: { sent: false }) =>
      void challenge?.onFailure?.(challengeToken, error, info && { ...info, requestNotSent: true }),
    code: (error: unknown, info?: { sent: false }) => void code?.onFailure(codeToken, error, info),
  };
  const failed = async (error: unknown, order: readonly Hook[]) => {
    const info = wasNotSent(error) ? ({ sent: false } as const) : undefined;
    for (const hook of order) await tellFailure[hook](error, info);
    return error;
  };

  if (signal?.aborted) throw await failed(stakeRequestNotSent(abortError(ABORTED)), ['challenge', 'code']);

  try {
    seedToken = (await seed?.beforeRequest?.(url, init)) ?? null;
  } catch (refusal) {
    throw await failed(stakeRequestNotSent(refusal), ['challenge', 'code']);
  }

  const isForbidden =
    signal?.aborted ||
    seed?.canDispatch?.(seedToken) === false ||
    code?.isSubmissionAllowed?.(codeToken) === false ||
    challenge?.isSubmissionAllowed?.(challengeToken) === false;
  if (isForbidden) {
    throw await failed(stakeRequestNotSent(abortError(vetoText)), ['seed', 'challenge', 'code']);
  }

  const exchange = async () => {
    try {
      const reply = await send();
      const unsent = stakeUnsentResponseError(reply);
      if (unsent) throw unsent;
      const observation = { ok: reply.ok, status: reply.status };
      await seed?.observe?.(reply.body, { ...observation, token: seedToken }).catch(() => {});
      challenge?.observe?.(challengeToken, reply.body, observation);
      return reply;
    } catch (error) {
      const neverLeft = error instanceof Error && 'code' in error && error.code === REQUEST_NOT_SENT;
      throw await failed(neverLeft ? stakeRequestNotSent(error) : error, failureOrder);
    }
  };

  // A caller may stop waiting, but not for a request that a run follows: the run needs the real outcome.
  const isFollowed = codeToken !== null || challengeToken !== null;
  const reply = await (signal && !isFollowed ? unlessAborted(exchange(), signal) : exchange());

  let isCodeTold = false;
  return {
    reply,
    readText: async () => {
      if (!isCodeTold) {
        isCodeTold = true;
        await code?.onResponse(codeToken, reply.body, { ok: reply.ok, status: reply.status });
      }
      return reply.body;
    },
  };
}

function abortError(message: string): Error {
  return new DOMException(message, 'AbortError');
}

/** The exchange goes on after an abort, and its hooks still hear how it ended. */
function unlessAborted<T>(exchange: Promise<T>, signal: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    const abort = () => reject(abortError(ABORTED));
    signal.addEventListener('abort', abort, { once: true });
    exchange.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort));
  });
}

function stakeUnsentResponseError({ requestNotSent, requestGame }: BridgeReply): Error | null {
  if (requestNotSent !== true) return null;
  const game = requestGame === 'Slide' ? 'Slide' : 'Crash';
  return stakeRequestNotSent(`${game} could not reach the casino. No bet was sent.`);
}
