/** Emoji and other signs. The lines of announcements often begin with them. */
export const DECORATION = '[^\\p{L}\\p{N}\\r\\n]*';

/** Shortens white space. Long runs of it would make the search for phrases slow. */
export function normalizeText(value: unknown): string {
  return typeof value === 'string'
    ? value
        .replace(/\r\n?|[\u2028\u2029]/g, '\n')
        .replace(/[^\S\n]+/g, ' ')
        .replace(/ ?\n ?/g, '\n')
        .replace(/\n{4,}/g, '\n\n\n')
    : '';
}

/** A line with one of these words is no list of winners. */
const RULE_WORDS = new Set(
  (
    'only must should never not no bet bets id ids odd even minimum maximum win wins winners before after ' +
    'between within during until without except above below exactly choose select use play set hit match ' +
    'and or any number numbers difficulty risk target rounds game games'
  ).split(' '),
);

/** Removes the names of the five winners, which come at the end of a text after two blank lines. */
export function stripTrailingHandleLine(text: string): string {
  const whole = text.trimEnd();
  const lineStart = whole.lastIndexOf('\n') + 1;
  const before = whole.slice(0, lineStart).trimEnd();
  const lineBreaks = whole.slice(before.length, lineStart).split('\n').length - 1;
  const words = whole.slice(lineStart).trim().split(/\s+/);
  const areNames =
    lineBreaks >= 3 &&
    words.length === 5 &&
    words.every((word) => /^@?\p{L}[\p{L}\p{N}_]{2,31}$/u.test(word)) &&
    !words.some((word) => RULE_WORDS.has(word.replace('@', '').toLowerCase())) &&
    words.filter((word) => /\d/.test(word)).length >= 2;
  return areNames ? before : text;
}

export const DAY_MS = 24 * 60 * 60 * 1000;

/** Returns null unless the text has a date, an hour and a minute. */
export function readTime(value: unknown): number | null {
  if (typeof value !== 'string' || !/^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}/.test(value)) return null;
  const time = Date.parse(value);
  return Number.isFinite(time) ? time : null;
}
