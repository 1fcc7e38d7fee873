import { findGameHeadings } from './announcement.ts';
import type { ChallengeEligibility } from './challenge.ts';
import { says } from './phrase.ts';
import { DAY_MS } from './text.ts';

export interface Conditions {
  readonly eligibility: ChallengeEligibility;
  /** When the challenge ends, in ms. Null: not announced. */
  readonly deadline: number | null;
  readonly reasons: readonly string[];
}

/** For example 'VIP only (Silver and above)'. */
const VIP_LEVEL = /\b(?:only\s+vip\s+users|vip\s+only)\s*\(\s*(\w+)(?:\s+vip)?\s+and\s+above\s*\)/i;

/** Reads who may take part, and until when. */
export function readConditions(text: string, published: number): Conditions {
  const head = text.slice(0, findGameHeadings(text)[0]?.start);
  const excluded = /winners\s+from\s+the\s+previous\s+(\d+|two)\s+parts\s+cannot\s+participate/i.exec(
    head,
  )?.[1];
  const vipLevel = VIP_LEVEL.exec(head)?.[1]?.toLowerCase();
  const noRepeatedWinners = says(head, 'winners cannot be repeated across games');
  const eligibility: ChallengeEligibility = {
    ...(vipLevel === 'bronze' && { minimumVipLevel: vipLevel }),
    ...(excluded && { excludePreviousParts: excluded.toLowerCase() === 'two' ? 2 : Number(excluded) }),
    ...(noRepeatedWinners && { noRepeatedWinners }),
  };
  const { deadline, isSure } = readDeadline(text, published);
  // The application doesn't know whether the player has won before, or has one of the higher VIP levels.
  const mayBeExcluded = excluded || noRepeatedWinners || (vipLevel && vipLevel !== 'bronze');
  return {
    eligibility,
    deadline,
    reasons: [
      ...(mayBeExcluded ? ['eligibility-unconfirmed'] : []),
      ...(isSure ? [] : ['deadline-unconfirmed']),
    ],
  };
}

const ENDS_AT = 'challenge\\s+ends?\\s+at\\b';
const DEADLINE = new RegExp(`${ENDS_AT}\\s+(\\d{1,2})(?::(\\d{2}))?\\s*(am|pm)?\\s+utc\\b`, 'gi');

function readDeadline(text: string, published: number): { deadline: number | null; isSure: boolean } {
  const times = [...text.matchAll(DEADLINE)].map(([, hour, minute = '0', half]) =>
    nextTime(Number(hour), Number(minute), half?.toLowerCase(), published),
  );
  const known = times.filter((time) => time !== null);
  const isNamed = new RegExp(ENDS_AT, 'i').test(text);
  return {
    deadline: known.at(-1) ?? null,
    isSure: known.length === times.length && new Set(known).size <= 1 && isNamed === times.length > 0,
  };
}

/** Returns the first moment after `published` with this time of day in UTC. Null: there is no such time. */
function nextTime(hour: number, minute: number, half: string | undefined, published: number): number | null {
  const isOnClock = half ? hour >= 1 && hour <= 12 : hour <= 23;
  if (!isOnClock || minute > 59) return null;
  const fullHour = half ? (hour % 12) + (half === 'pm' ? 12 : 0) : hour;
  const time = new Date(published).setUTCHours(fullHour, minute, 0, 0);
  return time < published ? time + DAY_MS : time;
}
