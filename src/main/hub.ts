import { own } from '../common/json.ts';
import {
  type Notices,
  type Pushes,
  type RequestPayload,
  type RequestReply,
  type Requests,
  SENDERS,
} from '../common/messages.ts';
import { type PageMessage, pageAddress, type Sender, type Shell, type ShellWindow } from '../shell/shell.ts';

type Handler = (payload: unknown, from: ShellWindow) => unknown;

/** Receives the messages of our pages. Each part of the main process answers its own channels here. */
export class Hub {
  readonly #handlers = new Map<string, Handler>();
  readonly #ourWindows: () => readonly ShellWindow[];

  constructor(shell: Pick<Shell, 'receiveMessages'>, ourWindows: () => readonly ShellWindow[]) {
    this.#ourWindows = ourWindows;
    shell.receiveMessages((sender, message) => this.#receive(sender, message));
  }

  /** The result is the reply. If the handler throws, the request fails with the same message and `code`. */
  answer<C extends keyof Requests>(
    channel: C,
    handler: (payload: RequestPayload<C>, from: ShellWindow) => RequestReply<C> | Promise<RequestReply<C>>,
  ): void {
    this.#handlers.set(`request ${channel}`, handler as Handler);
  }

  hear<C extends keyof Notices>(channel: C, handler: (payload: Notices[C], from: ShellWindow) => void): void {
    this.#handlers.set(`notice ${channel}`, handler as Handler);
  }

  #receive(sender: Sender, message: PageMessage): unknown {
    if (message.kind === 'request') return this.#handle(sender, message);
    try {
      return this.#handle(sender, message);
    } catch (error) {
      // Nobody waits for a notice, so its failure is only logged.
      console.error(`[VORN HUB] ${message.channel}:`, error);
    }
  }

  #handle(sender: Sender, { kind, channel, payload }: PageMessage): unknown {
    if (!maySend(sender, channel, this.#ourWindows())) {
      throw new Error(`This page may not send "${channel}".`);
    }
    const handler = this.#handlers.get(`${kind} ${channel}`);
    if (!handler) throw new Error(`Nobody answers "${channel}".`);
    return handler(payload, sender.window);
  }
}

/** The only check of a sender. The top frame of each of our windows may use the channels of its page. */
function maySend(sender: Sender, channel: string, ourWindows: readonly ShellWindow[]): boolean {
  if (!sender.isTopFrame || sender.window.isClosed || !ourWindows.includes(sender.window)) return false;
  const address = sender.url.replace(/[?#].*$/s, '');
  return (own(SENDERS, channel) ?? []).some((page) => address === pageAddress(page));
}

export function push<C extends keyof Pushes>(
  window: ShellWindow,
  channel: C,
  ...payloads: readonly Pushes[C][]
): void {
  if (!window.isClosed) window.send(channel, ...payloads);
}
