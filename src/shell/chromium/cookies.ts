import type { Cookies } from '../shell.ts';
import type { Session } from './connection.ts';

/** The cookies of the profile, whatever page is open. */
export function profileCookies(browser: Session): Cookies {
  return {
    async read(url) {
      const { hostname, pathname, protocol } = new URL(url);
      const { cookies } = await browser.send('Storage.getCookies');
      return cookies
        .filter(
          ({ domain, path, secure }) =>
            (domain === hostname || (domain.startsWith('.') && `.${hostname}`.endsWith(domain))) &&
            (pathname === path || pathname.startsWith(path.endsWith('/') ? path : `${path}/`)) &&
            (!secure || protocol === 'https:'),
        )
        .map(({ name, value }) => ({ name, value }));
    },
    async write(url, { name, value }) {
      const secure = new URL(url).protocol === 'https:';
      await browser.send('Storage.setCookies', { cookies: [{ name, value, url, path: '/', secure }] });
    },
  };
}
