import type { HeaderRewriter } from '../shell/shell.ts';
import { type CasinoAuthorization, isCasinoAddress } from './auth.ts';
import { mergeCookieHeaders } from './cookie-header.ts';
import type { Settings } from './settings.ts';

/**
 * Sends the requests of the hidden casino page with the player's login. A window of the casino's own site
 * keeps to what it has itself: there the player may sign in anew, and another site must not act in his name.
 */
export function casinoHeaders(
  authorization: CasinoAuthorization,
  { mirrors, gameProviders }: Pick<Settings, 'mirrors' | 'gameProviders'>,
): HeaderRewriter {
  return ({ url, headers, isFromHiddenPage }) => {
    const provider = gameProviders.find(({ addressPrefix }) => url.startsWith(addressPrefix));
    if (provider) return { ...headers, origin: provider.origin };
    const { context } = authorization;
    if (!isFromHiddenPage || !context || !isCasinoAddress(url, context, mirrors)) return headers;

    const { origin, accessToken, userAgent } = context;
    const cookies = authorization.cookiesFor(url);
    const sent: Record<string, string> = { ...headers, origin, referer: `${origin}/` };
    if (userAgent) sent['user-agent'] = userAgent;
    if (accessToken) sent['x-access-token'] = headers['x-access-token'] || accessToken;
    if (cookies) sent.cookie = mergeCookieHeaders(headers.cookie, cookies);
    return sent;
  };
}
