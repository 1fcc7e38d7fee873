/** Digits and points as keyboards for Chinese, Japanese, Arabic or Persian write them, in plain ones. */
export function plainCharacters(text: string): string {
  return text
    .normalize('NFKC')
    .replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16))
    .replace(/[。٫]/g, '.')
    .replace(/،/g, ',')
    .replace(/[’٬]/g, "'");
}

/** What stands around a number where it is copied: "$5", "0.5 BTC", "2.00x", "49.5%". */
const COMPANY = /^(?:\p{Sc}|[A-Z]{3,5}\s)|(?:\p{Sc}|\s[A-Z]{3,5}|[x×%])$/gu;

/**
 * A pasted number with a point and no other sign: "1.234,5" is "1234.5". Null for what is none, and for what may be
 * two: "1,000" is a thousand for one player and one for another. A whole number (`isWhole`) can only be the thousand.
 */
export function plainNumber(text: string, isWhole = false): string | null {
  const number = plainCharacters(text).trim().replace(COMPANY, '').trim();
  if (!isWhole && /^[1-9]\d{0,2},\d{3}$/.test(number)) return null;
  const isDecimal = !isWhole && /^\d+\.\d+$/.test(number);
  const thousands = /^[1-9]\d{0,2}([., '])(?:\d{2,3}\1)*\d{3}(?:(?!\1)[.,]\d*)?$/.exec(number)?.[1];
  const whole = thousands && !isDecimal ? number.replaceAll(thousands, '') : number;
  const plain = whole.replace(',', '.');
  return /^[-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?$/i.test(plain) ? plain : null;
}
