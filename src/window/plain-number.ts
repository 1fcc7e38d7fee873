/**
 * Replaces the digits and points of Chinese, Japanese, Arabic and Persian keyboards with plain ones. But "²" and
 * "½", which European keyboards have, must not become 2 and 12.
 */
export function plainCharacters(text: string): string {
  return text
    .replace(/\p{No}/gu, '?')
    .normalize('NFKC')
    .replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16))
    .replace(/[。٫]/g, '.')
    .replace(/،/g, ',')
    .replace(/[’٬]/g, "'");
}

export interface NumberReading {
  /** The number must be whole, so "1,000" can only mean one thousand. */
  readonly isWhole?: boolean;
  /** The currency of the field, in capitals. Only its own sign or code may stand beside the number. */
  readonly currency?: string | undefined;
}

/**
 * Returns a pasted number in plain form: "1.234,5" becomes "1234.5". Null: the text is no number, or players
 * read it in different ways. "1,000" is one thousand for some and one for others.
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

/** Returns what may stand beside an amount of this currency, for example "USD" and "$". */
function signsOf(currency: string): readonly string[] {
  // The browser knows signs only for codes of three letters, and fails on all others.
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
