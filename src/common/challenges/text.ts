/** What is neither letter, digit nor line break: lines of an announcement often begin with some of it. */
export const DECORATION = '[^\\p{L}\\p{N}\\r\\n]*';

/** Without long runs of white space: they say nothing, and the phrases that may lie between them are many. */
export function normalizeText(value: unknown): string {
  return typeof value === 'string'
    ? value
        .replace(/\r\n?|[\u2028\u2029]/g, '\n')
        .replace(/[^\S\n]+/g, ' ')
        .replace(/ ?\n ?/g, '\n')
        .replace(/\n{4,}/g, '\n\n\n')
    : '';
}

/** Words that no list of five names holds. */
const RULE_WORDS = new Set(
  (
    'only must should never not no bet bets id ids odd even minimum maximum win wins winners before after ' +
    'between within during until without except above below exactly choose select use play set hit match ' +
    'and or any number numbers difficulty risk target rounds game games'
  ).split(' '),
);

/** Takes away the five winners that announcements name at their very end, after two blank lines. */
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

/** A time only counts with its date, its hour and its minute. */
export function readTime(value: unknown): number | null {
  if (typeof value !== 'string' || !/^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}/.test(value)) return null;
  const time = Date.parse(value);
  return Number.isFinite(time) ? time : null;
}
