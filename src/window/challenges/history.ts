import type { ChallengeGame } from '../../common/challenges/challenge.ts';
import type { PastChallenge } from '../../common/challenges/feed.ts';
import { normalizeGame } from '../../common/challenges/rules/parse.ts';
import { isRecord, textOf } from '../../common/json.ts';
import { plural } from '../../common/plural.ts';
import { parseAmount } from '../../common/replies.ts';
import { element } from '../dom.ts';
import { drawGameCard } from './game-card.ts';
import type { MonitorState } from './monitor.ts';

const DAYS = 5;

export interface PastDay {
  /** The beginning of the day in the player's time zone. */
  readonly start: number;
  /** The latest first. */
  readonly challenges: readonly PastChallenge[];
}

/** Returns the challenges of the last five days. Adds the one that has just ended, if the feed lacks it. */
export function pastDays(state: MonitorState, now: number): readonly PastDay[] {
  const { sessionId, startMessageAt, games, minUSD, phase, history } = state;
  const current: readonly PastChallenge[] =
    phase === 'ended' && sessionId && startMessageAt && games.length > 0
      ? [{ sessionId, startMessageAt, minUSD, games: games.map((game) => ({ ...game })) }]
      : [];
  const others = history.filter((challenge) => games.length === 0 || challenge.sessionId !== sessionId);
  const earliest = new Date(now);
  earliest.setHours(0, 0, 0, 0);
  earliest.setDate(earliest.getDate() - (DAYS - 1));

  const days = new Map<number, PastChallenge[]>();
  const startOf = (challenge: PastChallenge) => Date.parse(challenge.startMessageAt);
  const shown = [...current, ...others]
    .filter((challenge) => challenge.games.length > 0)
    .filter((challenge) => startOf(challenge) >= earliest.getTime() && startOf(challenge) <= now)
    .sort((a, b) => startOf(b) - startOf(a));
  for (const challenge of shown) {
    const day = new Date(startOf(challenge)).setHours(0, 0, 0, 0);
    days.set(day, [...(days.get(day) ?? []), challenge]);
  }
  return [...days].map(([start, challenges]) => ({ start, challenges }));
}

/**
 * `isOpen` stores which days the player has opened or closed. `isAlone`: there is no current challenge, so
 * the latest day is open at first.
 */
export function drawHistory(
  days: readonly PastDay[],
  now: number,
  { isOpen, isAlone }: { readonly isOpen: Map<number, boolean>; readonly isAlone: boolean },
): readonly HTMLElement[] {
  return days.map(({ start, challenges }, place) => {
    const count = challenges.reduce((sum, { games }) => sum + games.length, 0);
    const summary = element(
      'summary',
      {},
      element('b', {}, dayLabel(start, now)),
      element('span', { class: 'muted' }, `${count} ${plural(count, 'game')}`),
    );
    const day = element(
      'details',
      {
        class: 'challenges-history-day',
        'data-day': start,
        open: isOpen.get(start) ?? (isAlone && place === 0),
      },
      summary,
      ...challenges.map(drawChallenge),
    );
    // At the click, `open` still has its old value.
    summary.addEventListener('click', () => isOpen.set(start, !day.open));
    return day;
  });
}

function drawChallenge(challenge: PastChallenge): HTMLElement {
  const time = new Date(challenge.startMessageAt).toLocaleTimeString('en-US', {
    hour: 'numeric',
    minute: '2-digit',
  });
  return element(
    'section',
    { class: 'challenge-history-session' },
    element('h4', {}, `Challenge · ${time}`),
    element(
      'div',
      { class: 'challenges-games' },
      ...challenge.games.map((game, place) =>
        drawGameCard(readPastGame(game, place, challenge.minUSD), 'past'),
      ),
    ),
  );
}

/** The challenge service writes these records. Missing fields, or those of a wrong type, are unknown. */
export function readPastGame(
  record: PastChallenge['games'][number],
  place: number,
  minUSD: unknown,
): ChallengeGame {
  const number = (value: unknown) => {
    const read = parseAmount(value);
    return Number.isNaN(read) ? null : read;
  };
  return {
    index: number(record.index) ?? place + 1,
    name: textOf(record.name),
    game: normalizeGame(record.game) ?? normalizeGame(record.name),
    winners: number(record.winners),
    capacity: number(record.capacity) ?? 0,
    finished: true,
    pending: false,
    rules: [record.rules].flat().map(lineOf).filter(Boolean).join('\n'),
    minUSD: number(record.minUSD) ?? number(minUSD),
    config: null,
    reviewReasons: [],
  };
}

/** Returns the text of a rule, which is a string or a record. */
function lineOf(rule: unknown): string {
  return textOf(isRecord(rule) ? (rule.text ?? rule.label) : rule);
}

function dayLabel(start: number, now: number): string {
  const today = new Date(now).setHours(0, 0, 0, 0);
  if (start === today) return 'Today';
  if (start === new Date(today).setDate(new Date(today).getDate() - 1)) return 'Yesterday';
  const isThisYear = new Date(start).getFullYear() === new Date(now).getFullYear();
  return new Date(start).toLocaleDateString('en-US', {
    month: 'short',
    day: 'numeric',
    ...(!isThisYear && { year: 'numeric' }),
  });
}
