import type { Protocol } from 'devtools-protocol';
import { type HeaderRewriter, PAGES_ORIGIN } from '../shell.ts';
import type { Session } from './connection.ts';
import { type Answer, answerOwnPage } from './own-pages.ts';

type Paused = Protocol.Fetch.RequestPausedEvent;

export interface Road {
  readonly pagesFolder: string;
  /** Where a request for this address of ours is sent on to, if anywhere. */
  readonly redirect: (url: string) => string | undefined;
  readonly rewrite: HeaderRewriter;
  /** The top frames of the hidden pages. */
  readonly hiddenFrames: ReadonlySet<string>;
}

/**
 * Stands between the profile and the network: requests for our own pages are answered here, every other one
 * goes on with the headers that the rewriter gives it.
 */
export async function watchRequests(browser: Session, road: Road): Promise<void> {
  browser.on('Fetch.requestPaused', (paused) => {
    const isOurs = paused.request.url.startsWith(`${PAGES_ORIGIN}/`);
    (isOurs ? answer(browser, road, paused) : sendOn(browser, road, paused))
      // A request that nobody decides about would wait for ever.
      .catch(() => browser.send('Fetch.failRequest', { requestId: paused.requestId, errorReason: 'Failed' }))
      // The page that asked has gone, and its request with it.
      .catch(() => {});
  });
  await browser.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] });
}

async function answer(browser: Session, road: Road, { requestId, request }: Paused): Promise<void> {
  const location = road.redirect(request.url);
  const { status, headers, body }: Answer = location
    ? { status: 302, headers: { Location: location } }
    : await answerOwnPage(road.pagesFolder, request.url);
  await browser.send('Fetch.fulfillRequest', {
    requestId,
    responseCode: status,
    responseHeaders: headerList(headers),
    body: body?.toString('base64'),
  });
}

async function sendOn(browser: Session, road: Road, { requestId, request, frameId }: Paused): Promise<void> {
  const headers = Object.fromEntries(
    Object.entries(request.headers).map(([name, value]) => [name.toLowerCase(), value]),
  );
  const isFromHiddenPage = road.hiddenFrames.has(frameId);
  const wanted = road.rewrite({ url: request.url, headers, isFromHiddenPage });
  await browser.send('Fetch.continueRequest', {
    requestId,
    headers: wanted === headers ? undefined : headerList(wanted),
  });
}

function headerList(headers: Readonly<Record<string, string>>): { name: string; value: string }[] {
  return Object.entries(headers).map(([name, value]) => ({ name, value }));
}
