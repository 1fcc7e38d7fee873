import { messageOf } from '../../common/errors.ts';
import { type Fields, recordsOf } from '../../common/json.ts';
import { type MessageReceiver, PAGES_ORIGIN, type ShellWindow } from '../shell.ts';
import { type BindingCall, type ExecutionContext, KEEP_PACE, type Page } from './page.ts';

/** What a page receives: the reply to one of its requests, or a push. */
type Delivery =
  | { readonly id: number; readonly value?: unknown }
  | { readonly id: number; readonly error: { readonly message: string; readonly code?: unknown } }
  | { readonly channel: string; readonly payload?: unknown };

const POST = 'vornPost';
export const DELIVERY_EVENT = 'vorn-delivery';

/** Publishes `vornMessages` in our own pages, and removes the underlying binding from all pages. */
const PAGE_SCRIPT = `(() => {
  const post = globalThis.${POST};
  delete globalThis.${POST};
  if (location.origin !== '${PAGES_ORIGIN}' || window !== top) return;

  ${KEEP_PACE}
  let lastId = 0;
  const requests = new Map();
  // Messages of the same task are sent together.
  const said = [];
  const say = (message) => {
    if (said.push(JSON.stringify(message)) === 1) queueMicrotask(() => post('[' + said.splice(0) + ']'));
  };
  const listeners = new Map();

  const settle = ({ id, value, error }) => {
    const request = requests.get(id);
    requests.delete(id);
    if (error) request?.reject(Object.assign(new Error(error.message), 'code' in error && { code: error.code }));
    else request?.resolve(value);
  };
  const push = ({ channel, payload }) => {
    for (const { listener } of [...(listeners.get(channel) ?? [])]) {
      try {
        listener(payload);
      } catch (error) {
        reportError(error);
      }
    }
  };
  addEventListener('${DELIVERY_EVENT}', (event) => {
    event.stopImmediatePropagation();
    for (const delivery of JSON.parse(event.detail)) {
      if ('id' in delivery) settle(delivery);
      else push(delivery);
    }
  });

  const vornMessages = Object.freeze({
    request: (channel, payload) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        say({ id, channel, payload });
        requests.set(id, { resolve, reject });
      }),
    notify: (channel, payload) => say({ channel, payload }),
    listen: (channel, listener) => {
      const entry = { listener };
      if (!listeners.has(channel)) listeners.set(channel, new Set());
      listeners.get(channel).add(entry);
      return () => void listeners.get(channel).delete(entry);
    },
  });
  Object.defineProperty(window, 'vornMessages', { value: vornMessages, enumerable: true });
})()`;

export const PAGE_BINDING = { name: POST, script: PAGE_SCRIPT };

const HAND_OVER = `(text) => dispatchEvent(new CustomEvent('${DELIVERY_EVENT}', { detail: text }))`;

export function deliver(page: Page, deliveries: readonly Delivery[], context?: ExecutionContext): void {
  page.tell(HAND_OVER, JSON.stringify(deliveries), context);
}

/** A window that sends messages, with the page that gets the replies. */
type Posting = ShellWindow & { readonly page: Page };

/** Passes each message of a page to the receiver. */
export function hear(window: Posting, { text, ...from }: BindingCall, receive: MessageReceiver): void {
  const posted: unknown = JSON.parse(text);
  for (const message of recordsOf(posted)) void answer(window, message, from, receive);
}

/** Sends a reply if the message is a request. A request has an id, a notice has none. */
async function answer(
  window: Posting,
  { id, channel, payload }: Fields,
  { context, isTopFrame, documentUrl }: Omit<BindingCall, 'text'>,
  receive: MessageReceiver,
): Promise<void> {
  if (typeof channel !== 'string') return;
  const sender = { window, url: documentUrl, isTopFrame };
  if (typeof id !== 'number') {
    receive(sender, { kind: 'notice', channel, payload });
    return;
  }
  let reply: Delivery;
  try {
    reply = { id, value: await receive(sender, { kind: 'request', channel, payload }) };
  } catch (error) {
    reply = { id, error: describe(error) };
  }
  deliver(window.page, [reply], context);
}

function describe(error: unknown): { message: string; code?: unknown } {
  const { code } = Object(error) as { code?: unknown };
  return { message: messageOf(error), code };
}
