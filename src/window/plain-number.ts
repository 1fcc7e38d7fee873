/** Digits and points as keyboards for Chinese, Japanese, Arabic or Persian write them, in plain ones. */
export function plainCharacters(text: string): string {
  return text
    .normalize('NFKC')
    .replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16))
    .replace(/[。٫]/g, '.')
    .replace(/،/g, ',')
    .replace(/[’٬]/g, "'");
}

export interface NumberReading {
  /** "1,000" can only be the thousand. */
  readonly isWhole?: boolean;
  /** The currency of the field, in capitals. "$5" is 5 in dollars only, and "0.5 BTC" is half of nothing else. */
  readonly currency?: string | undefined;
}

/**
 * A pasted number with a point and no other sign: "1.234,5" is "1234.5". Null for what is none, and for what may be
 * two: "1,000" is a thousand for one player and one for another.
 */
export function plainNumber(text: string, { isWhole, currency }: NumberReading = {}): string | null {
  const number = withoutSign(plainCharacters(text).trim(), currency ? signsOf(currency) : ['x', '×', '%']);
  if (!isWhole && /^[1-9]\d{0,2},\d{3}$/.test(number)) return null;
  const isDecimal = !isWhole && /^\d+\.\d+$/.test(number);
  const thousands = /^[1-9]\d{0,2}([., '])(?:\d{2,3}\1)*\d{3}(?:(?!\1)[.,]\d*)?$/.exec(number)?.[1];
  const whole = thousands && !isDecimal ? number.replaceAll(thousands, '') : number;
  const plain = whole.replace(',', '.');
  return /^[-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?$/i.test(plain) ? plain : null;
}

/** What stands around an amount where it is copied: "$5", "5 USD". */
function signsOf(currency: string): readonly string[] {
  // Coins with names of other lengths have no sign, and are none to the browser.
  if (!/^[A-Z]{3}$/.test(currency)) return [currency];
  const parts = new Intl.NumberFormat('en', {
    style: 'currency',
    currency,
    currencyDisplay: 'narrowSymbol',
  }).formatToParts(0);
  return [currency, ...parts.flatMap(({ type, value }) => (type === 'currency' ? value : []))];
}

function withoutSign(text: string, signs: readonly string[]): string {
  for (const sign of signs) {
    if (text.startsWith(sign)) return text.slice(sign.length).trim();
    if (text.endsWith(sign)) return text.slice(0, -sign.length).trim();
  }
  return text;
}
