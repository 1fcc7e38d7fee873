import { phrase, says } from '../phrase.ts';
import type { BetIdRule, ChallengeGameId, ChallengeGoal, ChallengeRuleConfig } from '../rule.ts';

type Draft<T> = { -readonly [Key in keyof T]: T[Key] };

export const ANY_ORDER = 'in any [particular] order';

/** The text before and after a phrase. */
export interface Place {
  readonly before: string;
  readonly after: string;
}

/** Returns `false` to leave the phrase in the text. */
type Understand = (groups: readonly (string | undefined)[], place: Place) => unknown;

/**
 * The rules of one game while they are read. Phrases that were understood are removed from the text. If
 * anything is left at the end, a person must read the rules.
 */
export class RuleReading {
  text: string;
  /** As they were announced. */
  readonly rules: string;
  readonly game: ChallengeGameId;
  readonly config: Draft<Omit<ChallengeRuleConfig, 'stop' | 'betId' | 'minUSD'>> & {
    betId?: Draft<BetIdRule>;
  };
  readonly goal: Draft<ChallengeGoal> = {};
  readonly reasons: string[] = [];

  constructor(game: ChallengeGameId, rules: string) {
    this.game = game;
    this.config = { game };
    this.rules = this.text = rules;
  }

  doubt(reason: string): void {
    this.reasons.push(reason);
  }

  says(...notations: readonly string[]): boolean {
    return says(this.text, ...notations);
  }

  /**
   * Removes all places of a phrase from the text, unless `understand` returns `false`. Leaves a full stop, so
   * that the words around the phrase don't form a new one: 'Hit at least 2x 3 times' must not become 'Hit 3
   * times'. Without `understand`, leaves only a space.
   */
  take(wording: string | RegExp, understand?: Understand): void {
    const pattern = typeof wording === 'string' ? phrase(wording) : wording;
    const { text } = this;
    this.text = text.replace(pattern, (found: string, ...rest: unknown[]) => {
      const at = rest.findIndex((value) => typeof value === 'number');
      const groups = rest.slice(0, at).map((group) => (group as string | undefined)?.trim());
      const start = rest[at] as number;
      const place = { before: text.slice(0, start), after: text.slice(start + found.length) };
      if (!understand) return ' ';
      return understand(groups, place) === false ? found : '. ';
    });
  }

  /** Reads and removes two or more of the words in a row, joined by commas, arrows, "then" or "and". */
  takeSequence(words: string, understand: (found: readonly string[]) => void): void {
    const word = `(?<![\\p{L}\\p{N}])(?:${words.replaceAll(' ', '')})(?![\\p{L}\\p{N}])`;
    const joint = '\\s*(?:,\\s*(?:then|and)?|->|[>→-]|then|and)\\s*';
    this.text = this.text.replace(new RegExp(`${word}(?:${joint}${word})+`, 'giu'), (found) => {
      understand((found.match(new RegExp(word, 'giu')) ?? []).map((each) => each.toLowerCase()));
      return ' ';
    });
  }

  /** Replaces a phrase with other words that mean the same. */
  rewrite(wording: string | RegExp, other: string): void {
    this.text = this.text.replace(typeof wording === 'string' ? phrase(wording) : wording, other);
  }

  /** Stores a setting. Two different values for it are a conflict. */
  set<Key extends keyof RuleReading['config']>(key: Key, value: RuleReading['config'][Key] | null): void {
    this.#write(this.config, key, value);
  }

  aim<Key extends keyof ChallengeGoal>(key: Key, value: ChallengeGoal[Key] | null): void {
    this.#write(this.goal, key, value);
  }

  expectBetId<Key extends keyof BetIdRule>(key: Key, value: BetIdRule[Key]): void {
    this.config.betId ??= {};
    this.#write(this.config.betId, key, value);
  }

  #write<T extends object, Key extends keyof T>(target: T, key: Key, value: T[Key] | null | undefined): void {
    if (value === null || value === undefined || (typeof value === 'number' && !Number.isFinite(value))) {
      this.doubt('unsupported-rules');
    } else if (Object.hasOwn(target, key) && JSON.stringify(target[key]) !== JSON.stringify(value)) {
      this.doubt('conflicting-rules');
    } else {
      target[key] = value;
    }
  }
}

const SUFFIXES: Readonly<Record<string, number>> = { k: 1e3, m: 1e6, b: 1e9, t: 1e12 };

/** Reads '2.5', '1,000' and '10k'. Null for '2.5x', and for '10.000', which is ambiguous. */
export function parseRuleNumber(text: string | undefined): number | null {
  const match = /^(\d+(?:\.\d+)?) ?([kmbt])?$/i.exec((text ?? '').trim().replaceAll(',', ''));
  if (!match || /^[1-9]\d{0,2}\.\d{3}$/.test(match[1]!)) return null;
  const value = Number(match[1]) * (SUFFIXES[match[2]?.toLowerCase() ?? ''] ?? 1);
  return Number.isFinite(value) ? value : null;
}

export function isWholeBetween(value: number, low: number, high: number): boolean {
  return Number.isInteger(value) && value >= low && value <= high;
}
