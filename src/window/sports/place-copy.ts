import { messageOf } from '../../common/errors.ts';
import type { CopyRecord } from '../../common/sports/copies.ts';
import type { SportBetRecord } from './bets.ts';
import type { CopyBooks } from './books.ts';
import type { SportsCasino } from './casino.ts';
import { SportsFailure } from './failure.ts';
import { isSettled } from './own-bets.ts';

export type CopyEnd =
  | { readonly fate: 'answered'; readonly copy: CopyRecord }
  | { readonly fate: 'uncertain'; readonly copy: CopyRecord; readonly failure: SportsFailure }
  /** Without a failure, the copy was no longer wanted. */
  | { readonly fate: 'refused' | 'not sent'; readonly failure?: SportsFailure };

/**
 * Places one copy. The order of the steps ensures that no bet is copied twice:
 *
 * 1. The copy is recorded on the disk. If that fails, nothing is sent.
 * 2. The request is sent once. Even if the application crashes now, the record blocks the bet.
 * 3. Only if the copy was certainly not placed, its record is deleted.
 *
 * Returns null if the bet or its selections were copied before.
 */
export async function placeCopy(
  { casino, books, isWanted }: CopyDesk,
  copy: CopyRecord,
  bet: SportBetRecord,
): Promise<CopyEnd | null> {
  if (!(await books.reserve(copy))) return null;
  const end = isWanted() ? await send(casino, copy, bet) : ({ fate: 'not sent' } as const);
  if ('copy' in end) await books.keep([end.copy]).catch(failAfter(end));
  else await books.release(copy).catch(failAfter(end));
  return end;
}

export interface CopyDesk {
  readonly casino: Pick<SportsCasino, 'place'>;
  readonly books: Pick<CopyBooks, 'reserve' | 'keep' | 'release'>;
  /** Called right before the request is sent, because the player may have pressed Stop. */
  readonly isWanted: () => boolean;
}

/** The request has ended, but the result could not be saved. The old record still blocks the bet. */
export class BooksBehind extends Error {
  constructor(
    readonly end: CopyEnd,
    cause: unknown,
  ) {
    super(messageOf(cause), { cause });
  }
}

const failAfter = (end: CopyEnd) => (cause: unknown) => {
  throw new BooksBehind(end, cause);
};

async function send(
  casino: Pick<SportsCasino, 'place'>,
  copy: CopyRecord,
  bet: SportBetRecord,
): Promise<CopyEnd> {
  try {
    const placed = await casino.place(copy, bet);
    const row = {
      ...placed,
      active: placed.active ?? true,
      createdAt: placed.createdAt || copy.createdAt,
      event: bet.event,
      outcomes: bet.outcomes,
    };
    return {
      fate: 'answered',
      copy: { ...copy, id: placed.id, row, state: isSettled(row) ? 'settled' : 'accepted' },
    };
  } catch (error) {
    // After an unexpected error, the bet may have been placed.
    const failure = error instanceof SportsFailure ? error : new SportsFailure('uncertain', String(error));
    const { fate, betId } = failure;
    return fate === 'uncertain'
      ? { fate, failure, copy: { ...copy, id: betId, state: 'uncertain' } }
      : { fate, failure };
  }
}
