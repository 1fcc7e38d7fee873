import type { ChallengeFeedSnapshot } from '../../common/challenges/feed.ts';
import { type Clock, since } from '../../common/clock.ts';
import { Emitter } from '../../common/signal.ts';
import { type Fetch, REDIRECTS } from '../fetch.ts';
import { MAX_BYTES, parseTelegramPage } from './channel-page.ts';
import { type ChallengeFeed, FeedError } from './feed.ts';

const TIMEOUT_MS = 8000;
const CACHE_MS = 10_000;
const MOST_REDIRECTS = 2;

export interface PageFeedOptions {
  readonly channel: string;
  /** The address of the channel's public page, without the channel's name. */
  readonly channelPage: string;
  readonly fetch: Fetch;
  readonly clock: Clock;
}

/** Reads the channel's public page, at most once in ten seconds for all windows together. */
export function createPageFeed({ channel, channelPage, fetch, clock }: PageFeedOptions): ChallengeFeed {
  const address = new URL(channel, channelPage);
  let latest: Promise<ChallengeFeedSnapshot> | null = null;
  /** The time of the last request, not of its answer: after a slow failure, the next one need not wait. */
  let askedAt = 0;

  const read = async (): Promise<ChallengeFeedSnapshot> => {
    const result = await fetchPublicPage(fetch, address, clock).then(
      (html) => ({ messages: parseTelegramPage(html, channel), error: 'invalid_page' }),
      (error: unknown) => ({ messages: null, error: error instanceof FeedError ? error.code : 'network' }),
    );
    const time = new Date(clock.now()).toISOString();
    return {
      channel,
      messages: result.messages ?? [],
      fetchedAt: time,
      verifiedAtLocal: result.messages && time,
      history: [],
      historyStatus: null,
      error: result.messages ? null : result.error,
      retryAfterMs: 0,
    };
  };
  return {
    changed: new Emitter(),
    rest() {},
    get() {
      if (!latest || since(askedAt, clock) >= CACHE_MS) {
        askedAt = clock.now();
        latest = read();
      }
      return latest;
    },
  };
}

/** The time limit includes all redirects and the whole download. */
async function fetchPublicPage(fetch: Fetch, page: URL, clock: Clock): Promise<string> {
  const late = new AbortController();
  const stopTimer = clock.after(TIMEOUT_MS, () => late.abort(new FeedError('timeout')));
  try {
    let address = page;
    for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
      const response = await fetch(address, {
        headers: {
          'User-Agent': 'Mozilla/5.0 (compatible; VornChallenges/1.0)',
          Accept: 'text/html',
          'Accept-Encoding': 'identity',
        },
        signal: late.signal,
        redirect: 'manual',
      });
      if (!REDIRECTS.includes(response.status)) return await readPage(response);
      await response.body?.cancel();
      const next = allowedRedirect(response.headers.get('location'), address, page);
      if (!next) break;
      address = next;
    }
    throw new FeedError('redirect');
  } catch (error) {
    throw late.signal.aborted ? late.signal.reason : error;
  } finally {
    stopTimer();
  }
}

async function readPage(response: Response): Promise<string> {
  const refuse = async (reason: string) => {
    await response.body?.cancel();
    throw new FeedError(reason);
  };
  if (response.status !== 200) await refuse('http');
  const type = response.headers.get('content-type') ?? '';
  const coding = response.headers.get('content-encoding') ?? 'identity';
  if (!/^text\/html\s*(?:;|$)/i.test(type) || coding !== 'identity') await refuse('unavailable');
  if (Number(response.headers.get('content-length')) > MAX_BYTES) await refuse('too_large');
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of response.body ?? []) {
    size += piece.length;
    if (size > MAX_BYTES) throw new FeedError('too_large');
    pieces.push(piece);
  }
  return Buffer.concat(pieces).toString('utf8');
}

/** Returns the target of a redirect. Null: it is not the same page in another spelling. */
function allowedRedirect(target: string | null, from: URL, page: URL): URL | null {
  if (!target?.trim() || target.length > 2048 || !URL.canParse(target, from)) return null;
  const next = new URL(target, from);
  const isPlain = !next.username && !next.password && !next.search && !next.hash;
  const isSamePath = next.pathname.replace(/\/$/, '').toLowerCase() === page.pathname.toLowerCase();
  return next.protocol === 'https:' && next.host === page.host && isPlain && isSamePath ? next : null;
}
