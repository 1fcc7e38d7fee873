/*
 * The phrases of announcements have a notation of their own:
 *
 *   phrase('[choose | use] {N} {mines | mine} [in the settings]')
 *
 * Words match in upper and lower case, with any white space between them. [..] is optional, (a | b) is a
 * choice, and {a | b} is a choice that is returned. {N} is a pattern from `SLOTS`, and is returned too. Other
 * signs match themselves, as do []{}()| after a backslash. A number never goes on in the next line.
 */

const NO_LETTER = '[\\p{L}\\p{N}]';
const NOT_WITHIN_NUMBER = '(?<!\\d|\\d[.,])';
const NUMBER_ENDS = '(?!\\d|[.,]\\d)';
const MULTIPLIER = '(?:\\d{1,3}(?:,\\d{3})+|\\d+)(?:\\.\\d+)?(?: ?[kmbt](?![a-wyz\\d]))?';
/** In '5 times', the number is a count and no result. */
const NOT_COUNTED = '(?! ?(?:times|hits|wins|rounds?)(?!\\p{L}))';
/** 'Match 7 and 18' asks for both numbers, and 'Match 7 or 18' for only one of them. */
const ALL_OF = '(?: ?, ?(?:and )?| and | ?& ?)';
const ANY_OF = '(?: ?, ?(?:or )?| or )';
const RANK = `(?:10|[2-9]|[ajqk]|ace|king|queen|jack)`;
const RANGE = '\\d{1,18} ?[-–—] ?\\d{1,18}';
const MONEY = '\\p{Sc}?\\d[\\d.,\\p{L}\\p{Sc}]*';
/** In 'Min bet $1, 100x or more', the amount is $1 and not $1,100. */
const NO_MULTIPLIER = '(?!(?:0\\.|[1-9])[\\d.,]* ?(?:[kmbt] ?)?[x×](?!\\p{L}))';
/** The last digits of a public number. In '3 rows' or '10x', the number is something else. */
const ENDING =
  '\\d+(?![\\d.,]*\\d ?[x×%]|\\d| ?[x×%](?!\\d)' +
  '| (?:rows?|segments?|moles?|mines?|diamonds?|rounds?|eggs?|times|hits|wins|cards?|flips?|bars)(?!\\p{L}))';

const SLOTS = {
  /** A whole number. */
  N: `${NOT_WITHIN_NUMBER}(?<!\\p{L})\\d+${NUMBER_ENDS}`,
  NUM: `${NOT_WITHIN_NUMBER}\\d+(?:\\.\\d+)?(?!${NO_LETTER}|[.,]\\d)${NOT_COUNTED}`,
  /** For example '2.5', '1,000' or '10k'. */
  MULT: `${NOT_WITHIN_NUMBER}${MULTIPLIER}${NUMBER_ENDS}`,
  /** Money without its currency, for example '0.10', '1,000' or '1 000'. */
  AMOUNT: `\\d[\\d,]*(?: ${NO_MULTIPLIER}\\d{3})*(?:\\.\\d+)?(?!\\d)`,
  /** Money with its currency, in any spelling, for example "$1'000", '0,10$' or '1 k'. */
  PRICE: `(?:usd ?)?(?:\\p{Sc} )?${MONEY}(?:[^\\p{L}\\p{N}\\n]${NO_MULTIPLIER}${MONEY})*(?: (?:k|thousand|million)(?!\\p{L}))?`,
  X: '[x×](?!\\p{L})',
  /** Whole numbers that are all required. */
  LIST: `${NOT_WITHIN_NUMBER}\\d+(?:${ALL_OF}\\d+)*${NUMBER_ENDS}`,
  /** Results of which one is enough. */
  NUMS: `${NOT_WITHIN_NUMBER}\\d+(?:\\.\\d+)?(?:${ANY_OF}\\d+(?:\\.\\d+)?)*(?!${NO_LETTER}|[.,]\\d)${NOT_COUNTED}`,
  RANK: `(?<!${NO_LETTER})${RANK}(?!${NO_LETTER})`,
  /** For example 'Ks' or "7's". */
  RANKS: `(?<!${NO_LETTER})${RANK}['’]?s(?!${NO_LETTER})`,
  /** One or more ranges of digits: '100-199 or 300-399'. */
  RANGES: `${RANGE}(?:(?: ?, ?| )(?:(?:or|and) )?${RANGE})*(?!\\d)`,
  /** '300 and 350' */
  SPAN: '\\d{1,18} (?:and|to) \\d{1,18}(?!\\d)',
  /** '05, 15, 25, etc.' */
  ROW: '\\d+(?:(?: ?, ?| )(?:(?:or|and) )?\\d+)+ ?,? ?(?:etc\\.?|\\.\\.\\.|…)',
  /** '7' or '05, 15 or 25' */
  ENDINGS: `${ENDING}(?:(?: ?[,/] ?(?:(?:or|and) )?| (?:or|and) )${ENDING})*`,
  /** Like `ENDINGS`, but there may be only spaces between the numbers. */
  LOOSE: `${ENDING}(?:(?: ?, ?| )(?:(?:or|and) )?${ENDING})+`,
  /** Emoji and other signs that stand for words. */
  SIGNS: '[^\\p{L}\\p{N}.;!?]+',
  /** The rest of the sentence, or of its line. */
  REST: '[^.!?\\n]+',
  LEVEL: `(?<!${NO_LETTER})(?:low|easy|medium|high|hard|expert|master|beginner|intermediate|advanced)(?!${NO_LETTER})`,
} as const;

const phrases = new Map<string, RegExp>();

/** Returns a pattern that finds all places of a phrase, with the white space after it. */
export function phrase(notation: string): RegExp {
  const known = phrases.get(notation);
  if (known) return known;
  const pattern = new RegExp(read(notation), 'giu');
  phrases.set(notation, pattern);
  return pattern;
}

/** Whether the text contains one of the phrases. */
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
