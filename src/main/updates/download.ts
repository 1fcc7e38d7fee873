import { createWriteStream } from 'node:fs';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { type Fetch, REDIRECTS } from '../fetch.ts';
import { version } from '../version.ts';

const MOST_REDIRECTS = 5;
const MANIFEST_LIMIT_MS = 30_000;
/** An installer may take long, but the download must not pause for longer than this. */
const SILENCE_LIMIT_MS = 30_000;

export async function fetchUrlBuffer(fetch: Fetch, address: string): Promise<Buffer> {
  const response = await get(fetch, address, AbortSignal.timeout(MANIFEST_LIMIT_MS));
  return Buffer.from(await response.arrayBuffer());
}

/** Calls `onProgress` after each piece, with whole percent. Null: the server doesn't give the length. */
export async function downloadFile(
  fetch: Fetch,
  address: string,
  path: string,
  onProgress: (percent: number | null) => void,
): Promise<string> {
  const silence = new AbortController();
  const timer = setTimeout(
    () => silence.abort(new Error('The update server has stopped sending.')),
    SILENCE_LIMIT_MS,
  );
  try {
    const response = await get(fetch, address, silence.signal);
    const length = Number.parseInt(response.headers.get('content-length') ?? '', 10) || 0;
    let received = 0;
    const count = new Transform({
      transform(piece: Buffer, _encoding, pass) {
        timer.refresh();
        received += piece.length;
        onProgress(length ? Math.min(Math.floor((received / length) * 100), 100) : null);
        pass(null, piece);
      },
    });
    await pipeline(Readable.fromWeb(response.body as never), count, createWriteStream(path));
    return path;
  } finally {
    clearTimeout(timer);
  }
}

/** Follows redirects itself, to check that each address uses https and that the redirects end. */
async function get(fetch: Fetch, address: string, signal: AbortSignal): Promise<Response> {
  let url = new URL(address);
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    if (url.protocol !== 'https:') throw new Error(`Updates come over https only, not from ${url.href}`);
    const headers = { 'User-Agent': `VornOriginals/${version}` };
    const response = await fetch(url, { headers, signal, redirect: 'manual' });
    const location = response.headers.get('location');
    if (response.status === 200) return response;
    await response.body?.cancel();
    if (!location || !REDIRECTS.includes(response.status)) {
      throw new Error(`The update server answered with status ${response.status}.`);
    }
    url = new URL(location, url);
  }
  throw new Error('The update server redirects without end.');
}
