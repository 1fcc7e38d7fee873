import { type Fields, isRecord } from '../../../common/json.ts';

/**
 * A bet, its records and theirs. The casino tells nowhere how some parts of its answers are called, so they are known
 * by their shape: look for it in here.
 */
export function recordsWithin(bet: Fields): readonly Fields[] {
  const inner = Object.values(bet).filter(isRecord);
  return [bet, ...inner, ...inner.flatMap((record) => Object.values(record).filter(isRecord))];
}
