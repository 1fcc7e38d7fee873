import { challengeSetup } from '../kit/challenge.ts';
import { findPattern } from './challenge.ts';
import type { CoinSide } from './throws.ts';

/** Announcements also name the sides by their colours. */
const SIDES: Readonly<Record<string, CoinSide>> = {
  heads: 'heads',
  tails: 'tails',
  yellow: 'heads',
  blue: 'tails',
};

export const setupFor = challengeSetup(
  { settings: ['rounds', 'side'], goals: ['multiplier', 'hits', 'sequence', 'result'] },
  (rule, pays) => {
    const { sequence, result } = rule.stop;
    const named = [rule.side, result === 'win' ? undefined : result];
    return findPattern({ rule, pays, words: SIDES, sequence, named, any: 'tails' });
  },
);
