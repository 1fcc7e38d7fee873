/*
 * The public channel in which the casino announces its challenges. Clients read it as a page or as a stream.
 *
 *   simulator.channel.publish('Stake Vizirivar Challenge begins in 30 minutes! Min bet $0.10');
 *   simulator.channel.edit(id, 'Game 1: Dice ...');
 *   simulator.channel.refuse(503, { 'retry-after': '2' });    until simulator.channel.refuse(null)
 */
import { randomUUID } from 'node:crypto';
import type { ServerResponse } from 'node:http';
import type { Http2ServerResponse } from 'node:http2';

type Response = ServerResponse | Http2ServerResponse;

interface Post {
  readonly id: string;
  readonly text: string;
  readonly publishedAt: string;
}

export interface Channel {
  readonly name: string;
  /** The path of the channel's page, without the channel's name. `events`: the path of the event stream. */
  readonly pages: string;
  readonly events: string;
  /** Returns the id of the message. */
  publish(text: string, minutesAgo?: number): string;
  edit(id: string, text: string): void;
  /** Answers all requests with this status, and ends open streams. Null: answers normally again. */
  refuse(status: number | null, headers?: Readonly<Record<string, string>>): void;
  /** Answers the request and returns true if it is for the channel. */
  answer(path: string, response: Response): boolean;
  close(): void;
}

const HEARTBEAT_MS = 1000;
const PAGES = '/s/';
const EVENTS = '/challenge-events';

export function openChannel(name = 'PracticeChallenges'): Channel {
  const instanceId = randomUUID();
  // The open event streams. While a refusal stands there are none: it ends the open ones, and new
  // requests are turned away.
  const streams = new Set<Response>();
  let posts: readonly Post[] = [];
  let lastId = 100;
  let seq = 0;
  let revision = 0;
  let refusal: { readonly status: number; readonly headers: Readonly<Record<string, string>> } | null = null;

  // `seq` rises with each packet and is shared by all streams, so with two clients one change may
  // send 7 to the first and 8 to the second. `revision` rises only when the posts are changed, and
  // is the same in both.
  const packet = (content: object = {}) => {
    const now = new Date().toISOString();
    const head = { protocolVersion: 1, source: 'official', channel: name, instanceId };
    return { ...head, seq: ++seq, revision, serverNow: now, fetchedAt: now, error: null, ...content };
  };
  const send = (stream: Response, type: string, data: object) =>
    (stream as ServerResponse).write(`event: ${type}\ndata: ${JSON.stringify(data)}\n\n`);
  const snapshot = () => packet({ messages: posts.map((post) => ({ ...post, channel: name })) });
  // All changes of the posts pass through here, so that the revision and the streams stay in step
  // with them.
  const change = (next: readonly Post[]) => {
    // Only the newest 200 posts are kept. Older ones vanish from the page and from later
    // snapshots.
    posts = next.slice(-200);
    revision += 1;
    for (const stream of streams) send(stream, 'snapshot', snapshot());
  };
  const heartbeat = setInterval(() => {
    for (const stream of streams) send(stream, 'heartbeat', packet());
  }, HEARTBEAT_MS);
  // Without this, the timer alone would keep the process running.
  heartbeat.unref();
  const endStreams = () => {
    for (const stream of streams) stream.end();
    streams.clear();
  };

  return {
    name,
    pages: PAGES,
    events: EVENTS,
    publish(text, minutesAgo = 0) {
      const id = String(++lastId);
      const publishedAt = new Date(Date.now() - minutesAgo * 60_000).toISOString();
      change([...posts, { id, text, publishedAt }]);
      return id;
    },
    edit(id, text) {
      // An unknown or dropped id changes no text, but it still raises the revision and sends a
      // snapshot.
      change(posts.map((post) => (post.id === id ? { ...post, text } : post)));
    },
    refuse(status, headers = {}) {
      refusal = status === null ? null : { status, headers };
      // Clients with an open stream must notice the refusal too, so they are cut off and meet the
      // status when they reconnect. Posts can still be published meanwhile, and show once the
      // refusal is lifted.
      if (refusal) endStreams();
    },
    answer(path, response) {
      const isEvents = path === EVENTS;
      // The event path must match exactly, while the channel's name in the page path may be in any
      // case. False leaves the request to the caller, with the response untouched.
      if (!isEvents && path.toLowerCase() !== `${PAGES}${name}`.toLowerCase()) return false;
      const head = (status: number, headers: object) =>
        (response as ServerResponse).writeHead(status, headers as Record<string, string>);
      if (refusal) {
        head(refusal.status, refusal.headers);
        response.end();
      } else if (isEvents) {
        head(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-cache' });
        streams.add(response);
        // A client that leaves is dropped, or later packets would be written to a closed response.
        response.on('close', () => streams.delete(response));
        // A new client gets the full state at once and need not wait for the next change.
        send(response, 'snapshot', snapshot());
      } else {
        head(200, { 'content-type': 'text/html; charset=utf-8' });
        response.end(drawPage(name, posts));
      }
      return true;
    },
    close() {
      // The timer is stopped before the streams end, so no heartbeat follows.
      clearInterval(heartbeat);
      endStreams();
    },
  };
}

function drawPage(name: string, posts: readonly Post[]): string {
  // Escaping comes before the line breaks, because their tags would otherwise be escaped as well.
  // A less-than sign becomes the numeric reference 60.
  const asHtml = (text: string) =>
    text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`).replaceAll('\n', '<br/>');
  const messages = posts.map(
    ({ id, text, publishedAt }) => `<div class="tgme_widget_message_wrap js-widget_message_wrap">
<div class="tgme_widget_message text_not_supported_wrap js-widget_message" data-post="${name}/${id}">
<div class="tgme_widget_message_bubble"><div class="tgme_widget_message_text js-message_text" dir="auto">${asHtml(text)}</div>
<div class="tgme_widget_message_footer"><a class="tgme_widget_message_date"><time datetime="${publishedAt.slice(0, 19)}+00:00" class="time">now</time></a></div>
</div></div></div>`,
  );
  return `<!DOCTYPE html><html><head><title>${name}</title><script>var page = "<div>";</script></head><body>
<div class="tgme_channel_info"><span>${name}</span></div>
<main class="tgme_main"><section class="tgme_channel_history js-message_history">${messages.join('\n')}</section></main>
</body></html>`;
}
