/*
 * Sentences of the announcements, written as one reads them:
 *
 *   phrase('[choose | use] {N} {mines | mine} [in the settings]')
 *
 * Words stand for themselves in any case, with any white space between them. [..] may be missing, (a | b) is a
 * choice, {a | b} a choice that is handed on, and {N} a slot by its name. A sign is itself; after a backslash,
 * one of []{}()| too. A number ends with its line at the latest.
 */

const NO_LETTER = '[\\p{L}\\p{N}]';
const NOT_WITHIN_NUMBER = '(?<!\\d|\\d[.,])';
const NUMBER_ENDS = '(?!\\d|[.,]\\d)';
const MULTIPLIER = '(?:\\d{1,3}(?:,\\d{3})+|\\d+)(?:\\.\\d+)?(?: ?[kmbt](?![a-wyz\\d]))?';
/** '5 times' is no result. */
const NOT_COUNTED = '(?! ?(?:times|hits|wins|rounds?)(?!\\p{L}))';
/** 'Match 7 or 18' asks for less than 'Match 7 and 18' does, and a roll can't be two at once. */
const ALL_OF = '(?: ?, ?(?:and )?| and | ?& ?)';
const ANY_OF = '(?: ?, ?(?:or )?| or )';
const RANK = `(?:10|[2-9]|[ajqk]|ace|king|queen|jack)`;
const RANGE = '\\d{1,18} ?[-–—] ?\\d{1,18}';
const MONEY = '\\p{Sc}?\\d[\\d.,\\p{L}\\p{Sc}]*';
/** 'Min bet $1, 100x or more' asks for one dollar, and not for 1,100. */
const NO_MULTIPLIER = '(?!(?:0\\.|[1-9])[\\d.,]* ?(?:[kmbt] ?)?[x×](?!\\p{L}))';
/** Digits that a public number may end in, and not how many of something there are. */
const ENDING =
  '\\d+(?![\\d.,]*\\d ?[x×%]|\\d| ?[x×%](?!\\d)' +
  '| (?:rows?|segments?|moles?|mines?|diamonds?|rounds?|eggs?|times|hits|wins|cards?|flips?|bars)(?!\\p{L}))';

const SLOTS = {
  /** A whole number. */
  N: `${NOT_WITHIN_NUMBER}(?<!\\p{L})\\d+${NUMBER_ENDS}`,
  NUM: `${NOT_WITHIN_NUMBER}\\d+(?:\\.\\d+)?(?!${NO_LETTER}|[.,]\\d)${NOT_COUNTED}`,
  /** As '2.5', '1,000' or '10k'. */
  MULT: `${NOT_WITHIN_NUMBER}${MULTIPLIER}${NUMBER_ENDS}`,
  /** Money, as '0.10', '1,000' or '1 000'. */
  AMOUNT: `\\d[\\d,]*(?: ${NO_MULTIPLIER}\\d{3})*(?:\\.\\d+)?(?!\\d)`,
  /** The same with its currency and whatever else clings to it, as "$1'000", '0,10$' or '1 k'. */
  PRICE: `(?:usd ?)?(?:\\p{Sc} )?${MONEY}(?:[^\\p{L}\\p{N}\\n]${NO_MULTIPLIER}${MONEY})*(?: (?:k|thousand|million)(?!\\p{L}))?`,
  X: '[x×](?!\\p{L})',
  /** Whole numbers of which all are meant. */
  LIST: `${NOT_WITHIN_NUMBER}\\d+(?:${ALL_OF}\\d+)*${NUMBER_ENDS}`,
  /** Results of which any will do. */
  NUMS: `${NOT_WITHIN_NUMBER}\\d+(?:\\.\\d+)?(?:${ANY_OF}\\d+(?:\\.\\d+)?)*(?!${NO_LETTER}|[.,]\\d)${NOT_COUNTED}`,
  RANK: `(?<!${NO_LETTER})${RANK}(?!${NO_LETTER})`,
  /** As 'Ks' or "7's". */
  RANKS: `(?<!${NO_LETTER})${RANK}['’]?s(?!${NO_LETTER})`,
  /** One range of digits or several: '100-199 or 300-399'. */
  RANGES: `${RANGE}(?:(?: ?, ?| )(?:(?:or|and) )?${RANGE})*(?!\\d)`,
  /** '300 and 350' */
  SPAN: '\\d{1,18} (?:and|to) \\d{1,18}(?!\\d)',
  /** '05, 15, 25, etc.' */
  ROW: '\\d+(?:(?: ?, ?| )(?:(?:or|and) )?\\d+)+ ?,? ?(?:etc\\.?|\\.\\.\\.|…)',
  /** '7' or '05, 15 or 25' */
  ENDINGS: `${ENDING}(?:(?: ?[,/] ?(?:(?:or|and) )?| (?:or|and) )${ENDING})*`,
  /** The same with blanks alone between them. */
  LOOSE: `${ENDING}(?:(?: ?, ?| )(?:(?:or|and) )?${ENDING})+`,
  /** What stands for something without a word. */
  SIGNS: '[^\\p{L}\\p{N}.;!?]+',
  /** Up to the end of the sentence or of its line. */
  REST: '[^.!?\\n]+',
  LEVEL: `(?<!${NO_LETTER})(?:low|easy|medium|high|hard|expert|master|beginner|intermediate|advanced)(?!${NO_LETTER})`,
} as const;

const phrases = new Map<string, RegExp>();

/** Finds every place of a phrase. White space after it belongs to it. */
export function phrase(notation: string): RegExp {
  const known = phrases.get(notation);
  if (known) return known;
  const pattern = new RegExp(read(notation), 'giu');
  phrases.set(notation, pattern);
  return pattern;
}

/** Whether a text says it. */
export function says(text: string, ...notations: readonly string[]): boolean {
  return notations.some((notation) => text.search(phrase(notation)) >= 0);
}

const PIECES = /\s+|\\(.)|\{([A-Z]+)\}|([[\](){}|])|([\p{L}\p{N}]+(?:['’][\p{L}]+)?)|(.)/gu;
const BRACKETS: Readonly<Record<string, string>> = {
  '[': '(?:',
  ']': ')?',
  '(': '(?:',
  ')': ')',
  '{': '(',
  '}': ')',
  '|': '|',
};

function read(notation: string): string {
  return notation.replace(PIECES, (piece, escaped, slot, bracket, word, sign) => {
    if (slot) return `(${SLOTS[slot as keyof typeof SLOTS]})\\s*`;
    if (bracket) return BRACKETS[bracket] ?? '';
    if (word) return `(?<!${NO_LETTER})${word.replace(/['’]/, "['’]")}(?!${NO_LETTER})\\s*`;
    if (escaped || sign) return `${(escaped ?? sign).replace(/[$^*+?.\\/()[\]{}|]/, '\\$&')}\\s*`;
    return piece.trim();
  });
}
