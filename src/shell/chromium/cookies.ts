import type { Protocol } from 'devtools-protocol';
import type { Cookies } from '../shell.ts';
import type { Session } from './connection.ts';

/** The cookies of the profile, whatever page is open. */
export function profileCookies(browser: Session): Cookies {
  const find = async (url: string) => {
    const { hostname, pathname, protocol } = new URL(url);
    const { cookies } = await browser.send('Storage.getCookies');
    const isBelow = (domain: string) => `.${hostname}`.endsWith(domain);
    return cookies.filter(
      ({ domain, path, secure, partitionKey }) =>
        (domain === hostname || (domain.startsWith('.') && isBelow(domain))) &&
        // A site may have another one of the name for its pages within those of other sites.
        (!partitionKey || isBelow(`.${new URL(partitionKey.topLevelSite).hostname}`)) &&
        (pathname === path || pathname.startsWith(path.endsWith('/') ? path : `${path}/`)) &&
        (!secure || protocol === 'https:'),
    );
  };
  return {
    async read(url) {
      return (await find(url)).map(({ name, value }) => ({ name, value }));
    },
    async write(url, { name, value }) {
      const secure = new URL(url).protocol === 'https:';
      // Beside one of the same name that holds for the whole domain, a second one would leave the choice to the site.
      const present = (await find(url)).filter((cookie) => cookie.name === name);
      if (present.some((cookie) => cookie.value === value)) return;
      const cookies: Protocol.Network.CookieParam[] = present.length
        ? present.map((cookie) => renew(cookie, url, value))
        : [{ name, value, url, path: '/', secure }];
      await browser.send('Storage.setCookies', { cookies });
    },
  };
}

function renew(cookie: Protocol.Network.Cookie, url: string, value: string): Protocol.Network.CookieParam {
  const { name, domain, path, secure, httpOnly, sameSite, session, expires, partitionKey } = cookie;
  return {
    ...{ name, value, url, path, secure, httpOnly, sameSite, partitionKey },
    ...(domain.startsWith('.') ? { domain } : {}),
    ...(session ? {} : { expires }),
  };
}
