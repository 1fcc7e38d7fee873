import { phrase, says } from './phrase.ts';
import { DAY_MS, DECORATION } from './text.ts';

/** The casino's in-house games have two names. */
const OURS = '(originals | vizirivar) challenge';
export const MINIMUM_BET = '(min | minimum) [.] bet [amount] [of | is] [:]';

export interface GameHeading {
  readonly index: number;
  /** The text after the colon. */
  readonly title: string;
  /** The positions in the text where the heading begins and ends. */
  readonly start: number;
  readonly end: number;
}

const HEADING = new RegExp(`^${DECORATION}game\\s*(\\d+)\\s*[:»]\\s*(\\S[^\\n]*)$`, 'gimu');

/** Finds headings like 'Game 1: Dice'. */
export function findGameHeadings(text: string): readonly GameHeading[] {
  return [...text.matchAll(HEADING)].map((match) => ({
    index: Number(match[1]),
    title: (match[2] ?? '').trim(),
    start: match.index,
    end: match.index + match[0].length,
  }));
}

export function isOurChallenge(text: string): boolean {
  return says(text, OURS, 'stake vizirivar');
}

/** Whether the text is about a slot, trivia or daily challenge. The same channel announces them. */
export function isOtherChallenge(text: string): boolean {
  if (isOurChallenge(text)) return false;
  return (
    says(
      text,
      '(slot | slots | trivia | daily | daily [-] buzzer) challenge',
      'trivia time',
      'selected (slot | slots) games',
      'slot [-] hunt',
    ) || /let the show begin[\s\S]*listed 10 games below/i.test(text)
  );
}

export interface MinimumBetReading {
  readonly value: number | null;
  /** The text names several amounts, or one that can be read in two ways. */
  readonly conflict: boolean;
}

/** Reads the minimum bet of the challenge, in US dollars. */
export function readMinimumBet(text: string): MinimumBetReading {
  const amounts = new Set(
    [...text.matchAll(phrase(`${MINIMUM_BET} {PRICE}`))].map(([, price]) => readPrice(price)),
  );
  const [value = null] = amounts;
  if (amounts.size > 1 || amounts.has(null)) return { value: null, conflict: true };
  return { value: value || null, conflict: false };
}

const LONGEST_PRICE = 40;

/** Reads '$0.10', '$1,000' and '$1 000'. Null for '$0,10' and '$1.000', which are ambiguous. */
function readPrice(price = ''): number | null {
  if (price.length > LONGEST_PRICE) return null;
  const [, amount = ''] = /^(?:usd ?)?\$ ?(.*?)(?:usdt?)?[.,]*$/i.exec(price) ?? [];
  const isPlain = /^(?:\d+|[1-9]\d{0,2}([ ,'’])\d{3}(?:\1\d{3})*)(?:\.\d+)?$/.test(amount);
  return isPlain && !/^[1-9]\d*\.\d{3}$/.test(amount) ? Number(amount.replace(/[^\d.]/g, '')) : null;
}

const COUNTDOWN = /\b(?:begins?|starts?|starting) +in +(?:just +)?(\d+) *(min(?:ute)?s?|h(?:ou)?rs?)\b/i;

/** Returns the time from the announcement to the start of the challenge. */
export function readCountdownMs(text: string): number | null {
  const match = says(text, OURS) ? COUNTDOWN.exec(text.replace(/\s+/g, ' ')) : null;
  if (!match) return null;
  const ms = Number(match[1]) * (match[2]?.toLowerCase().startsWith('h') ? 60 : 1) * 60_000;
  return ms > 0 && ms <= DAY_MS ? ms : null;
}

const OTHER_LINK = /https?:\/\/\S*(?:daily[-_]buzzer|(?:slots?|trivia)[-_]challenge)\b/i;
const PRIZES_LINE = new RegExp(
  `^${DECORATION}winners[ \\t]+(?:and|&)[ \\t]+prizes\\b[ \\t]*[:»-]?[ \\t]*(?:here[ \\t]*[:»-]?)?[ \\t]*` +
    `(?:https?://\\S+)?${DECORATION}$`,
  'imu',
);

export function hasPublishedWinners(text: string): boolean {
  return !isOtherChallenge(text) && !OTHER_LINK.test(text) && PRIZES_LINE.test(text);
}

export function isChallengeEnded(text: string): boolean {
  // A start message may say why the challenge before it has ended.
  const own = isStartPhrase(text)
    ? text.replace(phrase("(last | previous | yesterday's) [originals | vizirivar] challenge"), '')
    : text;
  const over =
    '(has ended | had ended | has finished | ended | finished | is [now] (over | finished | complete) | ' +
    '[is [now] | was | has [now] been] (cancelled | canceled))';
  if (says(own, `[the] [originals | vizirivar] challenge ${over}`)) return true;
  if (says(text, 'challenge status : (finished | ended | cancelled | canceled)')) return true;
  const head = text.slice(0, findGameHeadings(text)[0]?.start);
  return /^[ \t]*status\s*:\s*(?:finished|ended|cancell?ed)\b/im.test(head);
}

export function isStartPhrase(text: string): boolean {
  return says(
    text,
    'let the [stake] [originals | vizirivar] challenge begin',
    `${OURS} (has begun | has started | [is] [now] live | (start | starts | begin | begins) now)`,
  );
}
