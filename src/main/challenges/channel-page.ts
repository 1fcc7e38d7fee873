/*
 * Reads the messages of a Telegram channel from the HTML of its public page. The page becomes a
 * tree, each candidate element is read on its own, and those that are incomplete or from another
 * channel are dropped. An empty list means a channel without messages, while null means that the
 * page could not be read.
 */
import type { ChallengeMessage } from '../../common/challenges/challenge.ts';
import { descendants, hasClass, type PageElement, parseHtml, plainText } from './markup.ts';

export const MAX_BYTES = 1024 * 1024;

const MESSAGE = 'tgme_widget_message';
/** The part of a message that quotes the one it answers. */
const QUOTE = 'tgme_widget_message_reply';
const TEXT = 'tgme_widget_message_text';
const CHANNEL = 'tgme_channel_info';

const isMessage = (element: PageElement) => hasClass(element, MESSAGE);
/**
 * Marks where the search inside a message stops, so that quoted text and dates are not taken for
 * its own.
 */
const isOther = (element: PageElement) => isMessage(element) || hasClass(element, QUOTE);

/** Returns the messages on a channel's public page, oldest first. Null: this is not the channel's page. */
export function parseTelegramPage(html: string, channel: string): readonly ChallengeMessage[] | null {
  const page = Buffer.byteLength(html) <= MAX_BYTES ? parseHtml(html) : null;
  if (!page) return null;
  const candidates = descendants(
    page,
    (element) => isMessage(element) && element.attributes.has('data-post'),
  );
  // If an id occurs twice, the later message replaces the earlier one.
  const messages = new Map(
    candidates
      .flatMap((element) => readMessage(element, channel) ?? [])
      .map((message) => [message.id, message]),
  );
  // Candidates that all turn out unreadable give null, not an empty channel.
  const isEmptyChannel =
    candidates.length === 0 && descendants(page, (element) => hasClass(element, CHANNEL)).length > 0;
  if (messages.size === 0 && !isEmptyChannel) return null;
  // Ids can have 20 digits, too many for an exact number, so they are compared as text. They have
  // no leading zeros, so the shorter is the smaller: "99" comes before "100".
  return [...messages.values()].sort((a, b) => a.id.length - b.id.length || (a.id < b.id ? -1 : 1));
}

function readMessage(element: PageElement, channel: string): ChallengeMessage | null {
  const [, name, id] = /^(\w+)\/([1-9]\d{0,19})$/.exec(element.attributes.get('data-post') ?? '') ?? [];
  if (!element.closed || !id || name?.toLowerCase() !== channel.toLowerCase()) return null;
  const find = (test: (element: PageElement) => boolean) => descendants(element, test, isOther)[0];
  const body = find((one) => hasClass(one, TEXT));
  const text = body?.closed ? plainText(body) : '';
  const time = find((one) => one.name === 'time' && one.attributes.has('datetime'));
  const publishedAt = publishedDate(time?.attributes.get('datetime'));
  return text && publishedAt ? { id, channel, text, publishedAt } : null;
}

const DATE = /^(\d{4})-(\d\d)-(\d\d)T(\d\d):(\d\d):(\d\d)(?:\.\d{1,3})?(?:Z|[+-]\d\d:\d\d)$/;

/** Returns a date in UTC. Null: it is incomplete, or not in the calendar. */
export function publishedDate(value = ''): string | null {
  const [year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0] = (DATE.exec(value) ?? [])
    .slice(1)
    .map(Number);
  // Months count from 1 here but from 0 in `Date.UTC`, so day 0 is the last day of the month
  // itself: (2024, 2, 0) gives 29 February.
  const isOnCalendar =
    year >= 1970 &&
    month >= 1 &&
    month <= 12 &&
    day >= 1 &&
    day <= new Date(Date.UTC(year, month, 0)).getUTCDate();
  if (!isOnCalendar || hour > 23 || minute > 59 || second > 59) return null;
  // Applies the offset: 01:30 on 1 May at +02:00 becomes 23:30 on 30 April.
  const time = Date.parse(value);
  return Number.isNaN(time) ? null : new Date(time).toISOString();
}
