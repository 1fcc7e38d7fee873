import type { Protocol } from 'devtools-protocol';
import type { Cookies } from '../shell.ts';
import type { Session } from './connection.ts';

/** Nobody but us ever deletes this one, and it goes to no address. */
const MARK = { name: 'kept', value: '1', url: 'https://profile.invalid/' };

/**
 * The cookies of the profile, whatever page is open. When the browser's network process dies, another one takes its
 * place, and nothing tells of it but that the session's cookies are gone: the player would be signed out.
 */
export function profileCookies(browser: Session): Cookies {
  let known: readonly Protocol.Network.Cookie[] = [];

  /** All there are. What a network process has taken with it is written again. */
  const list = async () => {
    const { cookies } = await browser.sendAgain('Storage.getCookies');
    if (cookies.some(({ name, domain }) => name === MARK.name && MARK.url.includes(domain))) {
      known = cookies;
    } else {
      const isThere = (lost: Protocol.Network.Cookie) => cookies.some((cookie) => isSame(cookie, lost));
      const lost = known.filter((cookie) => !isThere(cookie));
      known = [...cookies, ...lost];
      const again = lost.map((cookie) => renew(cookie, `https://${cookie.domain.replace(/^\./, '')}/`));
      // One that the browser refuses does not stop the others.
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
        ? present.map((cookie) => ({ ...renew(cookie, url), value }))
        : // Where nothing is said, a form of another site's page takes it along in its first two minutes.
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
