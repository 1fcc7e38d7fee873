/*
 * Replaces the page's bridge by a scripted one: requests are answered by functions of the test,
 * and pushed events reach the listeners of their channel.
 */
import type { BridgeReply } from '../../common/bridge.ts';
import type { PageMessages, Pushes, RequestPayload, Requests } from '../../common/messages.ts';
import { Emitter } from '../../common/signal.ts';

type Script = {
  readonly [C in keyof Requests]?: (payload: RequestPayload<C>) => unknown;
};

/** Sets up a `vornMessages` whose answers come from the test. */
export function scriptBridge(script: Script) {
  const asked: { readonly channel: string; readonly payload: unknown }[] = [];
  const pushes = new Emitter<{ readonly channel: string; readonly payload: unknown }>();
  const page = {
    async request(channel: keyof Requests, payload: never) {
      // Recorded before the answer is looked up, so requests that fail for want of one are listed
      // too.
      asked.push({ channel, payload });
      const answer = script[channel];
      if (!answer) throw new Error(`Nobody answers "${channel}".`);
      return answer(payload);
    },
    notify: () => {},
    listen: (wanted: string, listener: (payload: never) => void) =>
      pushes.listen(({ channel, payload }) => channel === wanted && listener(payload as never)),
  };
  // Global, so the latest call wins, and code under test must use the bridge after it.
  globalThis.vornMessages = page as unknown as PageMessages;
  return {
    asked,
    push: <C extends keyof Pushes>(channel: C, payload: Pushes[C]) => pushes.emit({ channel, payload }),
  };
}

/**
 * Builds a JSON reply; `ok` follows the status, so 204 is ok and 304 is not.
 */
export function replyWith(status: number, body = '{}'): BridgeReply {
  const ok = status >= 200 && status < 300;
  return { ok, status, statusText: '', url: '', headers: { 'content-type': 'application/json' }, body };
}
