import { COMPUTER_BUSY } from '../../common/bridge.ts';
import { type Fate, fateOf } from '../../common/fate.ts';
import { fieldsOf } from '../../common/json.ts';
import { areRefusals, asksForLogin, type CasinoError } from '../../common/refusals.ts';
import type { OwnSportBet } from '../../common/sports/copies.ts';
import { explain, LOGIN_ADVICE } from '../casino/answer.ts';
import { CHECK_ADVICE, wantsPerson } from '../casino/check-page.ts';

/** No other bet would fare better. */
const CONCERNS_ALL = /balance|funds|not ?authenticated|not ?authorized|forbidden|minimum ?bet|amount must/i;

const LONGEST_MESSAGE = 600;

/** A sports request that failed, and what is known of it. */
export class SportsFailure extends Error {
  override readonly name = 'SportsFailure';
  readonly fate: Exclude<Fate, 'answered'>;
  /** The next bet would fail in the same way. */
  readonly concernsAll: boolean;
  /** The casino's id of a bet that was placed, though not as it was asked for; its record when it can be read. */
  readonly betId: string | null;
  readonly row: OwnSportBet | null;

  constructor(
    fate: SportsFailure['fate'],
    message: string,
    more: { concernsAll?: boolean; betId?: string | null; row?: OwnSportBet | null; cause?: unknown } = {},
  ) {
    super(message, { cause: more.cause });
    this.fate = fate;
    this.concernsAll = more.concernsAll ?? false;
    this.betId = more.betId ?? null;
    this.row = more.row ?? null;
  }

  /** The casino's page was busy for a moment, and nothing was sent. */
  get wasHeld(): boolean {
    return fieldsOf(this.cause).code === COMPUTER_BUSY;
  }
}

/** The casino has answered with errors. One that is known proves that nothing was placed. */
export function refusalOf(errors: readonly CasinoError[]): SportsFailure {
  const said = errors.map(({ message }) => message.trim()).find(Boolean) ?? 'The casino refused the request.';
  const message = said.slice(0, LONGEST_MESSAGE);
  return new SportsFailure(
    areRefusals(errors) ? 'refused' : 'uncertain',
    errors.some(asksForLogin) ? `${message} ${LOGIN_ADVICE}` : message,
    { concernsAll: errors.some(({ type, message }) => CONCERNS_ALL.test(`${type} ${message}`)) },
  );
}

const PLACING = {
  'not sent': 'The Sports request was not sent.',
  uncertain: 'The Sports bet response was not received. Check active bets before continuing.',
} as const;

/** The request that places a bet has brought no answer that can be read. */
export function placingFailure(cause: unknown): SportsFailure {
  const fate = fateOf(cause);
  const said = wantsPerson(cause) ? CHECK_ADVICE : `The casino turned the Sports bet away: ${explain(cause)}`;
  const message = fate === 'refused' ? said : PLACING[fate];
  return new SportsFailure(fate, message, { concernsAll: true, cause });
}
