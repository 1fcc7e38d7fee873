import { messageOf } from '../../common/errors.ts';
import type { CopyRecord } from '../../common/sports/copies.ts';
import type { SportBetRecord } from './bets.ts';
import type { CopyBooks } from './books.ts';
import type { SportsCasino } from './casino.ts';
import { SportsFailure } from './failure.ts';
import { isSettled } from './own-bets.ts';

/** What became of a copy. */
export type CopyEnd =
  | { readonly fate: 'answered'; readonly copy: CopyRecord }
  | { readonly fate: 'uncertain'; readonly copy: CopyRecord; readonly failure: SportsFailure }
  /** Without a failure, it was not wanted any more. */
  | { readonly fate: 'refused' | 'not sent'; readonly failure?: SportsFailure };

/**
 * Places one copy. The order of its steps is what keeps a bet from being placed twice:
 *
 * 1. The copy is in the books, on the disk. When that fails, it ends here and nothing is sent.
 * 2. The request leaves, once. Whatever dies from now on, the books know of the copy, and its bet stays blocked.
 * 3. Only a copy that was certainly not placed is taken out of the books again.
 *
 * Null: something of this bet has been copied before.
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
  /** Asked right before the request leaves: the player may have pressed Stop meanwhile. */
  readonly isWanted: () => boolean;
}

/** The request is over, but the books could not be told. They go on to hold the bet. */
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
    // What nobody foresaw proves nothing.
    const failure = error instanceof SportsFailure ? error : new SportsFailure('uncertain', String(error));
    const { fate, betId } = failure;
    return fate === 'uncertain'
      ? { fate, failure, copy: { ...copy, id: betId, state: 'uncertain' } }
      : { fate, failure };
  }
}
