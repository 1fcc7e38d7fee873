import type { ChallengeFeedSnapshot } from '../../common/challenges/feed.ts';
import { type Clock, every, since, wait } from '../../common/clock.ts';
import { readJson } from '../../common/json.ts';
import { Emitter, next } from '../../common/signal.ts';
import { createSseParser } from './event-stream.ts';
import { type ChallengeFeed, FeedError } from './feed.ts';
import { type StreamPacket, validatePacket } from './packets.ts';
import type { ConnectStream } from './stream-connection.ts';

const PATIENCE_MS = 8000;
const SILENCE_MS = 5000;
const FRESH_MS = 30_000;
const TICK_MS = 1000;
const LONGEST_BACK_OFF_MS = 30_000;
const MOST_RETIRED = 8;

type Content = NonNullable<StreamPacket['content']>;

/** The latest packet, the latest content, and how fresh they are. */
interface Received {
  readonly packet: StreamPacket;
  readonly content: Content;
  /** When the packet arrived. */
  readonly at: number;
  /** The age of the messages when the service sent the packet. */
  readonly ageMs: number;
  /** When the service read the channel, by the clock of this machine. */
  readonly verifiedAt: string | null;
}

interface Connection {
  /** When the service last sent something. Null: it has not answered yet. */
  heardAt: number | null;
  isSnapshotDue: boolean;
  close(): void;
}

/**
 * Keeps a connection to the challenge service, from the first `get` until `rest`. After an error, it connects
 * again and receives the whole channel. Until then, it returns the last good messages with the error.
 */
export function createStreamFeed(options: {
  readonly channel: string;
  readonly connect: ConnectStream;
  readonly clock: Clock;
}): ChallengeFeed {
  const { channel, connect, clock } = options;
  const changed = new Emitter<ChallengeFeedSnapshot>();
  const retired: string[] = [];
  let received: Received | null = null;
  let failure: { readonly code: string; readonly retryAfterMs: number } | null = null;
  let attempts = 0;
  let failedAt = Number.NEGATIVE_INFINITY;
  let restMs = 0;
  let connection: Connection | null = null;
  let stopTicking: (() => void) | null = null;

  function disconnect(): void {
    const { close } = connection ?? {};
    connection = null;
    close?.();
  }

  function fail(code: string, retryAfterMs = 0): void {
    disconnect();
    failure = { code, retryAfterMs };
    const backOff = Math.min(LONGEST_BACK_OFF_MS, 1000 * 2 ** Math.min(attempts, 5));
    attempts += 1;
    failedAt = clock.now();
    restMs = Math.max(retryAfterMs, backOff);
    changed.emit(view());
  }

  function open(): void {
    if (connection || since(failedAt, clock) < restMs) return;
    const own: Connection = { heardAt: null, isSnapshotDue: true, close: () => {} };
    connection = own;
    const parser = createSseParser((type, data) => {
      if (connection === own) accept(type, data);
    });
    own.close = connect({
      onOpen() {
        own.heardAt = clock.now();
      },
      onData(text) {
        if (connection !== own) return;
        try {
          parser.push(text);
        } catch (error) {
          fail(error instanceof FeedError ? error.code : 'protocol');
        }
      },
      onEnd(reason, retryAfterMs) {
        if (connection === own) fail(reason, retryAfterMs);
      },
    });
  }

  function accept(type: string, data: string): void {
    const packet = readPacket(type, data);
    const before = received?.packet.instanceId === packet.instanceId ? received : null;
    if (!packet.content && (!before || connection?.isSnapshotDue)) {
      received = null;
      throw new FeedError('unavailable');
    }
    if (before) checkOrder(before, packet);
    if (received && !before) {
      retired.push(received.packet.instanceId);
      if (retired.length > MOST_RETIRED) retired.shift();
    }

    const now = clock.now();
    const { fetchedAt, serverNow } = packet;
    const ageMs = fetchedAt ? Math.max(0, Date.parse(serverNow) - Date.parse(fetchedAt)) : 0;
    const isSameReading = before !== null && before.packet.fetchedAt === fetchedAt;
    received = {
      packet,
      content: packet.content ?? (before as Received).content,
      at: now,
      ageMs,
      verifiedAt: isSameReading ? before.verifiedAt : fetchedAt && new Date(now - ageMs).toISOString(),
    };
    if (connection) {
      connection.isSnapshotDue = false;
      connection.heardAt = now;
    }
    failure = null;
    attempts = 0;
    changed.emit(view());
  }

  function readPacket(type: string, data: string): StreamPacket {
    const packet = validatePacket(type, readJson(data), channel);
    if (!packet || retired.includes(packet.instanceId)) throw new FeedError('unavailable');
    return packet;
  }

  function view(): ChallengeFeedSnapshot {
    const { packet, content, verifiedAt = null } = received ?? {};
    const error = failure?.code ?? packet?.error ?? (isFresh() ? null : 'stale');
    return {
      channel,
      messages: content?.messages ?? [],
      fetchedAt: packet?.fetchedAt ?? null,
      verifiedAtLocal: error ? null : verifiedAt,
      history: content?.history ?? [],
      historyStatus: content?.historyStatus ?? null,
      error,
      retryAfterMs: failure?.retryAfterMs ?? packet?.retryAfterMs ?? 0,
    };
  }

  function isFresh(): boolean {
    if (!received?.packet.fetchedAt) return false;
    const sincePacket = since(received.at, clock);
    return sincePacket <= SILENCE_MS && received.ageMs + sincePacket <= FRESH_MS;
  }

  function tick(): void {
    const heardAt = connection?.heardAt ?? null;
    if (heardAt !== null && since(heardAt, clock) > SILENCE_MS) fail('silence');
    open();
  }

  return {
    changed,
    async get() {
      stopTicking ??= every(TICK_MS, tick, clock);
      open();
      if (received || failure) return view();
      const late = wait(PATIENCE_MS, clock).then(() => ({
        ...view(),
        error: 'timeout',
        verifiedAtLocal: null,
      }));
      return Promise.race([next(changed), late]);
    },
    rest() {
      stopTicking?.();
      stopTicking = received = null;
      disconnect();
    },
  };
}

/** Fails if a packet is older than the last one, or if only the messages or only their revision changes. */
function checkOrder({ packet: before, content }: Received, packet: StreamPacket): void {
  const goesBack =
    packet.seq < before.seq ||
    packet.revision < before.revision ||
    Date.parse(packet.serverNow) < Date.parse(before.serverNow) ||
    (before.fetchedAt !== null &&
      (packet.fetchedAt === null || Date.parse(packet.fetchedAt) < Date.parse(before.fetchedAt)));
  if (goesBack) throw new FeedError('protocol');
  const isSameRevision = packet.revision === before.revision;
  const isSameContent =
    !packet.content || JSON.stringify(packet.content.messages) === JSON.stringify(content.messages);
  if (packet.content ? isSameRevision && !isSameContent : !isSameRevision) throw new FeedError('unavailable');
}
