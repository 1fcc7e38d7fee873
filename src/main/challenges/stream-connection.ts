import { clamp } from '../../common/clamp.ts';
import { type Clock, LONGEST_TIMER_MS } from '../../common/clock.ts';
import type { Fetch } from '../fetch.ts';

export interface StreamHandlers {
  /** Called when the service begins to answer. */
  onOpen(): void;
  onData(text: string): void;
  /** Called when the connection has ended. `retryAfterMs`: how long the service wants no new connection. */
  onEnd(reason: string, retryAfterMs: number): void;
}

/** Opens a connection. Returns a function that closes it. After that, no handler is called. */
export type ConnectStream = (handlers: StreamHandlers) => () => void;

const HEAD_TIMEOUT_MS = 8000;

export function connectCentralStream(fetch: Fetch, address: string, clock: Clock): ConnectStream {
  return ({ onOpen, onData, onEnd }) => {
    const closed = new AbortController();
    const { signal } = closed;
    const end = (reason: string, retryAfterMs = 0) => {
      if (signal.aborted) return;
      closed.abort();
      onEnd(reason, retryAfterMs);
    };
    const stopTimer = clock.after(HEAD_TIMEOUT_MS, () => end('timeout'));
    signal.addEventListener('abort', stopTimer);

    const read = async () => {
      const headers = { Accept: 'text/event-stream', 'Cache-Control': 'no-cache' };
      const response = await fetch(address, { headers, signal, redirect: 'error' });
      stopTimer();
      if (response.status !== 200) {
        const { status } = response;
        return end('http', centralRetryAfter(response.headers.get('retry-after'), status, clock.now()));
      }
      if (
        !/^text\/event-stream\s*(?:;|$)/i.test(response.headers.get('content-type') ?? 'text/event-stream')
      ) {
        return end('invalid_page');
      }
      if (!signal.aborted) onOpen();
      // A character of several bytes may be split between two pieces.
      const decoder = new TextDecoder();
      for await (const piece of response.body ?? []) {
        if (signal.aborted) return;
        onData(decoder.decode(piece, { stream: true }));
      }
      end('network');
    };
    read().catch(() => end('network'));
    return () => closed.abort();
  };
}

/** Returns how long the service wants no new connection after a refusal. */
export function centralRetryAfter(value: string | null, status: number, now: number): number {
  const text = value?.trim() ?? '';
  const ms = /^\d+$/.test(text) ? Number(text) * 1000 : Date.parse(text) - now;
  if (text && !Number.isNaN(ms)) return clamp(ms, 1000, LONGEST_TIMER_MS);
  if (status === 429) return 30_000;
  return status >= 400 && status <= 499 ? 60_000 : 0;
}
