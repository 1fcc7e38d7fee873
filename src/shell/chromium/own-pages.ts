import { readFile } from 'node:fs/promises';
import { extname, join, normalize, sep } from 'node:path';
import { PAGES_ORIGIN, pageAddress } from '../shell.ts';
import type { Session } from './connection.ts';

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.mp3': 'audio/mpeg',
  '.ogg': 'audio/ogg',
  '.wav': 'audio/wav',
  // The stop sound.
  '.azu': 'audio/wav',
  '.woff2': 'font/woff2',
};

/** Our pages load only our own files. Messages are their only way to everything else. */
const POLICY = [
  "default-src 'none'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "worker-src 'self'",
  "connect-src 'self'",
  "style-src 'self'",
  "img-src 'self' data: blob:",
  "media-src 'self' data: blob:",
  "font-src 'self'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ');
/** The home window also shows pictures of slots from other providers. */
const HOME_POLICY = POLICY.replace("img-src 'self'", "img-src 'self' https:");

/** Answers a window's requests for our own files. Other requests are not delayed. */
export function servePages(window: Session, folder: string): Promise<void> {
  window.on('Fetch.requestPaused', ({ requestId, request }) => {
    const answer = async () => {
      const { status, headers, body } = await answerOwnPage(folder, request.url);
      await window.send('Fetch.fulfillRequest', {
        requestId,
        responseCode: status,
        responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
        body: body?.toString('base64'),
      });
    };
    answer()
      // Without a decision, the request would wait forever.
      .catch(() => window.send('Fetch.failRequest', { requestId, errorReason: 'Failed' }))
      // The page has gone, and its request with it.
      .catch(() => {});
  });
  return window.send('Fetch.enable', { patterns: [{ urlPattern: `${PAGES_ORIGIN}/*` }] });
}

export interface Answer {
  readonly status: number;
  readonly headers: Readonly<Record<string, string>>;
  readonly body?: Buffer;
}

/** Returns the file for an address of our pages. Never reads a file outside the folder. */
export async function answerOwnPage(folder: string, url: string): Promise<Answer> {
  const path = filePath(folder, new URL(url).pathname);
  const type = TYPES[extname(path ?? '')];
  const body = path && type ? await readFile(path).catch(() => null) : null;
  if (!body || !type) return { status: 404, headers: { 'Content-Type': 'text/plain' } };
  return {
    status: 200,
    headers: {
      'Content-Type': type,
      'Content-Security-Policy': url.startsWith(pageAddress('originals')) ? HOME_POLICY : POLICY,
      'Cross-Origin-Resource-Policy': 'same-origin',
      'Referrer-Policy': 'no-referrer',
      'X-Content-Type-Options': 'nosniff',
      'Cache-Control': 'no-store',
    },
    body,
  };
}

function filePath(folder: string, pathname: string): string | null {
  let name: string;
  try {
    name = decodeURIComponent(pathname);
  } catch {
    return null;
  }
  const root = normalize(folder + sep);
  const path = join(root, name);
  return path.startsWith(root) && !name.includes('\0') ? path : null;
}
