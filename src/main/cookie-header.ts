import type { Cookie } from '../shell/shell.ts';

/** Ignores pieces without a name or without "=". A value may contain "=". */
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
