/** The player's stop rules about the digits of public numbers. The texts are stored as typed. */
export interface RhSettings {
  readonly enabled: boolean;
  readonly containsEnabled: boolean;
  readonly contains: string;
  readonly last3Enabled: boolean;
  readonly last3: string;
  readonly endsEnabled: boolean;
  readonly ends: string;
  readonly endsRangesEnabled: boolean;
  readonly endsRanges: string;
  readonly parityEnabled: boolean;
  readonly parity: 'odd' | 'even';
}

export interface BetIdEvaluation {
  /** The switch is on, and at least one rule is selected. */
  readonly enabledAny: boolean;
  readonly matched: boolean;
  readonly digits: string;
}

export interface FinalDigitRange {
  readonly min: bigint;
  readonly max: bigint;
  /** The number of last digits that are compared. */
  readonly width: number;
}

const MAX_RANGES = 64;

/** Whether a label shows a public number, for example "casino:123456". */
export function isPublicLabel(label: string): boolean {
  return /^(?:casino|house):\d+$/.test(label);
}

export function evaluateBetId(settings: RhSettings, label: string): BetIdEvaluation {
  if (!settings.enabled) return { enabledAny: false, matched: false, digits: '' };
  const digits = label.replace(/\D/g, '');
  const enabledAny =
    settings.containsEnabled ||
    settings.last3Enabled ||
    settings.endsEnabled ||
    settings.parityEnabled ||
    settings.endsRangesEnabled;
  return { enabledAny, matched: enabledAny && matchBetIdDigits(settings, digits), digits };
}

/**
 * Whether all selected rules match. A rule without a valid value never matches. Challenges check their numbers
 * with `common/challenges/bet-id.ts`, which must agree.
 */
function matchBetIdDigits(settings: RhSettings, digits: string): boolean {
  if (!digits) return false;
  const some = (text: string, passes: (value: string) => boolean) => parseDigitList(text).some(passes);
  if (settings.containsEnabled && !some(settings.contains, (value) => digits.includes(value))) return false;
  if (settings.last3Enabled && !some(settings.last3, (value) => digits.slice(-3).includes(value)))
    return false;
  if (settings.endsEnabled && !some(settings.ends, (value) => digits.endsWith(value))) return false;
  if (settings.parityEnabled && (Number(digits.at(-1)) % 2 === 1) !== (settings.parity === 'odd'))
    return false;
  return !settings.endsRangesEnabled || inRanges(digits, parseDigitRanges(settings.endsRanges));
}

function parseDigitList(text: string): string[] {
  return text
    .split(/[\s,]+/)
    .map((piece) => piece.replace(/\D/g, ''))
    .filter(Boolean);
}

/** Whether a public number can match a rule with this text. If none can, the rule would never stop a run. */
export const isUsable = {
  digits: (text: string) => parseDigitList(text).length > 0,
  last3: (text: string) => parseDigitList(text).some(({ length }) => length <= 3),
  ranges: (text: string) => parseDigitRanges(text) !== null,
};

/** Null: at least one of the ranges is invalid. */
export function parseDigitRanges(text: string): FinalDigitRange[] | null {
  const pieces = text.trim().split(/[\s,]+/);
  if (pieces.length > MAX_RANGES) return null;
  const ranges: FinalDigitRange[] = [];
  for (const piece of pieces) {
    const [, low = '', high = ''] = /^(\d{1,18})-(\d{1,18})$/.exec(piece) ?? [];
    if (!low || low.length !== high.length || BigInt(low) > BigInt(high)) return null;
    ranges.push({ min: BigInt(low), max: BigInt(high), width: low.length });
  }
  return ranges;
}

function inRanges(digits: string, ranges: readonly FinalDigitRange[] | null): boolean {
  return (ranges ?? []).some(({ min, max, width }) => {
    if (digits.length < width) return false;
    const final = BigInt(digits.slice(-width));
    return final >= min && final <= max;
  });
}
