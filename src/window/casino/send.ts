import { type BridgeReply, neverLeft, wasHeldBack } from '../../common/bridge.ts';
import { stakeRequestNotSent, wasNotSent } from '../../common/fate.ts';
import { fieldsOf, readJson, textOf } from '../../common/json.ts';
import type { SeedHold } from '../../common/seeds.ts';
import type { RequestHooks, StakeRequestInit } from './request-hooks.ts';
import { traffic } from './traffic.ts';

type Send = (more: { readonly seed?: SeedHold; readonly letGoAt: number }) => Promise<BridgeReply>;

/** The differences between `stakeFetch` and `sendGraphql`. */
export interface Front {
  /** Reads the final request and returns the function that sends it. */
  readonly prepare: (url: string, init: StakeRequestInit) => Send;
  /** The error message if a hook forbids the request. */
  readonly vetoText: string;
}

export interface Delivery {
  readonly reply: BridgeReply;
  readonly sent: string | undefined;
  /** Returns the body of the answer. The script host gets it first. */
  readonly readText: () => Promise<string>;
}

export const ABORTED = 'The operation was aborted.';

/**
 * Sends a request to the casino past all hooks. The hooks and the caller learn what became of it: it was
 * answered, it was not sent (the error is marked), or, after any other error, nobody knows.
 */
export async function sendThroughHooks(
  { prepare, vetoText }: Front,
  url: string,
  given: StakeRequestInit,
): Promise<Delivery> {
  const {
    VornGameCode: code,
    VornChallengesGame: challenge,
    VornSeedActivity: seed,
  }: RequestHooks = globalThis;

  // The script may change the request. All later steps see the changed one.
  const ticket = await code?.beforeRequest(url, given);
  const init = ticket?.options ?? given;
  const send = prepare(url, init);
  const { signal } = init;

  const codeToken = ticket?.token ?? null;
  const challengeToken = challenge?.beforeRequest?.(url, init) ?? null;

  const failed = (error: unknown) => {
    const info = wasNotSent(error) ? ({ sent: false, isForLater: wasHeldBack(error) } as const) : undefined;
    challenge?.onFailure?.(challengeToken, error, info && { ...info, requestNotSent: true });
    code?.onFailure(codeToken, error, info);
    return error;
  };

  let hold: SeedHold | null = null;
  try {
    if (signal?.aborted) throw abortError(ABORTED);
    hold = seed?.beforeRequest(url, init) ?? null;
    const isForbidden =
      seed?.canDispatch(hold) === false ||
      code?.isSubmissionAllowed?.(codeToken) === false ||
      challenge?.isSubmissionAllowed?.(challengeToken) === false;
    if (isForbidden) throw abortError(vetoText);
  } catch (refusal) {
    throw failed(stakeRequestNotSent(refusal));
  }

  const exchange = async () => {
    try {
      const reply = await send({ ...(hold && { seed: hold }), letGoAt: Date.now() });
      if (hold) traffic.pass(reply.heldMs ?? 0);
      const unsent = stakeUnsentResponseError(reply);
      if (unsent) throw unsent;
      challenge?.observe?.(challengeToken, reply.body, { ok: reply.ok, status: reply.status });
      return reply;
    } catch (error) {
      // The bet is dropped, not kept for later. The game makes a new one from the current controls.
      if (hold && wasHeldBack(error)) traffic.turnBack(fieldsOf(error).code);
      throw failed(neverLeft(error) ? stakeRequestNotSent(error) : error);
    }
  };

  // The caller may stop waiting. But scripts and challenges need the real outcome of their requests.
  const isFollowed = codeToken !== null || challengeToken !== null;
  const reply = await (signal && !isFollowed ? unlessAborted(exchange(), signal) : exchange());

  let isCodeTold = false;
  return {
    reply,
    sent: init.body,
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

/** The request goes on after an abort, and the hooks still learn its outcome. */
function unlessAborted<T>(exchange: Promise<T>, signal: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    const abort = () => reject(abortError(ABORTED));
    signal.addEventListener('abort', abort, { once: true });
    exchange.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort));
  });
}

/** For crash and slide, a reply says why the bet was not sent. */
function stakeUnsentResponseError({ requestNotSent, body }: BridgeReply): Error | null {
  if (requestNotSent !== true) return null;
  return stakeRequestNotSent(textOf(fieldsOf(readJson(body)).error));
}
