import { type BridgeReply, neverLeft, wasHeldBack } from '../../common/bridge.ts';
import { stakeRequestNotSent, wasNotSent } from '../../common/fate.ts';
import { fieldsOf } from '../../common/json.ts';
import type { SeedHold } from '../../common/seeds.ts';
import type { RequestHooks, StakeRequestInit } from './request-hooks.ts';
import { traffic } from './traffic.ts';

/** Sends the request with what it carries along. */
type Send = (more: { readonly seed?: SeedHold; readonly letGoAt: number }) => Promise<BridgeReply>;

/** In what the two request functions differ on the same road. */
export interface Front {
  /** Reads the request as it is to go out and gives the step that sends it. */
  readonly prepare: (url: string, init: StakeRequestInit) => Send;
  /** What the caller reads when a hook forbids the request. */
  readonly vetoText: string;
}

export interface Delivery {
  readonly reply: BridgeReply;
  /** The body that went out, whatever a script has made of it. */
  readonly sent: string | undefined;
  /** Gives the body; the script host hears of the reply before its first reader does. */
  readonly readText: () => Promise<string>;
}

export const ABORTED = 'The operation was aborted.';

/**
 * The one road of a casino request, in the order of its steps. Every hook and the caller learn what became of
 * it: it was not sent (the error is marked), it was answered, or, after any other failure, nobody can tell.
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

  // A script may rewrite the request; from here on everybody sees what it has made of it.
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
      // Nothing waits ready-made: its game makes another bet, of what its player wants by then.
      if (hold && wasHeldBack(error)) traffic.turnBack(fieldsOf(error).code);
      throw failed(neverLeft(error) ? stakeRequestNotSent(error) : error);
    }
  };

  // A caller may stop waiting, but not for a request that a run follows: the run needs the real outcome.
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
