/*
 * Checks what the challenge service sends before it is used as a `StreamPacket`. `validatePacket`
 * tests the fields common to both types, and for a snapshot `readContent` goes on to the messages,
 * the history and its status. It is all or nothing: one faulty message or repeated id makes the
 * whole packet null. Nothing is kept between calls.
 */
import type { ChallengeMessage } from '../../common/challenges/challenge.ts';
import type { ChallengeHistoryStatus, PastChallenge } from '../../common/challenges/feed.ts';
import { LONGEST_TIMER_MS } from '../../common/clock.ts';
import { type Fields, isRecord } from '../../common/json.ts';

/** A packet of the challenge service: the whole channel, or only a heartbeat. */
export interface StreamPacket {
  /** Changes when the service restarts. */
  readonly instanceId: string;
  /**
   * A whole number from 0, within the range where numbers are exact.
   */
  readonly seq: number;
  /** Changes when the messages change. */
  readonly revision: number;
  readonly serverNow: string;
  /** When the service last read the channel. */
  readonly fetchedAt: string | null;
  readonly error: string | null;
  /**
   * 0 if the service gives no delay.
   */
  readonly retryAfterMs: number;
  /** Missing in a heartbeat. */
  readonly content?: {
    readonly messages: readonly ChallengeMessage[];
    readonly history: readonly PastChallenge[];
    readonly historyStatus: ChallengeHistoryStatus | null;
  };
}

const PROTOCOL_VERSION = 1;
const SOURCE = 'official';
const MOST_MESSAGES = 200;
/**
 * Counted in UTF-16 units, as `length` does, while the history limit below is in bytes.
 */
const LONGEST_TEXT = 65_536;
const MOST_SESSIONS = 100;
const MOST_GAMES = 20;
const MOST_HISTORY_BYTES = 512 * 1024;

/**
 * Text of spaces alone is refused, but accepted text is not trimmed.
 */
const isText = (value: unknown, longest: number): value is string =>
  typeof value === 'string' && value.trim() !== '' && value.length <= longest;
const isCode = (value: unknown, longest: number) => isText(value, longest) && /^[\w-]+$/.test(value);
const isCount = (value: unknown) => Number.isSafeInteger(value) && (value as number) >= 0;
/**
 * Fractions pass. NaN fails, since no comparison with it is true.
 */
const isUpTo = (value: unknown, most: number) => typeof value === 'number' && value >= 0 && value <= most;
const isNothing = (value: unknown) => value === null || value === undefined;

/**
 * Only UTC with a "Z" is accepted, and no other offset. `Date.parse` then refuses values that fit
 * the pattern but make no sense, such as month 13.
 */
function isTimestamp(value: unknown): value is string {
  const pattern = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(?:\.\d{1,3})?Z$/;
  return typeof value === 'string' && pattern.test(value) && !Number.isNaN(Date.parse(value));
}

/** Returns the packet. Null: a part of it is wrong. */
export function validatePacket(type: string, packet: unknown, channel: string): StreamPacket | null {
  if (!isRecord(packet) || (type !== 'snapshot' && type !== 'heartbeat')) return null;
  const { instanceId, seq, revision, serverNow, fetchedAt, error, statusCode, retryAfterMs } = packet;
  // `fetchedAt` and `error` must be present, even if null. `statusCode` and `retryAfterMs` may be
  // missing.
  const isWhole =
    packet.protocolVersion === PROTOCOL_VERSION &&
    packet.source === SOURCE &&
    packet.channel === channel &&
    isCode(instanceId, 128) &&
    isCount(seq) &&
    isCount(revision) &&
    isTimestamp(serverNow) &&
    (fetchedAt === null || isTimestamp(fetchedAt)) &&
    (error === null || isCode(error, 80)) &&
    (isNothing(statusCode) || (Number.isInteger(statusCode) && isUpTo(statusCode, 599))) &&
    (isNothing(retryAfterMs) || isUpTo(retryAfterMs, LONGEST_TIMER_MS));
  if (!isWhole) return null;
  // Undefined stands for a heartbeat and null for faulty content, so the next check must tell them
  // apart.
  const content = type === 'snapshot' ? readContent(packet, channel) : undefined;
  // A heartbeat that carries messages contradicts its type and is refused.
  if (content === null || (type === 'heartbeat' && 'messages' in packet)) return null;
  return {
    instanceId: instanceId as string,
    seq: seq as number,
    revision: revision as number,
    serverNow,
    fetchedAt,
    error: error as string | null,
    retryAfterMs: (retryAfterMs as number | null | undefined) ?? 0,
    ...(content && { content }),
  };
}

function readContent(packet: Fields, channel: string): StreamPacket['content'] | null {
  // The defaults stand in for missing fields only. A `history` of null is not an array, so it
  // fails.
  const { messages, history = [], historyStatus = null } = packet;
  if (!Array.isArray(messages) || messages.length > MOST_MESSAGES) return null;
  const read = messages.map((message) => readMessage(message, channel));
  const known = read.filter((message) => message !== null);
  // Comparing with the original length catches faulty messages as well as repeated ids: with 3
  // messages, one of them faulty, at most 2 ids are left.
  const isUnique = new Set(known.map(({ id }) => id)).size === messages.length;
  const isHistoryWhole =
    validSessionHistory(history) && (historyStatus === null || validHistoryStatus(historyStatus));
  return isUnique && isHistoryWhole ? { messages: known, history, historyStatus } : null;
}

function readMessage(message: unknown, channel: string): ChallengeMessage | null {
  if (!isRecord(message) || message.channel !== channel) return null;
  const { id, text, publishedAt } = message;
  // The id must be a string without leading zeros, the same form that the channel page gives. A
  // number is refused.
  if (typeof id !== 'string' || !/^[1-9]\d{0,19}$/.test(id)) return null;
  // Builds a new object, so extra fields of the message are left behind.
  return isText(text, LONGEST_TEXT) && isTimestamp(publishedAt) ? { id, channel, text, publishedAt } : null;
}

/**
 * Looks at the outline of each session only. Games must be records, but their fields are not
 * checked, and the history is passed on as it came.
 */
function validSessionHistory(history: unknown): history is readonly PastChallenge[] {
  if (!Array.isArray(history) || history.length > MOST_SESSIONS) return false;
  if (Buffer.byteLength(JSON.stringify(history)) > MOST_HISTORY_BYTES) return false;
  const isSession = (session: unknown) =>
    isRecord(session) &&
    isText(session.sessionId, 160) &&
    isTimestamp(session.startMessageAt) &&
    (isNothing(session.phase) || (typeof session.phase === 'string' && session.phase.length <= 40)) &&
    Array.isArray(session.games) &&
    session.games.length <= MOST_GAMES &&
    session.games.every(isRecord);
  // The sessions are checked first, because reading `sessionId` from a null entry would throw.
  return (
    history.every(isSession) && new Set(history.map(({ sessionId }) => sessionId)).size === history.length
  );
}

function validHistoryStatus(status: unknown): status is ChallengeHistoryStatus {
  if (!isRecord(status) || typeof status.complete !== 'boolean' || typeof status.loading !== 'boolean')
    return false;
  const { from, through, error, complete } = status;
  if (!isTimestamp(from) || !(isNothing(error) || (typeof error === 'string' && error.length <= 160)))
    return false;
  // An open end is allowed only while the history is incomplete. Otherwise the end may equal the
  // start but not come before it: from 10:00 through 09:59 is refused.
  return through === null ? !complete : isTimestamp(through) && Date.parse(through) >= Date.parse(from);
}
