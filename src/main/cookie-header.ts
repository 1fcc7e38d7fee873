import type { Cookie } from '../shell/shell.ts';

/** Pieces without "=" or without a name are no cookies. A value may hold "=" itself. */
export function splitCookieHeader(header: string | undefined): Cookie[] {
  return (header ?? '').split(';').flatMap((piece) => {
    const equals = piece.indexOf('=');
    const name = piece.slice(0, Math.max(equals, 0)).trim();
    return name ? [{ name, value: piece.slice(equals + 1).trim() }] : [];
  });
}

export function joinCookies(cookies: readonly Cookie[]): string {
  return cookies.map(({ name, value }) => `${name}=${value}`).join('; ');
}
