import type { Protocol } from 'devtools-protocol';
import type { OriginRule } from '../shell.ts';
import type { Session } from './connection.ts';

type Headers = Protocol.Fetch.HeaderEntry[];

/**
 * Sends requests that match a rule with the rule's origin, and lets the page read the answers. Without rules,
 * nothing is intercepted, because this alone would cost each request of the profile two milliseconds.
 */
export async function replaceOrigins(browser: Session, rules: readonly OriginRule[]): Promise<void> {
  if (!rules.length) return;

  const goOn = ({ requestId, request, responseStatusCode, ...paused }: Protocol.Fetch.RequestPausedEvent) => {
    if (responseStatusCode) {
      // The answer allows only the rule's origin. With `*`, all pages may read it, unless cookies were sent.
      const responseHeaders = withHeader(paused.responseHeaders ?? [], 'Access-Control-Allow-Origin', '*');
      return browser.send('Fetch.continueResponse', {
        requestId,
        responseCode: responseStatusCode,
        responseHeaders,
      });
    }
    const rule = rules.find(({ addressPrefix }) => request.url.startsWith(addressPrefix));
    if (!rule || paused.responseErrorReason) return browser.send('Fetch.continueRequest', { requestId });
    const headers = Object.entries(request.headers).map(([name, value]) => ({ name, value }));
    const asking = headers.find(({ name }) => isSameName(name, 'Origin'))?.value;
    return browser.send('Fetch.continueRequest', {
      requestId,
      headers: withHeader(headers, 'Origin', rule.origin),
      interceptResponse: asking !== undefined && asking !== rule.origin,
    });
  };
  // Fails only if the page has gone, and its request with it.
  browser.on('Fetch.requestPaused', (paused) => void goOn(paused).catch(() => {}));

  const patterns = rules.map(({ addressPrefix }) => ({
    urlPattern: `${addressPrefix.replace(/[*?\\]/g, '\\$&')}*`,
  }));
  await browser.send('Fetch.enable', { patterns });
}

const isSameName = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();

function withHeader(headers: Headers, name: string, value: string): Headers {
  return [...headers.filter((header) => !isSameName(header.name, name)), { name, value }];
}
