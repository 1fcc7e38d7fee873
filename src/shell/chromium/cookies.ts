import type { Protocol } from 'devtools-protocol';
import type { Cookies } from '../shell.ts';
import type { Session } from './connection.ts';

/** Only we write this cookie, and no site gets it. If it is missing, the session cookies were lost. */
const MARK = { name: 'kept', value: '1', url: 'https://profile.invalid/' };

/**
 * Reads and writes the cookies of the profile. If the browser's network process crashes, the session cookies
 * are lost without any notice, and the player would be signed out. So they are written again.
 */
export function profileCookies(browser: Session): Cookies {
  let known: readonly Protocol.Network.Cookie[] = [];

  /** Returns all cookies. If the browser has lost some, writes them again first. */
  const list = async () => {
    const { cookies } = await browser.sendAgain('Storage.getCookies');
    if (cookies.some(({ name, domain }) => name === MARK.name && MARK.url.includes(domain))) {
      known = cookies;
    } else {
      const isThere = (lost: Protocol.Network.Cookie) => cookies.some((cookie) => isSame(cookie, lost));
      const lost = known.filter((cookie) => !isThere(cookie));
      known = [...cookies, ...lost];
      const again = lost.map((cookie) => renew(cookie, `https://${cookie.domain.replace(/^\./, '')}/`));
      // Cookies are sent one by one. If the browser refuses one, the others are still written.
      const write = (cookie: Protocol.Network.CookieParam) =>
        browser.sendAgain('Storage.setCookies', { cookies: [cookie] });
      await Promise.allSettled([...again, MARK].map(write));
    }
    return known;
  };
  const find = async (url: string) => {
    const { hostname, pathname, protocol } = new URL(url);
    const cookies = await list();
    const isBelow = (domain: string) => `.${hostname}`.endsWith(domain);
    return cookies.filter(
      ({ domain, path, secure, partitionKey }) =>
        (domain === hostname || (domain.startsWith('.') && isBelow(domain))) &&
        // Ignores cookies that the site only uses while it is embedded in another site.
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
      // With two cookies of one name, the site could read either, so an existing one gets the new value.
      const present = (await find(url)).filter((cookie) => cookie.name === name);
      if (present.some((cookie) => cookie.value === value)) return;
      const cookies: Protocol.Network.CookieParam[] = present.length
        ? present.map((cookie) => ({ ...renew(cookie, url), value }))
        : // Without `sameSite`, forms on other sites could send the cookie during its first two minutes.
          [{ name, value, url, path: '/', secure, sameSite: 'Lax' }];
      await browser.sendAgain('Storage.setCookies', { cookies });
      await list();
    },
    async restore() {
      await list();
    },
  };
}

const isSame = (one: Protocol.Network.Cookie, other: Protocol.Network.Cookie) =>
  one.name === other.name &&
  one.domain === other.domain &&
  one.path === other.path &&
  one.partitionKey?.topLevelSite === other.partitionKey?.topLevelSite;

function renew(cookie: Protocol.Network.Cookie, url: string): Protocol.Network.CookieParam {
  const { name, value, domain, path, secure, httpOnly, sameSite, session, expires, partitionKey } = cookie;
  return {
    ...{ name, value, url, path, secure, httpOnly, sameSite, partitionKey },
    ...(domain.startsWith('.') ? { domain } : {}),
    ...(session ? {} : { expires }),
  };
}
