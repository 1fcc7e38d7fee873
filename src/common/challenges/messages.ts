import { isRecord } from '../json.ts';
import { DECORATION, normalizeText, readTime } from './text.ts';

/** A message with its text cleaned up. Times are in ms. */
export interface NormalMessage {
  readonly id: string;
  readonly channel: string;
  readonly text: string;
  readonly published: number;
  /** The time of the last edit. Without an edit, the time of publication. */
  readonly revised: number;
}

export function normalizeChannel(value: unknown): string {
  return typeof value === 'string' ? value.trim().replace(/^@/, '').toLowerCase() : '';
}

const BOTH_TO_COME = new RegExp(
  `^(${DECORATION}game[ \\t]+)2[ \\t]*(?:&|and)[ \\t]*3[ \\t]*[:»][ \\t]*(to be (?:revealed|announced))[!.]*[ \\t]*$`,
  'gimu',
);

/** Splits 'Game 2 & 3: To be revealed' into two headings. */
function splitCombinedReveal(text: string): string {
  return text.replace(BOTH_TO_COME, '$12: $2\n$13: $2');
}

/**
 * Returns the latest version of each message, in the order of publication. Leaves out messages from the
 * future. `isWhole`: all entries could be read.
 */
export function normalizeMessages(
  messages: readonly unknown[],
  now: number,
): { readonly list: readonly NormalMessage[]; readonly isWhole: boolean } {
  const latest = new Map<string, NormalMessage>();
  let isWhole = true;
  for (const entry of messages) {
    const message = readMessage(entry, now);
    if (!message) isWhole = false;
    else if (message.published <= now) {
      const key = `${message.channel}:${message.id}`;
      const known = latest.get(key);
      if (!known || message.revised >= known.revised) latest.set(key, message);
    }
  }
  const list = [...latest.values()].sort(
    (a, b) => a.published - b.published || (a.id < b.id ? -1 : a.id > b.id ? 1 : 0),
  );
  return { list, isWhole };
}

function readMessage(entry: unknown, now: number): NormalMessage | null {
  if (!isRecord(entry) || typeof entry.text !== 'string') return null;
  const id = typeof entry.id === 'number' || typeof entry.id === 'string' ? String(entry.id).trim() : '';
  const channel = normalizeChannel(entry.channel);
  const published = readTime(entry.publishedAt);
  const revised = entry.editedAt ? readTime(entry.editedAt) : published;
  if (!id || !channel || published === null || revised === null || revised < published) return null;
  const text = splitCombinedReveal(normalizeText(entry.text));
  return { id, channel, text, published, revised: Math.min(revised, now) };
}
