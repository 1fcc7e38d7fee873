import { type Fields, isRecord } from '../../../common/json.ts';

/**
 * Returns the bet and the records in it, two levels deep. For parts of an answer whose names are not known:
 * the caller finds them by their fields.
 */
export function recordsWithin(bet: Fields): readonly Fields[] {
  const inner = Object.values(bet).filter(isRecord);
  return [bet, ...inner, ...inner.flatMap((record) => Object.values(record).filter(isRecord))];
}
