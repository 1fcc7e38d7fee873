import type { OriginRule } from '../shell.ts';
import type { Session } from './connection.ts';

/**
 * Sends requests that fit a rule with the rule's origin. Without a rule nothing is intercepted: that alone would
 * cost every request of the profile two milliseconds.
 */
export async function replaceOrigins(browser: Session, rules: readonly OriginRule[]): Promise<void> {
  if (!rules.length) return;
  browser.on('Fetch.requestPaused', ({ requestId, request: { url, headers } }) => {
    const rule = rules.find(({ addressPrefix }) => url.startsWith(addressPrefix));
    const kept = Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'origin');
    const wanted =
      rule && [...kept, ['Origin', rule.origin] as const].map(([name, value]) => ({ name, value }));
    // Fails only when the page that asked has gone, and its request with it.
    browser.send('Fetch.continueRequest', { requestId, headers: wanted }).catch(() => {});
  });
  const patterns = rules.map(({ addressPrefix }) => ({
    urlPattern: `${addressPrefix.replace(/[*?\\]/g, '\\$&')}*`,
  }));
  await browser.send('Fetch.enable', { patterns });
}
